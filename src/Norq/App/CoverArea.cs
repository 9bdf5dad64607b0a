using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// Scales the picture so that it covers this object's whole area. The picture keeps its aspect ratio, so it may extend beyond the area.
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
