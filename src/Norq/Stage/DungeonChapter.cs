/*
 * Attaches a stored number to an object and runs no logic.
 */
using Engine;

namespace Norq;

[Stored]
public sealed partial class DungeonChapter : Behaviour
{
    public int id;
}
