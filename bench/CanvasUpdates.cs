/*
 * Measures how long Canvas.PrepareAll takes after no change, a change to one image, and a change
 * to the parent of all images. The setup lays out the images in a grid and prepares the canvas
 * once, so that the first build isn't measured. The baseline fills an array with the same number
 * of rectangles and doesn't touch the canvas.
 */
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.UI;

namespace Norq.Bench;

/// <summary>
/// Updating a canvas with 2,000 images, compared with writing the vertices of 2,000 rectangles. Target: a small fraction of the time,
/// nothing allocated.
/// </summary>
public class CanvasUpdates
{
    const int COUNT = 2000;

    readonly Image[] _images = new Image[COUNT];
    readonly CanvasVertex[] _vertices = new CanvasVertex[COUNT * 4];
    RectTransform _content = null!;
    CanvasGroup _group = null!;
    /// <summary>
    /// Counts on through all invocations, so that each one sets a value different from the last.
    /// Setting an equal value might leave nothing to update.
    /// </summary>
    int _step;

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 1280, 720, offscreen: true);
        var canvas = new SceneObject("canvas", typeof(Canvas));
        _content = (RectTransform)new SceneObject("content", typeof(RectTransform)).transform;
        _content.SetParent(canvas.transform, false);
        for (int i = 0; i < COUNT; i++)
        {
            _images[i] = new SceneObject("image", typeof(Image)).GetComponent<Image>()!;
            _images[i].transform.SetParent(_content, false);
            _images[i].rectTransform.sizeDelta = new Vector2(24, 16);
            // Makes 40 rows of 50 images with gaps of 1 between them. The last one, 1999, is at x
            // = 49 * 25 - 620 = 605 and y = 39 * 17 - 340 = 323.
            _images[i].rectTransform.anchoredPosition = new Vector2(i % 50 * 25 - 620, i / 50 * 17 - 340);
        }
        // The group is on the first image and not on the content, so OneFading affects a single
        // image.
        _group = _images[0].sceneObject.AddComponent<CanvasGroup>();
        Canvas.PrepareAll();
    }

    [Benchmark(Baseline = true)]
    public void Vertices()
    {
        Color32 color = Color.white;
        for (int i = 0; i < COUNT; i++)
        {
            float x = i % 50 * 25, y = i / 50 * 17;
            _vertices[i * 4] = new CanvasVertex(new Vector3(x, y, 0), color, new Vector2(0, 0));
            _vertices[i * 4 + 1] = new CanvasVertex(new Vector3(x, y + 16, 0), color, new Vector2(0, 1));
            _vertices[i * 4 + 2] = new CanvasVertex(new Vector3(x + 24, y + 16, 0), color, new Vector2(1, 1));
            _vertices[i * 4 + 3] = new CanvasVertex(new Vector3(x + 24, y, 0), color, new Vector2(1, 0));
        }
    }

    [Benchmark]
    public void Unchanged() => Canvas.PrepareAll();

    [Benchmark]
    public void OneColor()
    {
        // An image gets its next turn 2,000 steps later, when its red has shifted by 20/99. Image
        // 1 gets 1/99 in step 1 and 21/99 in step 2001, so the colour does change.
        _images[++_step % COUNT].color = new Color(_step % 99 / 99f, 1, 1);
        Canvas.PrepareAll();
    }

    [Benchmark]
    public void OneFading()
    {
        // The remainder is taken before the division, so alpha runs from 0 to 0.99 and then starts
        // again at 0.
        _group.alpha = ++_step % 100 / 100f;
        Canvas.PrepareAll();
    }

    /// <summary>The target time doesn't apply here, because the vertices of all images must be updated.</summary>
    [Benchmark]
    public void AllMoved()
    {
        _content.anchoredPosition = new Vector2(0, ++_step % 10);
        Canvas.PrepareAll();
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();
}
