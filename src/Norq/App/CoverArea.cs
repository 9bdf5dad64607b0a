using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// Makes a picture below it so large that it covers the whole area, in whatever form a window gives that.
/// The picture keeps its own form, and what reaches over is cropped.
/// </summary>
[Stored]
public sealed partial class CoverArea : InterfaceBehaviour
{
    public RectTransform? picture;

    protected override void OnEnable() => Cover();
    protected override void OnDimensionsChanged() => Cover();

    void Cover()
    {
        if (picture == null) return;
        Vector2 area = rectTransform.rect.size, size = picture.rect.size;
        float scale = Maths.Max(area.x / size.x, area.y / size.y);
        picture.localScale = new Vector3(scale, scale, 1);
    }
}
