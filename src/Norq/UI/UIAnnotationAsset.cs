using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>A template under a name, with its place among others.</summary>
[Stored]
public partial class UIAnnotation
{
    public string name = "";
    public SceneObject? templateAsset;
    public int order;
}

/// <summary>Notes that authors attach to interfaces. The game itself reads none of them.</summary>
[Stored]
public partial class UIAnnotationAsset : DataAsset
{
    public List<UIAnnotation> annotations = [];
}
