using System;
using Engine;

namespace Norq;

/// <summary>How large signs on the map are, by the camera's height.</summary>
[Stored]
public sealed partial class TerrainHUDScaleCurves : DataAsset
{
    [Stored]
    public partial struct CurveInfo
    {
        public AnimationCurve? curve;
        /// <summary>The height where its band ends.</summary>
        public float maxY;
    }

    /// <summary>From the ground up.</summary>
    public CurveInfo[] curveInfoes = new CurveInfo[5];

    public float GetScale(float cameraY) => 1;
}
