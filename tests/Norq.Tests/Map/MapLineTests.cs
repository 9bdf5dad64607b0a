/*
 * Tests what is laid out along lines and in boxes: ribbon meshes, lines that follow objects or
 * splines, rings of tiles, labels and letters. Ring turns plain numbers into points on the ground,
 * Line builds a ribbon from such points, and Format turns positions into short texts, so that a
 * whole layout is compared as one string. Where a component updates itself or removes children,
 * TestEngine.Frame must run between the change and the check.
 */
using System;
using System.Linq;
using Engine;
using Text;
using Xunit;

namespace Norq.Tests.Terrain;

public class MapLineTests
{
    /// <summary>
    /// Rounding a small negative number leaves a negative zero, which would print as "-0". Adding 0
    /// turns it into plain 0, so that the texts match.
    /// </summary>
    static string Format(float x, float y) => FormattableString.Invariant($"{MathF.Round(x, 2) + 0f},{MathF.Round(y, 2) + 0f}");
    static string Format(Vector3 v) => Format(v.x, v.z);

    static (TerrainLineRenderer line, Mesh mesh) Line(float width, params Vector3[] points)
    {
        TerrainLineRenderer line = new SceneObject("line").AddComponent<TerrainLineRenderer>();
        (line.Width, Mesh mesh) = (width, line.GetComponent<MeshFilter>()!.sharedMesh!);
        line.SetPoints(points);
        // Builds the mesh at once, so that callers can check it without waiting for a frame.
        line.Flush();
        return (line, mesh);
    }

    static Vector3[] Ring(string numbers) =>
        Ring([.. numbers.Split(' ').Select(static number => float.Parse(number, System.Globalization.CultureInfo.InvariantCulture))]);
    static Vector3[] Ring(params float[] numbers) => [.. numbers.Chunk(2).Select(static point => new Vector3(point[0], 0, point[1]))];

    [Fact]
    public void A_ribbon_has_mitred_corners_and_coordinates_along_its_length() => TestEngine.Run(static () =>
    {
        Mesh mesh = Line(1, Ring(0, 0, 10, 0, 10, 10, 0, 10)).mesh;
        Assert.Equal("-0.5,-0.5 0.5,0.5 10.5,-0.5 9.5,0.5 10.5,10.5 9.5,9.5 -0.5,10.5 0.5,9.5 -0.5,-0.5 0.5,0.5",
            string.Join(' ', mesh.vertices.Select(Format)));
        // The coordinate along the ribbon is the distance walked: four sides of 10 make 40 at the
        // closing pair, which repeats the place of the first pair. Across the ribbon it is 1 on
        // the first edge and 0 on the second.
        Assert.Equal((40, 1, 0), (mesh.uv[^1].x, mesh.uv[0].y, mesh.uv[1].y));
        Assert.Equal([8, 9, 0, 9, 1, 0], mesh.triangles[^6..]);
        // A point in the middle of a straight line doesn't bend the ribbon.
        Assert.Equal("5,-0.5 5,0.5", string.Join(' ', Line(1, Ring(0, 0, 5, 0, 10, 0, 10, 10, 0, 10)).mesh.vertices[2..4].Select(Format)));
    });

    [Fact]
    public void A_ribbon_stays_level_and_keeps_its_width_over_a_step() => TestEngine.Run(static () =>
    {
        Mesh mesh = Line(2, new(0, 0, 0), new(10, 0, 0), new(10, 1, 0), new(13, 4, 0), new(20, 4, 0), new(20, 0, 10), new(0, 0, 10)).mesh;
        // The ribbon skips a point that is directly above the previous one.
        Assert.Equal(["10,-1 10,1", "13,-1 13,1", "21,-1 19,1"],
            new[] { 2, 4, 6 }.Select(i => $"{Format(mesh.vertices[i])} {Format(mesh.vertices[i + 1])}"));
        // Both vertices of a pair have the same height, that of their point, so the ribbon doesn't
        // tilt sideways on the slope.
        Assert.Equal([0, 0, 4, 4, 4, 4], mesh.vertices[2..8].Select(static vertex => vertex.y));
        // As the third point is skipped, the distance is measured straight from (10, 0, 0) to (13,
        // 4, 0): 3 across and 4 up make 5, and 10 + 5 = 15.
        Assert.Equal((10, 15), (mesh.uv[2].x, mesh.uv[4].x));
    });

