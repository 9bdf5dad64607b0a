namespace Engine.UI;

/// <summary>
/// Tells layouts which size a rectangle needs; negative values mean unspecified. A layout first measures all widths from the children up,
/// then sets them from the parents down, and then does the same for the heights, which may depend on the widths.
/// </summary>
public interface ILayoutElement
{
    float minWidth { get; }
    float preferredWidth { get; }
    /// <summary>Weight for its share of the remaining space.</summary>
    float flexibleWidth { get; }
    float minHeight { get; }
    float preferredHeight { get; }
    float flexibleHeight { get; }
    /// <summary>Among several elements on one object, the highest rank wins, and among equal ranks the largest value.</summary>
    int layoutRank { get; }

    /// <summary>Computes the widths. Those of the children are already known.</summary>
    void MeasureHorizontal();
    /// <summary>Computes the heights. All widths are final by then.</summary>
    void MeasureVertical();
}

/// <summary>Sets the size of its own rectangle or, as a group, the rectangles of its children.</summary>
public interface ILayoutSetter
{
    void SetLayoutHorizontal();
    void SetLayoutVertical();
}

public interface ILayoutParent : ILayoutSetter;
