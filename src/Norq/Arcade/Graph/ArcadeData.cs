using System.Collections.Generic;
using Engine;

namespace Norq.Arcade;

/// <summary>A scene's graph of events.</summary>
[Stored]
public sealed partial class ArcadeData : Component
{
    public ArcadeFilterConfig? filters;
    public ArcadeEventData[] events = [];
    public ArcadeLuaDataRules lua = new();

    /// <summary>The groups of tags that hold now: those of the last graph that was bound.</summary>
    public static ArcadeFilterConfig? Filters { get; private set; }

    public void Bind() => Filters = filters;
}

/// <summary>Groups of tags. An actor has one of each at most.</summary>
[Stored]
public sealed partial class ArcadeFilterConfig : DataAsset
{
    [Stored]
    public partial class Group
    {
        public string name = "";
        public List<string> filters = [];
    }

    public List<Group> groups = [];
}

/// <summary>What happens when.</summary>
[Stored]
public sealed partial class ArcadeEventData
{
    public string name = "", annotation = "";
    public ConditionData? condition;
    public ActionData? action;
}

[Stored, Shared]
public abstract partial class ConditionData;

[Stored, Shared]
public abstract partial class ActionData;

/// <summary>Which parameters of an action a script gets as objects that it may change.</summary>
[Stored]
public sealed partial class ArcadeLuaDataRules
{
    [Stored]
    public partial struct DataRule
    {
        public string name;
        public bool[] overridables;
    }

    [Stored] DataRule[] _rules = [];
}
