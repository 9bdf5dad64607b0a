using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>
/// Draws a laser beam with line renderers, which must be at least two levels below this object. Belongs on the root of the beam's template.
/// </summary>
[Stored]
public sealed partial class UnitEffectLaser : Behaviour
{
    /// <summary>Squared distance to the target below which objects aren't rotated towards it.</summary>
    const float TOO_NEAR_SQ = 1e-4f;
    /// <summary>Points of a line: one at each end and two in between.</summary>
    const int POINTS = 4;

    public UnitEffectAtkLaserInfo info = new();

    /// <summary>
    /// The objects two levels below this one. They are rotated towards the target, together with the lines on and below them.
    /// </summary>
    readonly List<Transform> _nodes = [];
    Animator[] _animators = [];
    bool _inFadeOut;

    protected override void OnCreate()
    {
        _animators = GetComponentsInChildren<Animator>(includeInactive: true);
        foreach (Transform part in transform)
            foreach (Transform node in part) _nodes.Add(node);
        ResetAll();
    }

    protected override void OnDisable() => ResetAll();

    /// <summary>Draws the lines from the beam's tail to its head.</summary>
    /// <param name="fadeInTime">Seconds since the beam was fired; float.MaxValue if it has arrived.</param>
    /// <param name="fadeOutTime">Seconds since the beam began to fade out; 0 before that.</param>
    public void Modify(float fadeInTime, float fadeOutTime, Vector3 destination, in LaserConfiguration config)
    {
        if (config.useFadeOutAnima && fadeOutTime > 0 && !_inFadeOut)
        {
            _inFadeOut = true;
            Trigger("fadeout", "normal");
        }
        foreach (LineRenderer line in info.lines)
            if (line != null) Draw(line, fadeInTime, config.useFadeOutAnima ? 0 : fadeOutTime, destination, config.lightSpeed);
        if (!(fadeOutTime > 0)) return;
        foreach (SceneObject part in info.hideWhenFadeout)
            if (part != null) part.SetActive(false);
    }

    public void ModifyRotation(Vector3 destination)
    {
        foreach (Transform node in _nodes)
            if (node != null && (destination - node.position).sqrMagnitude >= TOO_NEAR_SQ)
                node.rotation = EffectUtils.LookRotation(destination - node.position);
    }

    static void Draw(LineRenderer line, float fadeInTime, float fadeOutTime, Vector3 destination, float lightSpeed)
    {
        float head = line.transform.InverseTransformPoint(destination).magnitude, tail = 0;
        float speed = line.transform.InverseTransformVector(new Vector3(0, 0, lightSpeed)).magnitude;
        if (speed > 0)
        {
            tail = Maths.Min(speed * fadeOutTime, head);
            head = Maths.Min(speed * fadeInTime, head);
        }
        line.positionCount = POINTS;
        float length = head - tail;
        line.SetPositions(
        [
            new Vector3(0, 0, tail), new Vector3(0, 0, tail + length * 0.25f),
            new Vector3(0, 0, tail + length * 0.75f), new Vector3(0, 0, head),
        ]);
    }

    void ResetAll()
    {
        foreach (Transform node in _nodes)
            if (node != null) node.rotation = Quaternion.identity;
        Trigger("normal", "fadeout");
        _inFadeOut = false;
        ReadOnlySpan<Vector3> nothing = stackalloc Vector3[POINTS];
        foreach (LineRenderer line in info.lines)
        {
            if (line == null) continue;
            line.positionCount = POINTS;
            line.SetPositions(nothing);
        }
        foreach (SceneObject part in info.hideWhenFadeout)
            if (part != null) part.SetActive(true);
    }

    void Trigger(string name, string other)
    {
        foreach (Animator animator in _animators)
            if (animator != null) animator.SetTrigger(name, other);
    }
}
