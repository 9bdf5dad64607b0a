/*
 * Draws a filled radar area whose values can move to new targets over time. SetValue and SetValues
 * store targets and restart the clock, while Play sends all values back to 0 first. OnUpdate then
 * advances the clock, interpolates each currentValue and marks the vertices dirty until all
 * entries are done. Fill draws the interpolated values during an animation and the targets
 * otherwise.
 */
using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using Engine;
using Engine.UI;
using Norq.Utils;

namespace Norq;

/// <summary>A radar chart: draws values from 0 to 1 around a centre, and can animate their changes.</summary>
[Stored]
public sealed partial class RadarChartAnimated : Graphic
{
    [Stored]
    public partial class RadarData
    {
        /// <summary>
        /// The target, the value shown during an animation, and the value from which that animation
        /// started.
        /// </summary>
        public float value = 0.5f, currentValue, startValue;
    }

    [Stored] int _vertexCount = 6;
    [Stored] float _radius = 100;
    [Stored] List<RadarData> _dataList = [];
    [Stored] float _animationDuration = 0.5f;
    [Stored] AnimationCurve _animationCurve = AnimationCurve.EaseInOut(0, 0, 1, 1);
    [Stored] bool _playOnEnable = true;
    /// <summary>In <see cref="PlaySequenceAnimation"/>, each value starts to change this many seconds after the previous one.</summary>
    [Stored] float _sequenceDelay = 0.05f;

    float[] _distances = [];
    /// <summary>
    /// Seconds since the latest start, shared by all entries.
    /// </summary>
    float _animationTime;
    bool _isAnimating, _isSequenceAnimation;

    public int VertexCount
    {
        get => _vertexCount;
        set
        {
            if (Change(ref _vertexCount, Math.Max(3, value))) MarkVerticesDirty();
        }
    }

    /// <summary>
    /// The minimum keeps OnUpdate from dividing by zero. Stored data doesn't pass through here, so
    /// TryRestart checks the duration again.
    /// </summary>
    public float AnimationDuration { get => _animationDuration; set => _animationDuration = MathF.Max(0.01f, value); }
    public List<RadarData> DataList => _dataList;
    public bool IsAnimating => _isAnimating;

    /// <summary>Sets a value. Animating it also animates the others again, because all values share one clock.</summary>
    public void SetValue(int index, float value, bool animate = true)
    {
        if (index < 0 || index >= _dataList.Count) return;
        SetTarget(_dataList[index], value);
        if (!TryRestart(animate)) _dataList[index].currentValue = _dataList[index].value;
    }

    public void SetValues(float[] values, bool animate = true) =>
        SetValues((ReadOnlySpan<float>)(values ?? throw new ArgumentNullException(nameof(values))), animate);
    public void SetValues(List<float> values, bool animate = true) => SetValues(CollectionsMarshal.AsSpan(values), animate);

    void SetValues(ReadOnlySpan<float> values, bool animate)
    {
        // Creates missing entries first, so that values set before the first drawing aren't
        // dropped.
        EnsureDataList();
        for (int i = 0; i < Math.Min(values.Length, _dataList.Count); i++) SetTarget(_dataList[i], values[i]);
        if (!TryRestart(animate)) ShowValues();
    }

    static void SetTarget(RadarData entry, float value)
    {
        // Starting from the visible value avoids a jump when the target changes during an
        // animation: an entry that has reached 0.4 on its way to 1 moves on from 0.4.
        entry.startValue = entry.currentValue;
        entry.value = Maths.Clamp01(value);
    }

    /// <summary>Starts the animation to the new values. Returns false if they have to be shown immediately instead.</summary>
    bool TryRestart(bool animate)
    {
        MarkVerticesDirty();
        if (!animate || _animationDuration <= 0) return false;
        _animationTime = 0;
        _isAnimating = true;
        _isSequenceAnimation = false;
        return true;
    }

    /// <summary>Animates all values from 0, at the same time.</summary>
    public void PlayAnimation() => Play(isSequence: false);
    /// <summary>Animates all values from 0, each starting a little later than the previous one.</summary>
    public void PlaySequenceAnimation() => Play(isSequence: true);

    void Play(bool isSequence)
    {
        EnsureDataList();
        // The vertices aren't marked dirty here, because the next OnUpdate does so while
        // _isAnimating is set.
        foreach (RadarData entry in _dataList) entry.startValue = entry.currentValue = 0;
        _animationTime = 0;
        _isAnimating = true;
        _isSequenceAnimation = isSequence;
    }

    public void StopAnimation()
    {
        _isAnimating = false;
        // Jumps to the targets, so that a later animation starts from what was last visible.
        ShowValues();
        MarkVerticesDirty();
    }

    void ShowValues()
    {
        foreach (RadarData entry in _dataList) entry.currentValue = entry.value;
    }

    void EnsureDataList()
    {
        // The count has to be limited before the list grows to it. The list never shrinks here, so
        // entries left from a higher count remain and are still animated.
        _vertexCount = AuthoredCount.Limit(_vertexCount, this);
        while (_dataList.Count < _vertexCount) _dataList.Add(new RadarData());
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        EnsureDataList();
        if (_playOnEnable) PlaySequenceAnimation();
    }

    protected override void OnUpdate()
    {
        if (!_isAnimating) return;
        _animationTime += Time.deltaTime;
        bool isDone = true;
        for (int i = 0; i < _dataList.Count; i++)
        {
            // With a delay of 0.05 and a duration of 0.5, entry 3 runs from 0.15 to 0.65 seconds,
            // and the last of 6 entries ends at 0.75.
            float passed = _animationTime - (_isSequenceAnimation ? i * _sequenceDelay : 0);
            // Comes before the check for entries that haven't started, because those must keep the
            // animation running too.
            isDone &= passed >= _animationDuration;
            if (passed < 0) continue;
            RadarData entry = _dataList[i];
            // The clamp holds finished entries at the end of the curve while later ones still
            // move.
            float progress = _animationCurve.Evaluate(Maths.Clamp01(passed / _animationDuration));
            entry.currentValue = Maths.Lerp(entry.startValue, entry.value, progress);
        }
        MarkVerticesDirty();
        // Cleared only after the last values are calculated. From then on, Fill reads the targets.
        if (isDone) _isAnimating = _isSequenceAnimation = false;
    }

    protected override void Fill(VertexList vertices)
    {
        if (_vertexCount < 3) return;
        EnsureDataList();
        if (_distances.Length != _vertexCount) _distances = new float[_vertexCount];
        // Outside an animation, currentValue is ignored, so a chart that was never animated still
        // shows its stored values.
        for (int i = 0; i < _vertexCount; i++) _distances[i] = (_isAnimating ? _dataList[i].currentValue : _dataList[i].value) * _radius;
        RadarShape.AddArea(vertices, _distances, color);
    }
}
