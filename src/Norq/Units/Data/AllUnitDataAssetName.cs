using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>The names of all <see cref="UnitData"/> assets.</summary>
[Stored]
public sealed partial class AllUnitDataAssetName : DataAsset
{
    public List<string>? names = [];
}

/// <summary>A component through which scripts get the list of all unit data names.</summary>
[Stored]
public sealed partial class AllUnitDataNameRef : Engine.Behaviour
{
    public AllUnitDataAssetName? data;
}
