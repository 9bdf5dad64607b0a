/*
 * Checks animation curves, gradients and splines by evaluating them at points whose results can be
 * worked out by hand. The cases concentrate on the edges: keys passed out of order, times outside
 * the keys, empty curves and splines, and closed or rolled splines. The tests are independent of
 * each other and need no running engine.
 */
using Xunit;

namespace Engine.Tests;

public class CurveTests
{
    [Fact]
    public void A_curve_passes_through_its_keys_with_their_slopes()
    {
        AnimationCurve ease = AnimationCurve.EaseInOut(0, 0, 2, 4), line = AnimationCurve.Linear(0, 0, 1, 1);
        Assert.Equal(2, ease.Evaluate(1), 5);
        // A straight line would already be at 0.04 here; easing with a flat start gives about
        // 0.0012.
        Assert.InRange(ease.Evaluate(0.02f), 0, 0.002f);
        Assert.Equal(0.3f, line.Evaluate(0.3f), 5);
        Assert.Equal((0f, 1f), (line.Evaluate(-5), line.Evaluate(5)));
        Assert.Equal(0, new AnimationCurve().Evaluate(1));

        // The keys are passed unsorted. The infinite slope that leaves the key at 0 turns its
        // segment into a step: the value stays 1 until the key at 1 is reached.
        var steps = new AnimationCurve(new Keyframe(2, 7), new Keyframe(0, 1, 0, float.PositiveInfinity), new Keyframe(1, 5));
        Assert.Equal((1f, 5f, 7f), (steps.Evaluate(0.99f), steps.Evaluate(1), steps.Evaluate(2)));
    }

    [Fact]
    public void A_curve_can_repeat_beyond_its_ends()
    {
        AnimationCurve line = AnimationCurve.Linear(1, 0, 3, 2);
        line.beforeStart = CurveWrap.PingPong;
        line.afterEnd = CurveWrap.Loop;
        // 3.5 is 0.5 beyond the end and wraps to 1.5, where the line is at 0.5. Before the start,
        // 0.5 is mirrored to 1.5; looping would give 2.5 and thus 1.5.
        Assert.Equal(0.5f, line.Evaluate(3.5f), 5);
        Assert.Equal(0.5f, line.Evaluate(0.5f), 5);
        // The end itself still belongs to the curve and does not wrap to the start value 0.
        Assert.Equal(2, line.Evaluate(3));
    }

    [Fact]
    public void A_gradient_blends_colour_and_opacity_by_their_own_keys()
    {
        var gradient = new Gradient();
        Assert.Equal(Color.white, gradient.Evaluate(0.5f));
        gradient.SetKeys([new(Color.blue, 1), new(Color.red, 0.5f)], [new(0, 0), new(1, 0.2f), new(1, 0.8f), new(0, 1)]);
        // Before the first colour key its red is held, while opacity is halfway between its keys
        // at 0 and 0.2.
        Assert.True(gradient.Evaluate(0.1f) == new Color(1, 0, 0, 0.5f));
        Assert.True(gradient.Evaluate(0.75f) == new Color(0.5f, 0, 0.5f, 1));
        Assert.True(gradient.Evaluate(1) == new Color(0, 0, 1, 0));
        gradient.mode = GradientMode.Fixed;
        // Fixed mode takes the key that follows the time, so 0.75 gives the blue of the key at 1.
        Assert.True(gradient.Evaluate(0.75f) == Color.blue);
    }

    [Fact]
    public void A_spline_is_measured_along_its_whole_length()
    {
        var spline = new Spline([new BezierKnot(Vector3.zero), new BezierKnot(new Vector3(10, 0, 0)), new BezierKnot(new Vector3(10, 0, 30))]);
        Assert.Equal(40, spline.Length, 3);
        Assert.Equal(Vector3.zero, spline.EvaluatePosition(0));
        Assert.True(spline.EvaluatePosition(0.25f) == new Vector3(10, 0, 0));
        Assert.True(spline.EvaluatePosition(1) == new Vector3(10, 0, 30));
        // 0.625 of the length 40 is 25: the first leg of 10 and then 15 along z.
        Assert.Equal(15, spline.EvaluatePosition(0.625f).z, 0.05f);
        Assert.True(spline.EvaluateUpVector(0.6f) == Vector3.up);

        spline.Closed = true;
        // Closing adds the way back to the first knot, the square root of 10² + 30².
        Assert.Equal(40 + 31.62278f, spline.Length, 3);
        Assert.True(spline.EvaluatePosition(1) == Vector3.zero);

        Assert.True(float.IsPositiveInfinity(new Spline().EvaluatePosition(0.5f).x));
        Assert.Equal(Vector3.one, new Spline([new BezierKnot(Vector3.one)]).EvaluatePosition(0.7f));
    }

    [Fact]
    public void Up_vectors_rotate_evenly_from_knot_to_knot()
    {
        // The curve runs almost straight ahead, and its end knot is rolled by 90 degrees.
        Vector3 ahead = new(0, 0, 3);
        var spline = new Spline([
            new BezierKnot(Vector3.zero, -ahead, ahead, Quaternion.identity),
            new BezierKnot(new Vector3(1, 0, 9), -ahead, ahead, Quaternion.Euler(0, 0, -90)),
        ]);
        Assert.True(spline.EvaluateUpVector(0) == Vector3.up);
        Assert.True(spline.EvaluateUpVector(1) == Vector3.right);
        Assert.InRange(Vector3.Angle(Vector3.up, spline.EvaluateUpVector(0.5f)), 40, 50);
        // An even turn makes about 0.9 degrees per step, so a limit of 5 catches sudden flips.
        for (float t = 0; t < 1; t += 0.01f) Assert.InRange(Vector3.Angle(spline.EvaluateUpVector(t), spline.EvaluateUpVector(t + 0.01f)), 0, 5);
    }

    [Fact]
    public void Transforming_the_knots_transforms_the_curve()
    {
        BezierKnot a = new(Vector3.zero, default, new Vector3(1, 2, 0), Quaternion.Euler(0, 30, 0));
        BezierKnot b = new(new Vector3(5, 0, 5), new Vector3(0, 1, -2), default, Quaternion.identity);
        Matrix4x4 pose = Matrix4x4.TRS(new Vector3(1, 2, 3), Quaternion.Euler(10, 20, 30), new Vector3(2, 2, 2));
        // Moving a point of the curve must give the same result as evaluating the curve of the
        // moved knots.
        Vector3 expected = pose.MultiplyPoint3x4(new BezierCurve(a, b).EvaluatePosition(0.4f));
        Assert.True(Vector3.Distance(expected, new BezierCurve(a.Transform(pose), b.Transform(pose)).EvaluatePosition(0.4f)) < 1e-4f);
    }
}
