/*
 * Compares scrolling a masked list of 2,000 rows with and without the canvas update that follows.
 * Setup nests the objects as canvas, mask, content, row image and row text, so moving the content
 * alone moves everything below it. Both benchmarks scroll in the same way; one then reads the
 * world matrices, the other prepares the canvas.
 */
using System.IO;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.UI;
using Text;

namespace Norq.Bench;

/// <summary>
/// Updating a canvas after a list of 2,000 rows has scrolled, compared with only moving the rows' objects. Target: at most 8 times as long,
/// nothing allocated.
/// </summary>
public class LongLists
{
    const int ROWS = 2000;

    /// <summary>
    /// Row i has its image at i * 2 and its text, a child of the image, at i * 2 + 1.
    /// </summary>
    readonly Transform[] _all = new Transform[ROWS * 2];
    RectTransform _content = null!;
    int _step;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 1280, 720, offscreen: true);
        FontAsset.standard = FontAsset.FromFile(File.ReadAllBytes("/usr/share/fonts/truetype/noto/NotoSans-Regular.ttf"));
        RectTransform window = Add<RectMask2D>(new SceneObject("canvas", typeof(Canvas)).transform, 0, 720);
        _content = Add<CanvasGroup>(window, 0, 0);
        for (int i = 0; i < ROWS; i++)
        {
            // Rows are 28 high and 30 apart: row 0 is at 300, row 10 at 0.
            _all[i * 2] = Add<Image>(_content, 300 - i * 30, 28);
            _all[i * 2 + 1] = Add<RichTextUI>(_all[i * 2], 0, 28);
            _all[i * 2 + 1].GetComponent<RichTextUI>()!.text = $"Row {i} of the list";
        }
        for (int i = 0; i < 200; i++) Scrolled();
    }

    static RectTransform Add<T>(Transform parent, float y, float height) where T : Component
    {
        // The cast holds because RectTransform is requested explicitly along with T.
        var rect = (RectTransform)new SceneObject("part", typeof(RectTransform), typeof(T)).transform;
        rect.SetParent(parent, false);
        (rect.anchoredPosition, rect.sizeDelta) = (new Vector2(0, y), new Vector2(300, height));
        return rect;
    }

    /// <summary>
    /// Moves by 50, more than a row, per call and returns to 0 on every 1,000th, after reaching
    /// 49,950.
    /// </summary>
    void Scroll() => _content.anchoredPosition = new Vector2(0, ++_step % 1000 * 50);

    [Benchmark(Baseline = true)]
    public float MovedObjects()
    {
        Scroll();
        float sum = 0;
        // Reading the world matrix makes each object's new position count; the returned sum keeps
        // the reads from being optimised away.
        foreach (Transform each in _all) sum += each.localToWorldMatrix.m13;
        return sum;
    }

    [Benchmark]
    public void Scrolled()
    {
        Scroll();
        Canvas.PrepareAll();
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();
}
