/*
 * Each benchmark makes the same 4,000 changes, whatever the number of objects, and reports the
 * time per change. A cost that grows with the total therefore shows up as a difference between the
 * two values of Things. SetUp gives each object a button, a running routine and a tween, so that
 * there is a crowd to search through.
 */
using System.Collections;
using BenchmarkDotNet.Attributes;
using Engine;
using Engine.UI;

namespace Norq.Bench;

/// <summary>
/// 4,000 changes to single objects, with 400 and with 4,000 objects in total. Target: at most twice as long with 4,000,
/// because no change may have to search through all objects.
/// </summary>
public class Crowds
{
    const int CHANGES = 4000;

    [Params(400, CHANGES)] public int Things;

    Button[] _buttons = [];

    [GlobalSetup]
    public void SetUp()
    {
        Loop.Start("bench", 64, 64, offscreen: true);
        _buttons = new Button[Things];
        for (int i = 0; i < Things; i++)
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
        // With 400 objects the index wraps and each is changed ten times, with 4,000 once.
        // Stopping before starting keeps one routine per button; otherwise their number would grow
        // with each invocation.
        for (int i = 0; i < CHANGES; i++)
        {
            _buttons[i % Things].StopAllRoutines();
            _buttons[i % Things].StartRoutine(Endless());
        }
        Routine.ContinueAll(atEndOfFrame: false);
    }

    [Benchmark(OperationsPerInvoke = CHANGES)]
    public void Tweens()
    {
        for (int i = 0; i < CHANGES; i++)
        {
            Tweener.cancel(_buttons[i % Things].sceneObject);
            Tweener.moveX(_buttons[i % Things].sceneObject, 1, 1e6f);
        }
    }

    [Benchmark(OperationsPerInvoke = CHANGES)]
    public void Layouts()
    {
        for (int i = 0; i < CHANGES; i++) _buttons[i % Things].MarkLayoutDirty();
    }

    [Benchmark(OperationsPerInvoke = CHANGES)]
    public void Tints()
    {
        // With 400 objects each button flips ten times and ends as it began; with 4,000 it flips
        // once, so the state alternates between invocations.
        for (int i = 0; i < CHANGES; i++) _buttons[i % Things].interactable ^= true;
    }

    static IEnumerator Endless()
    {
        while (true) yield return null;
    }
}
