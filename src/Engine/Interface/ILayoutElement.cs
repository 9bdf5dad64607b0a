namespace Engine.UI;

/// <summary>
/// Tells layouts which size a rectangle needs; negative values mean unspecified.
/// All widths are measured and set before the heights, which may depend on them.
/// </summary>
public interface ILayoutElement
{
    float minWidth { get; }
    float preferredWidth { get; }
    /// <summary>Weight of this element when the remaining space is distributed among the elements.</summary>
    float flexibleWidth { get; }
    float minHeight { get; }
    float preferredHeight { get; }
    float flexibleHeight { get; }
    /// <summary>
    /// If an object has several layout elements, each size comes from the one with the highest rank that specifies it.
    /// With equal ranks, the largest size counts.
    /// </summary>
    int layoutRank { get; }

    /// <summary>Computes the width properties. Those of the children have already been computed.</summary>
    void MeasureHorizontal();
    /// <summary>Computes the height properties. All widths have already been set.</summary>
    void MeasureVertical();
}

/// <summary>Sets the size of its own object or, if it is a layout group, the rectangles of its children.</summary>
public interface ILayoutSetter
{
    void SetLayoutHorizontal();
    void SetLayoutVertical();
}

public interface ILayoutParent : ILayoutSetter;
