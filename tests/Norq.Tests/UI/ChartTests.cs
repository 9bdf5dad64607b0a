/*
 * Checks charts and fills by what they produce: stored values, mesh vertices, screen pixels or
 * material properties. Add creates a component on a new object with a RectTransform; a test then
 * sets properties, passes a frame where the component needs one to take them up, and reads the
 * result. Animation tests give each frame a fixed length, so that the values in mid-animation can
 * be compared exactly.
 */
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.UI;
using Xunit;

namespace Norq.Tests.UI;

public class ChartTests
{
    /// <summary>
    /// Receives the mesh when a graphic on the same object builds it, and keeps the vertices of the
    /// latest one as rounded text.
    /// </summary>
    public sealed class VertexRecorder : Component, IMeshModifier
    {
        public List<string> positions = [];

        /// <summary>
        /// The small offset keeps a tiny negative coordinate from being printed as "-0".
        /// </summary>
        public void ModifyMesh(VertexList mesh) => positions =
            [.. mesh.vertices.ToArray().Select(vertex => $"{vertex.position.x + 0.0001f:0},{vertex.position.y + 0.0001f:0}")];
    }

    static T Add<T>() where T : Component => new SceneObject(typeof(T).Name, typeof(RectTransform), typeof(T)).GetComponent<T>()!;

    [Fact]
    public void A_radar_chart_draws_its_values_clockwise_from_the_top() => TestEngine.Run(() =>
    {
        RadarChart chart = Add<RadarChart>();
        chart.transform.SetParent(new SceneObject("canvas", typeof(Canvas)).transform, false);
        var recorder = chart.sceneObject.AddComponent<VertexRecorder>();
        // Fewer than three corners make no area, so 2 is raised to 3.
        chart.VertexCount = 2;
        Assert.Equal(3, chart.VertexCount);
        chart.VertexCount = 4;
        chart.SetValue(0, 1); // ignored: the chart has no values before its first frame
        TestEngine.Frame();
        Assert.Equal([0.5f, 0.5f, 0.5f, 0.5f], chart.DataList.Select(entry => entry.value));
        // Values are limited to the range from 0 to 1, so 1.7 becomes 1 and -1 becomes 0. The
        // indices 4 and -1 lie outside the four corners and change nothing.
        chart.SetValues(new List<float> { 1.7f, 0.5f, 1 });
        chart.SetValue(3, -1);
        chart.SetValue(4, 1);
        chart.SetValue(-1, 1);
        Assert.Equal([1, 0.5f, 1, 0], chart.DataList.Select(entry => entry.value));
        chart.SetValue(3, 0.5f);
        // The rings take 3 * 4 * 4 = 48 vertices. After the centre, the first value, 1, lies at
        // the top at 0,100, and the second, 0.5, on the right at 50,0.
        TestEngine.Frame();
        // The vertices after the grid's three rings are the centre and the corners of the filled area.
        Assert.Equal("0,0 0,100 50,0 0,-100 -50,0", string.Join(' ', recorder.positions.Slice(3 * 4 * 4, 5)));

        using LogLines log = new();
        // The count is limited to 10,000, and the warning must appear once although two frames
        // pass.
        chart.VertexCount = 999_999_999;
        TestEngine.Frame();
        chart.SetValue(0, 0);
        TestEngine.Frame();
        Assert.Equal(10_000, chart.DataList.Count);
        Assert.Contains("RadarChart is 999999999", Assert.Single(log));
    });

    [Fact]
    public void The_lines_of_a_radar_chart_have_no_gaps_on_a_smaller_screen() => TestEngine.Run(() =>
    {
        var canvas = new SceneObject("canvas", typeof(Canvas)).GetComponent<Canvas>()!;
        RadarChart chart = Add<RadarChart>();
        chart.transform.SetParent(canvas.transform, false);
        chart.Radius = 60;
        foreach (float scale in (float[])[1, 0.5f])
        {
            canvas.scaleFactor = scale;
            TestEngine.Frame();
            // The outer ring's first side goes from the top to the upper right corner.
            for (int x = 2; x < 50 * scale; x++)
            {
                // The side falls by 30 over a width of 52, a slope of 0.577. One pixel above or
                // below also counts, to allow for rounding.
                int y = (int)(60 * scale - x * 0.577f);
                Assert.Contains([-1, 0, 1], dy => TestEngine.Pixel(TestEngine.WIDTH / 2 + x, TestEngine.HEIGHT / 2 + y + dy).r > 30);
            }
        }
    });

