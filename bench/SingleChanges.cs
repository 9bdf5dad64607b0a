/*
 * Measures whether the cost of one change grows with the number of objects. SetUp gives each
 * object a button, a layout group, an endless routine and a tween too long to finish. Each
 * benchmark then makes 4,000 changes in turn over the buttons, so with 400 objects each is changed
 * ten times, and with 4,000 once.
 */
using System.Collections;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.UI;

namespace Norq.Bench;

/// <summary>
/// Changing a single object while 400 or 4,000 objects exist. Target: at most twice as long with 4,000, because a change must not search
/// through all objects.
/// </summary>
public class SingleChanges
{
    const int CHANGES = 4000;

    [Params(400, CHANGES)] public int Objects;

    Button[] _buttons = [];

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _buttons = new Button[Objects];
        for (int i = 0; i < Objects; i++)
        {
            var thing = new SceneObject("thing", typeof(Image), typeof(Button), typeof(HorizontalLayoutGroup));
            _buttons[i] = thing.GetComponent<Button>()!;
            _buttons[i].StartRoutine(Endless());
            Tweener.moveX(thing, 1, 1e6f);
        }
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Stop();

    [Benchmark(OperationsPerInvoke = CHANGES)]
    public void Routines()
    {
        for (int i = 0; i < CHANGES; i++)
        {
            // Stopping before starting keeps one routine per button, so the number of routines is
            // the same after each call.
            _buttons[i % Objects].StopAllRoutines();
            _buttons[i % Objects].StartRoutine(Endless());
        }
        Routine.ContinueAll(atEndOfFrame: false);
    }

    [Benchmark(OperationsPerInvoke = CHANGES)]
    public void Tweens()
    {
        for (int i = 0; i < CHANGES; i++)
        {
            // Without the cancel, tweens would pile up on the object from call to call.
            Tweener.cancel(_buttons[i % Objects].sceneObject);
            Tweener.moveX(_buttons[i % Objects].sceneObject, 1, 1e6f);
        }
    }

    [Benchmark(OperationsPerInvoke = CHANGES)]
    public void Layouts()
    {
        for (int i = 0; i < CHANGES; i++) _buttons[i % Objects].MarkLayoutDirty();
    }

    [Benchmark(OperationsPerInvoke = CHANGES)]
    public void Tints()
    {
        // Toggling makes each assignment a real change, where setting a fixed value would repeat
        // the current one.
        for (int i = 0; i < CHANGES; i++) _buttons[i % Objects].interactable ^= true;
    }

    static IEnumerator Endless()
    {
        while (true) yield return null;
    }
}
