using Engine;

namespace Norq;

/// <summary>Objects that scripts go through one by one.</summary>
[Stored]
public partial class ComponentReferenceTableList : Behaviour
{
    public Transform[] children = [];
}
