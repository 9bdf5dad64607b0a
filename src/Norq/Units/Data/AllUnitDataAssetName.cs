using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>The names of all unit data.</summary>
[Stored]
public sealed partial class AllUnitDataAssetName : DataAsset
{
    public List<string>? names = [];
}

/// <summary>Leads scripts from a scene to the list.</summary>
[Stored]
public sealed partial class AllUnitDataNameRef : Engine.Behaviour
{
    public AllUnitDataAssetName? data;
}
