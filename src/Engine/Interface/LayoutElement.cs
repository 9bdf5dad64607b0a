namespace Engine.UI;

/// <summary>Sets layout sizes for its object. By default, they override those that the object's other components compute.</summary>
[Stored]
public sealed partial class LayoutElement : InterfaceBehaviour, ILayoutElement
{
    [Stored] float _minWidth = -1, _minHeight = -1, _preferredWidth = -1, _preferredHeight = -1, _flexibleWidth = -1, _flexibleHeight = -1;
    [Stored] bool _isLeftOut;
    [Stored] int _layoutRank = 2; // overrides input fields, which have rank 1, and images, which have rank 0

    public float minWidth { get => _minWidth; set => ChangeLayout(ref _minWidth, value); }
    public float minHeight { get => _minHeight; set => ChangeLayout(ref _minHeight, value); }
    public float preferredWidth { get => _preferredWidth; set => ChangeLayout(ref _preferredWidth, value); }
    public float preferredHeight { get => _preferredHeight; set => ChangeLayout(ref _preferredHeight, value); }
    public float flexibleWidth { get => _flexibleWidth; set => ChangeLayout(ref _flexibleWidth, value); }
    public float flexibleHeight { get => _flexibleHeight; set => ChangeLayout(ref _flexibleHeight, value); }
    /// <summary>Whether the parent's layout group ignores this object.</summary>
    public bool isLeftOut { get => _isLeftOut; set => ChangeLayout(ref _isLeftOut, value); }
    public int layoutRank { get => _layoutRank; set => ChangeLayout(ref _layoutRank, value); }

    void ILayoutElement.MeasureHorizontal() { }
    void ILayoutElement.MeasureVertical() { }

    protected override void OnEnable() => MarkLayoutDirty();
    protected override void OnDisable() => MarkLayoutDirty();
    protected override void OnParentChanged() => MarkLayoutDirty();
}
