using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Text;

namespace Norq;

/// <summary>
/// Repeats a label along a line. The labels are parallel to the line, and upright if the world's x axis points right on the screen.
/// </summary>
[Stored]
public sealed partial class GuideLineText : Engine.Behaviour
{
    public LineRenderer? line;
    /// <summary>Copied for each label. The template itself is hidden.</summary>
    public SceneObject? template;
    /// <summary>Distance from one label to the next.</summary>
    public float offset = 2;
    /// <summary>Offset of a label from the line, in a space whose z axis runs along the line.</summary>
    public Vector3 localOffset = new(-0.215f, 0, 0);
    /// <summary>
    /// How far the row of labels extends beyond the start and the end of the line. Negative values keep the labels away from the ends.
    /// </summary>
    public float headPadding = 0.5f, tailPadding = 0.5f;

    static readonly List<Vector3> s_path = [];

    /// <summary>The labels along the line, followed by spare ones. Spare labels are inactive until a longer line needs them.</summary>
    [Stored] List<SceneObject> _labels = [];
    int _shown;

    public GuideLineText Refresh(string? text)
    {
        _shown = 0;
        _labels.RemoveAll(static label => label == null || label.isDoomed); // scripts may have destroyed labels
        if (!string.IsNullOrEmpty(text) && template != null && line != null && TryGetPath()) PlaceLabels();
        for (int i = 0; i < _labels.Count; i++)
        {
            _labels[i].SetActive(i < _shown);
            if (i < _shown && _labels[i].GetComponentInChildren<RichTextWorld>(true) is { } label) label.text = text!;
        }
        return this;
    }

    protected override void OnCreate()
    {
        if (template != null) template!.SetActive(false);
    }

    bool TryGetPath()
    {
        CollectionsMarshal.SetCount(s_path, line!.positionCount);
        line.GetPositions(CollectionsMarshal.AsSpan(s_path));
        float length = LengthOf(s_path);
        if (!(length > 0 && length + headPadding + tailPadding > 0)) return false;
        if (!TryPad(headPadding)) return false;
        s_path.Reverse();
        bool isLeft = TryPad(tailPadding);
        s_path.Reverse();
        return isLeft;
    }

    /// <summary>
    /// Extends the path at its start by the padding, or shortens it if the padding is negative.
    /// Returns false if nothing of the path is left.
    /// </summary>
    static bool TryPad(float padding)
    {
        float step = (s_path[1] - s_path[0]).magnitude;
        for (; -padding >= step; step = (s_path[1] - s_path[0]).magnitude)
        {
            padding += step;
            s_path.RemoveAt(0);
            if (s_path.Count < 2) return false;
        }
        if (step > 0) s_path[0] += (s_path[0] - s_path[1]) * (padding / step);
        return true;
    }

    void PlaceLabels()
    {
        const int most = 10_000;
        int count = offset > 0 ? (int)MathF.Min(LengthOf(s_path) / offset, most) : 0;
        int segment = 0;
        float passed = 0;
        for (int i = 0; i < count; i++)
        {
            Vector3 step = s_path[segment + 1] - s_path[segment];
            for (; step.magnitude < offset * i - passed && segment + 2 < s_path.Count; step = s_path[segment + 1] - s_path[segment])
            {
                passed += step.magnitude;
                segment++;
            }
            if (_shown == _labels.Count) _labels.Add(Instantiate(template!, transform)!);
            Vector3 along = step.normalized;
            Quaternion rotation = Quaternion.LookRotation(along);
            Transform label = _labels[_shown++].transform;
            label.SetPositionAndRotation(s_path[segment] + along * (offset * i - passed), rotation);
            label.SetPositionAndRotation(
                label.TransformPoint(localOffset), step.x <= 0 ? rotation * Quaternion.Euler(0, 180, 0) : rotation);
        }
    }

    static float LengthOf(List<Vector3> path)
    {
        float length = 0;
        for (int i = 1; i < path.Count; i++) length += (path[i] - path[i - 1]).magnitude;
        return length;
    }
}