    /// <summary>
    /// The ribbon's edges must never cross: the first vertex of each pair stays on one side of the path, the second one on the other.
    /// </summary>
    [Theory]
    [InlineData("two points, one of them twice", "0 0 0 0.005 10 0")]
    [InlineData("a ring that repeats its first point", "0 0 10 0 10 10 0 0")]
    [InlineData("a corner that is much sharper than wide, to the left", "0 0 20 0 0 1 -3 8")]
    [InlineData("the same to the right", "0 0 20 0 0 -1 -3 -8")]
    public void A_ribbon_is_never_twisted(string description, string points) => TestEngine.Run(() =>
    {
        Mesh mesh = Line(1, Ring(points)).mesh;
        Vector3[] v = mesh.vertices;
        // Points that coincide have no direction between them, which can turn into NaN when it is
        // normalized. The sum catches such a value in x as well as in z.
        Assert.All(v, static vertex => Assert.True(float.IsFinite(vertex.x + vertex.z)));
        for (int i = 0; i + 3 < v.Length; i += 2)
        {
            Vector3 start = v[i] - v[i + 1], end = v[i + 2] - v[i + 3], direction = (v[i + 2] + v[i + 3] - v[i] - v[i + 1]) / 2;
            // The two cross products have the same sign if both pairs point to the same side of
            // the path, so crossed edges make the product negative. The tolerance allows for
            // rounding when a pair lies almost along the path.
            Assert.True(Vector3.Cross(direction, start).y * Vector3.Cross(direction, end).y >= -1e-3f, $"{description}, segment {i / 2}");
        }
    });

    [Fact]
    public void A_line_is_rebuilt_only_when_it_changes() => TestEngine.Run(static () =>
    {
        (TerrainLineRenderer line, Mesh mesh) = Line(1, Ring(0, 0, 10, 0, 10, 10));
        // The emptied mesh is a marker: it gets vertices again only if the line is rebuilt. The
        // next three calls must not cause that, as the width is the same, three points have no
        // index 7, and the colour is almost exactly white.
        mesh.Clear();
        line.Width = 1;
        line.RemoveAt(7);
        line.SetColor(new Color(1, 1, 1, 0.999995f));
        TestEngine.Frame();
        Assert.Equal((0, false), (mesh.vertexCount, line.GetComponent<MeshRenderer>()!.HasPropertyBlock()));
        line.Width = 2;
        line.SetColor(Color.red);
        TestEngine.Frame();
        // Three points and the pair that closes the ring make 4 pairs, or 8 vertices.
        Assert.Equal((8, true), (mesh.vertexCount, line.GetComponent<MeshRenderer>()!.HasPropertyBlock()));
        line.SetPoints(Ring(3, 3));
        TestEngine.Frame();
        Assert.Equal(8, mesh.vertexCount); // one point is no ring, so the previous ring stays
        // World positions are converted to the object's own space, so the first point (3, 3)
        // becomes (-2, -2). With a width of 2, its edges lie at z = -3 and z = -1.
        line.transform.position = new Vector3(5, 0, 5);
        line.UseWorldSpace = true;
        line.AddPoints(Ring(13, 3));
        TestEngine.Frame();
        Assert.Equal("-2,-3 -2,-1", string.Join(' ', mesh.vertices[..2].Select(Format)));
        line.Clear();
        Assert.Equal(0, mesh.vertexCount);
    });

