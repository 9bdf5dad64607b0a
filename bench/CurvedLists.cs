/*
 * Two lists with identical cells hang under one canvas and differ only in their layout group, so
 * the gap between Straight and Curved is the cost of the curve. Both force a rebuild of their own
 * list, which does the work at once instead of leaving it to the next frame.
 */
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.UI;

namespace Norq.Bench;

/// <summary>Laying out a curved list of 200 cells, compared with a straight one. Target: at most 1.5 times as long.</summary>
public class CurvedLists
{
    const int CELLS = 200;

    RectTransform _straight = null!, _curved = null!;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        Transform canvas = new SceneObject("canvas", typeof(Canvas)).transform;
        _straight = Fill<VerticalLayoutGroup>(canvas);
        _curved = Fill<CurveLayoutGroup>(canvas);
        // The cast needs a canvas object whose transform is a RectTransform.
        _curved.GetComponent<CurveLayoutGroup>()!.viewport = (RectTransform)canvas;
        // Runs one frame first, so that work done only once for new objects stays out of the
        // measurement.
        Loop.Frame(0.01f);
    }

    static RectTransform Fill<T>(Transform canvas) where T : LayoutGroup
    {
        var list = new SceneObject("list", typeof(RectTransform), typeof(T));
        list.transform.SetParent(canvas, false);
        for (int i = 0; i < CELLS; i++) new SceneObject("cell", typeof(RectTransform), typeof(Image)).transform.SetParent(list.transform, false);
        return (RectTransform)list.transform;
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(Baseline = true)]
    public void Straight() => LayoutRebuilder.ForceRebuildLayoutImmediate(_straight);

    [Benchmark]
    public void Curved() => LayoutRebuilder.ForceRebuildLayoutImmediate(_curved);
}
