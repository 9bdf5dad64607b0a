using System.Collections.Generic;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Values from 0 to 1 around a middle.</summary>
[Stored]
public sealed partial class RadarChart : Graphic
{
    [Stored]
    public partial class RadarData
    {
        public float value = 0.5f;
    }

    [Stored] int _vertexCount = 6;
    [Stored] float _radius = 100;
    [Stored] List<RadarData> _dataList = [];
    [Stored] bool _showFill = true;
    [Stored] Color _fillColor = new(0.8f, 0.8f, 0.2f, 0.6f);
    [Stored] bool _showBorder = true;
    [Stored] float _borderWidth = 2;
    [Stored] Color _borderColor = new(0.8f, 0.8f, 0.2f, 1);
    [Stored] bool _showGrid = true;
    [Stored] int _gridCount = 3;
    [Stored] float _gridLineWidth = 1;
    [Stored] Color _gridColor = new(0.5f, 0.5f, 0.5f, 0.5f);
    [Stored] bool _showAxis;
    [Stored] float _axisLineWidth = 1;
    [Stored] Color _axisColor = new(0.5f, 0.5f, 0.5f, 0.5f);

    public void SetValue(int index, float value) { }
    public void SetValues(float[] values) { }
    public void SetValues(List<float> values) { }
}