    [Fact]
    public void Lines_follow_objects_scales_and_splines() => TestEngine.Run(static () =>
    {
        var thing = new SceneObject("line");
        LineRenderer line = thing.AddComponent<LineRenderer>();
        LineRendererFollowTrans follower = thing.AddComponent<LineRendererFollowTrans>();
        Transform a = new SceneObject("a").transform, b = new SceneObject("b").transform;
        // The null entry is left out, so the line has two positions and b is position 1. The
        // expected width is 0.5 times the object's scale of 3.
        follower.points = [a, null, b];
        thing.AddComponent<LineRendererScale>().width = 0.5f;
        (b.position, thing.transform.localScale) = (Vector3.right, Vector3.one * 3);
        TestEngine.Frame();
        Assert.Equal((2, Vector3.right, 1.5f), (line.positionCount, line.GetPosition(1), line.widthScale));
        Tweener.move(b.sceneObject, Vector3.right * 9, 1);
        for (int i = 0; i < 3; i++) TestEngine.Frame(0.25f);
        Assert.Equal(b.position, line.GetPosition(1)); // the line uses b's current position, not that of the previous frame
        Tweener.cancel(b.sceneObject);
        Draw();

        void Draw()
        {
            SplineContainer splines = thing.AddComponent<SplineContainer>();
            Spline[] some = [.. new[] { Vector3.forward, Vector3.up }.Select(static end => new Spline([new(Vector3.zero), new(end)]))];
            splines.Splines = some;
            SplineLineRenderer drawer = thing.AddComponent<SplineLineRenderer>();
            // The follower writes to the same line, so it is removed before the positions of the
            // splines are checked.
            Object.Destroy(follower);
            // The resolution is limited to the range from 10 to 1000. The last position is checked
            // as well, because the line must reach the end of the spline at each resolution.
            foreach ((int resolution, int count) in new[] { (5, 10), (40, 40), (5000, 1000) })
            {
                drawer.SetResolution(resolution);
                Assert.Equal((count, Vector3.forward, false), (line.positionCount, line.GetPosition(count - 1), line.useWorldSpace));
            }
            drawer.SetSplineIndex(1);
            // Only indices 0 and 1 exist, so 2 is ignored and the line stays on the second spline,
            // which ends at up.
            drawer.SetSplineIndex(2);
            Assert.Equal((1, Vector3.up), (drawer.splineIndex, line.GetPosition(999)));
            splines.Splines = [new Spline()];
            drawer.ManualUpdate();
            Assert.Equal(0, line.positionCount);
            drawer.SetResolution(20);
            splines.Splines = some; // the spline is added later
            TestEngine.Frame();
            Assert.Equal(20, line.positionCount);
        }
    });

    [Fact]
    public void A_ring_of_tiles_surrounds_its_object() => TestEngine.Run(static () =>
    {
        TileCircle ring = new SceneObject("ring").AddComponent<TileCircle>();
        ring.transform.position = new Vector3(5, 0, 0);
        ring.template = new SceneObject("tile");
        int Shown() => Enumerable.Range(0, ring.transform.childCount).Count(i => ring.transform.GetChild(i).sceneObject.activeSelf);
        Assert.Same(ring, ring.SetRadius(1).SetPerLen(0.2f).Refresh());
        // The circumference 6.28 divided by 0.2 is 31.4, rounded up to 32 tiles. Tile 0 lies at +x
        // from the centre, and tile 8, a quarter of the ring further, faces +z.
        Assert.Equal((32, "6,0", "0,1"),
            (Shown(), Format(ring.transform.GetChild(0).position), Format(ring.transform.GetChild(8).forward)));
        // Radius 3 and step 1 need 18.8, so 19 tiles are shown. The other 13 remain as inactive
        // children.
        Assert.Equal((19, 32), (Count(3, 1), ring.transform.childCount));
        // A radius or step of zero, or NaN, must show nothing, and the huge ring below must stop
        // at a limit instead of creating billions of tiles.
        Assert.Equal((0, 0, 0), (Count(0, 1), Count(1, 0), Count(float.NaN, 1)));
        Assert.InRange(Count(1e9f, 1e-3f), 1, 20_000);
        int Count(float radius, float step)
        {
            ring.SetRadius(radius).SetPerLen(step).Refresh();
            return Shown();
        }
    });

