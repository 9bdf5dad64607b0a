/*
 * Sizes its rectangle to the width and height of the covered area, converted to the parent's
 * units. UpdateRect runs when the element is enabled or its dimensions change; it takes the
 * numbers from GetDisableSize, then resets scale and rotation.
 */
using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// An element with the size of the screen area that a cloud streaming service covers, so that layouts can keep this area free. Without
/// streaming, the size is 0.
/// </summary>
[Stored]
public sealed partial class CloudCapsureArea : InterfaceBehaviour
{
    static readonly Vector2 s_defaultSize = new(178, 74);

    public float areaScale = 1;
    public bool useDefaultSize;

    protected override void OnEnable()
    {
        // An image is optional here. It is switched off and takes no pointer events, so the
        // element only occupies room.
        if (GetComponent<Image>() is { } image)
        {
            image.raycastTarget = false;
            image.color = new Color(0.4f, 0.4f, 0.4f, 0.4f);
            image.enabled = false;
        }
        UpdateRect();
    }

    protected override void OnDisable() => MarkLayoutDirty();
    protected override void OnDimensionsChanged() => UpdateRect();

    public void UpdateRect()
    {
        GetDisableSize(out float width, out float height);
        rectTransform.sizeDelta = new Vector2(width, height);
        rectTransform.localScale = new Vector3(1, 1, 0);
        // This is the world rotation, so the element stays unturned even below a rotated parent.
        rectTransform.rotation = Quaternion.identity;
    }

    public void GetDisableSize(out float width, out float height)
    {
        width = 0;
        height = 0;
        if (transform.parent is not RectTransform parent || !Platform.VersionHaveFeature("cloud")) return;
        // The fixed size is used as it stands: neither the platform's area nor areaScale affects
        // it.
        if (useDefaultSize)
        {
            width = s_defaultSize.x;
            height = s_defaultSize.y;
            return;
        }
        Vector2 covered = Platform.CustomDisabledArea().size;
        // Both corners go through the same conversion, so the parent's position cancels out in the
        // difference. An area 200 pixels wide is 100 units wide in a parent that is drawn at scale
        // 2.
        RectTransformUtility.ScreenPointToLocalPointInRectangle(parent, default, null, out Vector2 from);
        RectTransformUtility.ScreenPointToLocalPointInRectangle(parent, covered, null, out Vector2 to);
        int across = (int)Math.Max(0, to.x - from.x), up = (int)Math.Max(0, to.y - from.y);
        Log.Info("UI", $"CloudCapsureArea debug {Vector2.zero}:{covered}  pt {from}:{to} transform {GetTransformPath(transform)} " +
            $"pixelWidth {covered.x} {covered.y} width {across} {up} scale {areaScale} " +
            $"useDefaultSize {useDefaultSize} lossyScale {transform.lossyScale}");
        // Fractions are cut off a second time: 101.7 units became 101 above, and an areaScale of
        // 0.5 turns that into 50.
        width = (int)(areaScale * across);
        height = (int)(areaScale * up);
    }

    /// <summary>The path of an object in the hierarchy, without the root's name.</summary>
    static string GetTransformPath(Transform transform) =>
        transform.parent == null ? "/" : $"{GetTransformPath(transform.parent)}/{transform.name}";
}
