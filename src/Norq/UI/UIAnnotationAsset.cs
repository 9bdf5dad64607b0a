using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>An annotation: its name, its template, and its position among the other annotations.</summary>
[Stored]
public partial class UIAnnotation
{
    public string name = "";
    public SceneObject? templateAsset;
    public int order;
}

/// <summary>Notes that authors attach to interfaces. The game itself doesn't use them.</summary>
[Stored]
public partial class UIAnnotationAsset : DataAsset
{
    public List<UIAnnotation> annotations = [];
}
