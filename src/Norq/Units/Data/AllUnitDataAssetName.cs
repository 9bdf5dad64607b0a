using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>The names of all unit data.</summary>
[Stored]
public sealed partial class AllUnitDataAssetName : DataAsset
{
    public List<string>? names = [];
}

/// <summary>Gives scripts access to the list from a scene.</summary>
[Stored]
public sealed partial class AllUnitDataNameRef : Engine.Behaviour
{
    public AllUnitDataAssetName? data;
}
