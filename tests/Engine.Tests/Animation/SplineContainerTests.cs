/*
 * Checks that SplineContainer applies its transform to length, position, tangent and up vector,
 * using the spline at index 1 behind an empty one.
 */
using Xunit;

namespace Engine.Tests.Animation;

public class SplineContainerTests
{
    [Theory]
    [InlineData(2, 2, 8)]
    [InlineData(2, 5, 20)]
    public void A_spline_is_evaluated_in_world_space(float scale, float scaleAlong, float length) => TestEngine.Run(() =>
    {
        var container = new SceneObject("Spline").AddComponent<SplineContainer>();
        container.Splines = [new Spline(), new Spline([new BezierKnot(Vector3.zero), new BezierKnot(new Vector3(0, 0, 4))])];
        container.transform.position = new Vector3(10, 0, 0);
        // The turn about y takes local z to world x: with scaleAlong 5 the 4 units run from x = 10
        // to 30, with their middle at 20.
        container.transform.eulerAngles = new Vector3(0, 90, 0);
        container.transform.localScale = new Vector3(scale, scale, scaleAlong);

        Assert.Equal(length, container.CalculateLength(1), 0.01f);
        Assert.True((container.EvaluatePosition(0.5f, 1) - new Vector3(10 + length / 2, 0, 0)).magnitude < 0.01f);
        Assert.True((container.EvaluateTangent(0.5f, 1).normalized - Vector3.right).magnitude < 0.01f);
        Assert.True((container.EvaluateUpVector(0.5f, 1) - Vector3.up).magnitude < 0.01f);
    });
}
