using Engine;

namespace Norq;

/// <summary>A component, and the name by which scripts access it.</summary>
[Stored]
public partial class ComponentReference
{
    public string name = "";
    /// <summary>A note for authors, without effect: the component type that scripts expect.</summary>
    public string userdata = "";
    public Component? value;
}

/// <summary>Components that scripts use. Scripts receive all of them in one table.</summary>
[Stored]
public partial class ComponentReferenceTable : Component
{
    public ComponentReference[] references = [];
}

/// <summary>A list of objects for scripts.</summary>
[Stored]
public partial class ComponentReferenceTableList : Behaviour
{
    public Transform?[]? children = [];
}
