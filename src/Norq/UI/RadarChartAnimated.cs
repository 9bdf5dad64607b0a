using System.Collections.Generic;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Values from 0 to 1 around a middle. They move to new ones.</summary>
[Stored]
public sealed partial class RadarChartAnimated : Graphic
{
    [Stored]
    public partial class RadarData
    {
        public float value = 0.5f, currentValue, startValue;
    }

    [Stored] int _vertexCount = 6;
    [Stored] float _radius = 100;
    [Stored] List<RadarData> _dataList = [];
    [Stored] float _animationDuration = 0.5f;
    [Stored] AnimationCurve _animationCurve = AnimationCurve.EaseInOut(0, 0, 1, 1);
    [Stored] bool _playOnEnable = true;
    [Stored] float _sequenceDelay = 0.05f;

    public void SetValue(int index, float value, bool animate = true) { }
    public void SetValues(float[] values, bool animate = true) { }
    public void SetValues(List<float> values, bool animate = true) { }
}
