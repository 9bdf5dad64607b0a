using Engine;

namespace Norq;

/// <summary>Shares of a whole as parts of a ring.</summary>
[Stored]
public sealed partial class DoughnutModel : Component
{
    /// <summary>The steps of its mesh.</summary>
    public int UnitAngle = 1, UnitHeight = 2, UnitWidth = 2;
    public float Alpha;
    public Material? BaseMaterial;
    public Color[] Colors = [];

    public void Init(int baseHeight, int increaseHeight, int partNum, int outRadius, int innerRadius) { }
    public void ChangeProportion(float p1, float p2, float p3, float p4, float p5) { }
}
