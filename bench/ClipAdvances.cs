using System;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>A component with ten numbers to animate, as many as in a transform's position, rotation and scale.</summary>
[Stored]
public sealed partial class Shape : Component
{
    public Vector3 position, size;
    public Vector4 colour;
}

/// <summary>Playing a clip on 1,000 objects, compared with only evaluating a curve for each animated number.</summary>
public class ClipAdvances
{
    const int OBJECTS = 1000, CURVES = 10, KEYS = 8;
    const float STEP = 0.25f, LENGTH = (KEYS - 1) * STEP;

    /// <summary>The time in the clip at which each object starts, chosen at random.</summary>
    static readonly float[] s_phases = MakePhases();

    readonly AnimationCurve[] _curves = new AnimationCurve[CURVES];
    readonly float[] _values = new float[OBJECTS * CURVES];
    float _time;

    [GlobalSetup(Target = nameof(Curves))]
    public void SetUpCurves()
    {
        for (int c = 0; c < CURVES; c++)
        {
            var keys = new Keyframe[KEYS];
            for (int k = 0; k < KEYS; k++) keys[k] = new Keyframe(k * STEP, Value(k, c), 0.3f, 0.3f);
            _curves[c] = new AnimationCurve(keys);
        }
    }

    [GlobalSetup(Target = nameof(Transforms))]
    public void SetUpTransforms() => SetUp("Engine.Transform", "localPosition", "localRotation", "localScale");

    [GlobalSetup(Target = nameof(Fields))]
    public void SetUpFields() => SetUp("Norq.Bench.Shape", "position", "colour", "size");

    static void SetUp(string type, string first, string second, string third)
    {
        var clip = new AnimationClip { loops = true, curves = [Curve(type, first, 3), Curve(type, second, 4), Curve(type, third, 3)] };
        for (int i = 0; i < OBJECTS; i++)
        {
            var player = new SceneObject("moved", typeof(Shape)).AddComponent<Animation>();
            player.clip = clip;
            player.Play();
            foreach (AnimationState state in player) state.time = s_phases[i];
        }
    }

    static FieldCurve Curve(string type, string field, int numbers)
    {
        var curve = new FieldCurve { type = type, field = field, times = new float[KEYS], values = new float[KEYS * numbers] };
        for (int k = 0; k < KEYS; k++)
        {
            curve.times[k] = k * STEP;
            for (int i = 0; i < numbers; i++) curve.values[k * numbers + i] = Value(k, i);
        }
        return curve;
    }

    static float[] MakePhases()
    {
        var random = new RandomState(1);
        var phases = new float[OBJECTS];
        foreach (ref float phase in phases.AsSpan()) phase = random.NextFloat() * LENGTH;
        return phases;
    }

    static float Value(int point, int curve) => MathF.Sin(point % (KEYS - 1) + curve);

    [GlobalCleanup]
    public void CleanUp() => Loop.Reset();

    [Benchmark(Baseline = true)]
    public void Curves()
    {
        _time = (_time + 0.016f) % LENGTH;
        for (int i = 0, next = 0; i < OBJECTS; i++)
        {
            float time = (_time + s_phases[i]) % LENGTH;
            foreach (AnimationCurve curve in _curves) _values[next++] = curve.Evaluate(time);
        }
    }

    /// <summary>Target: at most 0.5 times as long as the baseline.</summary>
    [Benchmark]
    public void Transforms() => Advance();

    /// <summary>Animates the fields of <see cref="Shape"/>. Target: at most 0.75 times as long as the baseline.</summary>
    [Benchmark]
    public void Fields() => Advance();

    static void Advance()
    {
        Time.StartFrame(0.016f);
        Animation.AdvanceAll();
    }
}
