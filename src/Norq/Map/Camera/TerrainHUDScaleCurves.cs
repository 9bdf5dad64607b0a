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

    /// <summary>By how much of its band the camera has risen; above the last one that band goes on.</summary>
    public float GetScale(float cameraY)
    {
        if (curveInfoes is not { Length: > 0 }) return 1;
        int band = Array.FindLastIndex(curveInfoes, one => one.maxY <= cameraY) + 1;
        band = Math.Min(band, curveInfoes.Length - 1);
        float low = band > 0 ? curveInfoes[band - 1].maxY : 0;
        return curveInfoes[band].curve!.Evaluate((cameraY - low) / (curveInfoes[band].maxY - low));
    }
}
