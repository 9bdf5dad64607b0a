using Engine;

namespace Norq;

[Stored]
public sealed partial class DungeonChapter : Component
{
    public int id;
}
