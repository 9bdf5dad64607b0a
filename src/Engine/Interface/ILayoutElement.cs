namespace Engine.UI;

/// <summary>
/// Something that has wishes for the size of its rectangle. A layout first asks all widths from below, then sets them from above,
/// and then does the same for the heights, which may depend on the widths. Negative sizes are no wish.
/// </summary>
public interface ILayoutElement
{
    float minWidth { get; }
    float preferredWidth { get; }
    /// <summary>Its share of the space that is left over.</summary>
    float flexibleWidth { get; }
    float minHeight { get; }
    float preferredHeight { get; }
    float flexibleHeight { get; }
    /// <summary>Of several on one object the highest decides, and among equals the largest wish.</summary>
    int layoutRank { get; }

    /// <summary>Works out the widths. Those of the children are known.</summary>
    void MeasureHorizontal();
    /// <summary>Works out the heights. All widths stand.</summary>
    void MeasureVertical();
}

/// <summary>Something that sets rectangles: its own, or as a group those of its children.</summary>
public interface ILayoutSetter
{
    void SetLayoutHorizontal();
    void SetLayoutVertical();
}

public interface ILayoutParent : ILayoutSetter;