    /// <summary>Scripts may copy rings, labels and signs that already have children.</summary>
    [Fact]
    public void Copied_rings_labels_and_signs_replace_the_children_that_were_copied_with_them() => TestEngine.Run(static () =>
    {
        TileCircle ring = new SceneObject("ring").AddComponent<TileCircle>();
        ring.template = new SceneObject("tile");
        // Instantiate copies the tiles along with the ring. If Refresh on the copy added its own
        // tiles to them, there would be 64.
        Transform tiles = Object.Instantiate(ring.Refresh())!.transform;
        Assert.Equal(32, tiles.childCount); // the copy has its tiles immediately
        tiles.GetComponent<TileCircle>()!.Refresh();
        Assert.Equal(32, tiles.childCount);
        tiles.ClearChildren(); // as scripts may do
        tiles.GetComponent<TileCircle>()!.Refresh();
        TestEngine.Frame();
        Assert.Equal(32, tiles.childCount);

        GuideLineText labels = new SceneObject("labels").AddComponent<GuideLineText>();
        labels.line = new SceneObject("line").AddComponent<LineRenderer>();
        labels.line.positionCount = 2;
        labels.line.SetPositions([Vector3.zero, new Vector3(20, 0, 0)]);
        labels.template = new SceneObject("label");
        GuideLineText copy = Object.Instantiate(labels.Refresh("there"))!;
        Assert.Equal(labels.transform.childCount, copy.Refresh("back").transform.childCount);
        copy.transform.ClearChildren();
        copy.Refresh("on");
        TestEngine.Frame();
        Assert.Equal(labels.transform.childCount, copy.transform.childCount);

        TerrainDecalText sign = new SceneObject("sign").AddComponent<TerrainDecalText>();
        sign.characters = [new() { character = 'a', template = new SceneObject("a") }];
        sign.SetText("aaa");
        TerrainDecalText other = Object.Instantiate(sign)!;
        other.SetText("a");
        TestEngine.Frame();
        Assert.Equal((3, 1), (sign.transform.childCount, other.transform.childCount));
    });

    /// <summary>
    /// Letters are 1 wide with gaps of 0.1, so they are 1.1 apart. In a box of width 5, the first
    /// letter on the left is centred at -2.5 + 0.5 = -2. Two letters need 2.1, so a width of 2
    /// holds one per line and 2.2 holds two; c then goes to the next line. Vertical text continues
    /// in a new column to the right.
    /// </summary>
    [Theory]
    [InlineData("abc", true, false, 0, 1, 5, 1, "-2,0 -0.9,0 0.2,0")]
    [InlineData("abc", true, false, 1, 1, 5, 1, "-1.1,0 0,0 1.1,0")]
    [InlineData("abc", true, false, 2, 0, 5, 3, "-0.2,1 0.9,1 2,1")]
    [InlineData("a?c", true, false, 1, 1, 5, 1, "-1.1,0 1.1,0")] // a letter without a template leaves a gap
    [InlineData("abc", false, false, 1, 2, 1, 5, "0,0.2 0,-0.9 0,-2")]
    [InlineData("abc", true, true, 1, 0, 2, 5, "0,2 0,0.9 0,-0.2")]
    [InlineData("abc", true, true, 2, 1, 2.2f, 5, "-0.5,0.55 0.6,0.55 0.6,-0.55")]
    [InlineData("abc", false, true, 0, 0, 5, 2.2f, "-2,0.6 -2,-0.5 -0.9,0.6")]
    [InlineData("", true, true, 0, 0, 1, 1, "")]
    public void Letters_are_laid_out_in_a_box(
        string text, bool isHorizontal, bool wraps, int horizontal, int vertical,
        float width, float height, string positions) => TestEngine.Run(() =>
    {
        TerrainDecalText letters = new SceneObject("text").AddComponent<TerrainDecalText>();
        (letters.isHorizontal, letters.enableWrapping) = (isHorizontal, wraps);
        (letters.width, letters.height) = (width, height);
        letters.horizontalAlignment = (TerrainDecalText.HorizontalAlignment)horizontal;
        letters.verticalAlignment = (TerrainDecalText.VerticalAlignment)vertical;
        foreach (char letter in "abc")
            letters.characters.Add(new TerrainDecalText.CharacterInfo { character = letter, template = new SceneObject($"{letter}") });
        // Another text comes first, so the test also shows that its letters are replaced and that
        // the children follow the order of the new text.
        letters.SetText("cab");
        TestEngine.Frame();
        letters.SetText(text);
        TestEngine.Frame();
        Vector3[] shown = [.. letters.transform.Cast<Transform>().Select(static letter => letter.localPosition)];
        Assert.Equal(positions, string.Join(' ', shown.Select(static at => Format(at.x, at.y))));
        letters.enabled = false;
        TestEngine.Frame();
        Assert.Equal(0, letters.transform.childCount);
    });

