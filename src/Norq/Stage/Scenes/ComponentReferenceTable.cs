using Engine;

namespace Norq;

/// <summary>A component under a name that scripts know.</summary>
[Stored]
public partial class ComponentReference
{
    public string name = "";
    /// <summary>The type that the scripts expect; a note for authors.</summary>
    public string userdata = "";
    public Component? value;
}

/// <summary>The components of an object that scripts work with. They get them as one table.</summary>
[Stored]
public partial class ComponentReferenceTable : Component
{
    public ComponentReference[] references = [];
}

/// <summary>Objects that scripts go through one by one.</summary>
[Stored]
public partial class ComponentReferenceTableList : Behaviour
{
    public Transform?[]? children = [];
}
