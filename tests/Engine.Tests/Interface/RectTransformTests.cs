/*
 * Checks how a RectTransform derives its rectangle from anchors, pivot, sizeDelta and the parent's
 * size, and how its position properties follow from one another. Tests build small hierarchies
 * with Add, change one property and compare the others with numbers worked out by hand. Each body
 * runs inside TestEngine.Run. Root rectangles stay at the origin, so world edges can be read as
 * offsets from the parent's pivot.
 */
using Xunit;

namespace Engine.Tests;

public class RectTransformTests
{
    static RectTransform Add(RectTransform? parent, Vector2 size)
    {
        var rect = (RectTransform)new SceneObject("rect", typeof(RectTransform)).transform;
        rect.SetParent(parent, false);
        // This is the real size only while the anchors coincide. With stretched anchors it is
        // added to the parent's share, so a width of 30 below a parent 200 wide becomes 230, which
        // gives the edges -115 and 115.
        rect.sizeDelta = size;
        return rect;
    }

    [Theory]
    // Anchors and pivot, then the expected edges, relative to the centre of a parent of 200 x 100.
    [InlineData(0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, -15, -5, 15, 5)]
    [InlineData(0, 0, 0, 0, 0, 0, -100, -50, -70, -40)]
    [InlineData(1, 1, 1, 1, 1, 1, 70, 40, 100, 50)]
    [InlineData(0, 0, 1, 1, 0.5f, 0.5f, -115, -55, 115, 55)]
    [InlineData(0, 1, 1, 1, 0, 1, -100, 40, 130, 50)]
    public void Edges_depend_on_the_anchors(
        float minX, float minY, float maxX, float maxY, float pivotX, float pivotY,
        float left, float bottom, float right, float top) => TestEngine.Run(() =>
    {
        RectTransform parent = Add(null, new Vector2(200, 100)), child = Add(parent, new Vector2(30, 10));
        (child.anchorMin, child.anchorMax, child.pivot) = (new Vector2(minX, minY), new Vector2(maxX, maxY), new Vector2(pivotX, pivotY));
        Assert.Equal(Rect.MinMaxRect(left, bottom, right, top), child.GetWorldRect());
    });

    [Fact]
    public void Offsets_sizes_and_positions_are_consistent() => TestEngine.Run(() =>
    {
        RectTransform parent = Add(null, new Vector2(200, 100)), child = Add(parent, new Vector2(30, 10));
        (child.anchorMin, child.anchorMax) = (Vector2.zero, Vector2.one);
        child.offsetMin = new Vector2(10, 20);
        child.offsetMax = new Vector2(-30, -5);
        // The size is offsetMax - offsetMin = (-40, -25) on top of 200 x 100. The centred pivot
        // lies halfway between the offsets, at x = (10 - 30) / 2 = -10 and y = (20 - 5) / 2 = 7.5.
        Assert.Equal((new Vector2(-40, -25), new Vector2(-10, 7.5f), new Vector2(160, 75)),
            (child.sizeDelta, child.anchoredPosition, child.rect.size));
        Assert.Equal(new Vector3(-10, 7.5f, 0), child.localPosition);

        child.localPosition = new Vector3(0, 0, 3);
        Assert.Equal((new Vector3(0, 0, 3), new Vector2(20, 12.5f)), (child.anchoredPosition3D, child.offsetMin));

        parent.sizeDelta = new Vector2(300, 100);
        parent.pivot = Vector2.zero;
        // The stretched child grows with its parent to 300 - 40 = 260. Local positions count from
        // the parent's pivot, now its lower left corner, so the centre is at (150, 50), while z
        // stays 3.
        Assert.Equal((new Vector2(260, 75), new Vector3(150, 50, 3)), (child.rect.size, child.localPosition));

        child.SetInsetAndSizeFromParentEdge(RectEdge.Right, 10, 40);
        child.SetSizeWithCurrentAnchors(1, 50);
        // The inset puts the right edge at 300 - 10 = 290 and the left one 40 before it. Axis 1 is
        // vertical: a height of 50 around the unchanged centre at y = 50 gives 25 to 75.
        Assert.Equal(Rect.MinMaxRect(250, 25, 290, 75), child.GetWorldRect());
    });

    [Fact]
    public void Positions_are_kept_with_a_new_parent_and_in_copies() => TestEngine.Run(() =>
    {
        RectTransform small = Add(null, new Vector2(100, 100)), large = Add(null, new Vector2(500, 500));
        RectTransform child = Add(small, new Vector2(10, 10));
        child.anchorMin = child.anchorMax = Vector2.one;
        child.anchoredPosition = new Vector2(-20, -20);
        child.SetParent(large, false);
        // Without keeping the world position, the anchored position of -20 survives and is
        // measured from the new corner: 250 - 20 = 230.
        Assert.Equal(new Vector3(230, 230, 0), child.localPosition);
        child.SetParent(small, true);
        // Here the world position survives instead, so the anchored position becomes 230 - 50 =
        // 180.
        Assert.Equal((new Vector3(230, 230, 0), new Vector2(180, 180)), (child.position, child.anchoredPosition));

        child.localPosition = new Vector3(40, 40, 0);
        var copy = (RectTransform)Object.Instantiate(child.sceneObject, large)!.transform;
        // The copy takes over the anchored position, 40 - 50 = -10, and not the local one, hence
        // 250 - 10 = 240 below the large parent.
        Assert.Equal((new Vector2(-10, -10), new Vector3(240, 240, 0)), (copy.anchoredPosition, copy.localPosition));
    });

    [Fact]
    public void A_pivot_can_move_without_its_rectangle_even_below_a_rotated_parent() => TestEngine.Run(() =>
    {
        RectTransform parent = Add(null, new Vector2(200, 100)), child = Add(parent, new Vector2(30, 10));
        parent.localEulerAngles = new Vector3(0, 0, 90);
        child.localEulerAngles = new Vector3(0, 0, 30);
        (child.anchorMin, child.anchorMax) = (Vector2.zero, Vector2.one);
        Rect before = child.GetWorldRect();
        child.SetPivotInPlace(new Vector2(0, 1));
        Rect after = child.GetWorldRect();
        // The rotations make rounding errors likely, so the distances between the corners are
        // summed and compared with a tolerance.
        Assert.Equal(0, (before.min - after.min).magnitude + (before.max - after.max).magnitude, 1e-3f);
    });
}