    /// <summary>
    /// Labels are 2 apart, and their number is the length plus both paddings, divided by 2 and
    /// rounded down. A length of 5 gives 2 labels; with 0.5 added at each end it is 6 and gives 3,
    /// starting at -0.5. On the bent line of 3 + 5 = 8, the labels at distances 4 and 6 fall on the
    /// second part, at (3, 1) and (3, 3).
    /// </summary>
    [Theory]
    [InlineData(0, 0, "0,0 2,0", "0 0 5 0")]
    [InlineData(-1, 0, "1,0 3,0", "0 0 0.5 0 5 0")]
    [InlineData(0.5f, 0.5f, "-0.5,0 1.5,0 3.5,0", "0 0 5 0")]
    [InlineData(0, -1.5f, "0,0 2,0", "0 0 5 0 5 1")]
    [InlineData(0, 0, "0,0 2,0 3,1 3,3", "0 0 3 0 3 5")]
    [InlineData(0, 0, "5,0 3,0", "5 0 0 0")]
    [InlineData(-3, -3, "", "0 0 5 0")]
    [InlineData(0, 0, "", "4 4 4 4")]
    [InlineData(0, 0, "", "4 4")]
    public void Labels_are_placed_along_a_line_and_read_from_left_to_right(
        float head, float tail, string positions, string points) => TestEngine.Run(() =>
    {
        GuideLineText labels = new SceneObject("labels").AddComponent<GuideLineText>();
        labels.line = new SceneObject("line").AddComponent<LineRenderer>();
        labels.line.positionCount = Ring(points).Length;
        labels.line.SetPositions(Ring(points));
        labels.template = new SceneObject("label");
        new SceneObject("text").AddComponent<RichTextWorld>().transform.SetParent(labels.template.transform);
        (labels.headPadding, labels.tailPadding, labels.localOffset) = (head, tail, Vector3.zero);
        labels.Refresh("before").Refresh("to the harbour");
        SceneObject[] shown =
            [.. labels.transform.Cast<Transform>().Select(static label => label.sceneObject).Where(static label => label.activeSelf)];
        Assert.Equal(positions, string.Join(' ', shown.Select(static label => Format(label.transform.position))));
        Assert.All(shown, static label => Assert.Equal("to the harbour", label.GetComponentInChildren<RichTextWorld>()!.text));
        // This must also hold for the line that runs from x = 5 down to 0, so its labels face
        // against its direction. On parts parallel to z, forward.x is about 0, hence the
        // tolerance.
        Assert.All(shown, static label => Assert.True(label.transform.forward.x > -1e-4f));
        // An empty text must deactivate the labels that were shown before, which is why the same
        // objects are checked again.
        labels.Refresh("");
        Assert.All(shown, static label => Assert.False(label.activeSelf));
    });
}