    [Fact]
    public void Changing_one_value_of_an_animated_chart_restarts_the_animation_of_all() => TestEngine.Run(() =>
    {
        RadarChartAnimated chart = Add<RadarChartAnimated>();
        float[] Shown() => [.. chart.DataList.Select(entry => System.MathF.Round(entry.currentValue, 3))];
        TestEngine.Frame(0.25f);
        Assert.True(Shown()[0] > Shown()[4] && Shown()[4] > 0, "the values start one after the other");
        TestEngine.Frame(1);
        Assert.Equal((false, 0.5f), (chart.IsAnimating, Shown()[5]));
        chart.SetValues(new float[] { 1, 1, 1, 1, 1, 1 }, false);
        Assert.Equal([1, 1, 1, 1, 1, 1], Shown());
        chart.SetValue(2, 0);
        // After 0.25 seconds the animation is half done: the third value is between 1 and 0 at
        // 0.5, the others are at 0.75.
        TestEngine.Frame(0.25f);
        // Animating one value also animates the others again, from 0.5 to 1, because all values share one clock.
        Assert.Equal([0.75f, 0.75f, 0.5f, 0.75f, 0.75f, 0.75f], Shown());
        // Stopping jumps to the target values, while PlayAnimation below starts again from 0, so
        // halfway the values are half their targets.
        chart.StopAnimation();
        Assert.Equal([1, 1, 0, 1, 1, 1], Shown());
        chart.PlayAnimation();
        TestEngine.Frame(0.25f);
        Assert.Equal([0.5f, 0.5f, 0, 0.5f, 0.5f, 0.5f], Shown());
    });

    /// <summary>
    /// LeftTop starts at the left top corner and ends at the right bottom one; RightTop mirrors
    /// this. For 100 by 50 with radius 100, half the diagonal is 55.9, so the centre is sqrt(10000
    /// - 3125) = 82.9 from the middle and the angle is 2 * asin(0.559) = 1.1864. A radius that is
    /// too small gives a half circle around the middle.
    /// </summary>
    [Theory]
    [InlineData(RadialFilledImage.FilledLayout.LeftTop, 100, 100, 100, 50, 50, -50, 50, 1.5708f)]
    [InlineData(RadialFilledImage.FilledLayout.RightTop, 100, 100, 100, -50, 50, 50, 50, 1.5708f)]
    [InlineData(RadialFilledImage.FilledLayout.LeftTop, 100, 50, 100, 37.081f, 74.162f, -50, 25, 1.1864f)]
    [InlineData(RadialFilledImage.FilledLayout.RightTop, 100, 50, 100, -37.081f, 74.162f, 50, 25, 1.1864f)]
    [InlineData(RadialFilledImage.FilledLayout.LeftTop, 60, 80, 1, 0, 0, -30, 40, 3.1416f)] // a radius too small to reach both corners
    public void An_arc_goes_through_two_corners(
        RadialFilledImage.FilledLayout layout, float width, float height, float radius,
        float x, float y, float startX, float startY, float angle) => TestEngine.Run(() =>
    {
        RadialFilledImage fill = Add<RadialFilledImage>();
        var image = fill.sceneObject.AddComponent<Image>();
        var material = new Material(Shader.Find("Engine/Canvas"));
        (image.material, image.rectTransform.sizeDelta) = (material, new Vector2(width, height));
        (fill.Radius, fill.Layout) = (radius, layout);
        // More than a full fill is limited to 1, as the check of _Fill below expects.
        fill.SetFill(1.5f);
        Vector4 center = material.GetVector("_Center"), start = material.GetVector("_Start");
        Assert.Equal((x, y, startX, startY), (Round(center.x), Round(center.y), Round(start.x), Round(start.y)));
        Assert.Equal((1, angle), (material.GetFloat("_Fill"), System.MathF.Round(material.GetFloat("_AngleRadian"), 4)));
        fill.transform.localScale *= 2; // the arc must follow changes of scale, for example in a window that grows while it opens
        TestEngine.Frame();
        Assert.Equal((startX * 2, startY * 2), (Round(material.GetVector("_Start").x), Round(material.GetVector("_Start").y)));

        static float Round(float value) => System.MathF.Round(value, 3) + 0f;
    });

    [Theory]
    [InlineData(0.25f, 2, 656, 2208)]
    [InlineData(0.1f, 2, 278, 912)]
    [InlineData(1, 2, 2546, 8688)]
    [InlineData(0.25f, 0, 848, 3324)] // a width of 0 counts as 1
    public void A_doughnuts_step_size_decides_its_vertex_count(float fraction, int width, int vertices, int indices) => TestEngine.Run(() =>
    {
        DoughnutModel model = Add<DoughnutModel>();
        (model.BaseMaterial, model.Colors) = (new Material(Shader.Find("Engine/Lit")), [Color.red, Color.green]);
        (model.UnitWidth, model.Alpha) = (width, 0.5f);
        // Init runs three times, twice on an inactive object, and must not leave extra parts: the
        // two shares above 0 still give two.
        foreach (bool isActive in (bool[])[true, false, false])
        {
            model.sceneObject.SetActive(isActive);
            model.Init(1, 4, 2, 10, 6);
        }
        model.sceneObject.SetActive(true);
        model.ChangeProportion(fraction, 1 - fraction, 0, 0, 0);
        TestEngine.Frame();
        MeshFilter[] parts = model.GetComponentsInChildren<MeshFilter>();
        Assert.Equal(2, parts.Length);
        Mesh mesh = parts[0].sharedMesh!;
        Assert.Equal((vertices, indices), (mesh.vertexCount, mesh.triangles.Length));
        // The first part grows with its share, to 1 + 4 * 0.25 = 2 for a quarter, while the second
        // stays at 1.
        Assert.Equal((1 + 4 * fraction, 1f), (mesh.bounds.max.y, parts[1].sharedMesh!.bounds.max.y));
        Assert.Equal(new Color(1, 0, 0, 0.5f), parts[0].GetComponent<MeshRenderer>()!.sharedMaterial!.color);
    });
}
