using System;
using Engine;

namespace Norq;

/// <summary>The scale of HUD elements on the map, depending on the camera's height. Each range of heights has a curve of its own.</summary>
[Stored]
public sealed partial class TerrainHUDScaleCurves : DataAsset
{
    [Stored]
    public partial struct CurveInfo
    {
        public AnimationCurve? curve;
        /// <summary>The camera height at which the curve's range ends.</summary>
        public float maxY;
    }

    /// <summary>In ascending order of height.</summary>
    public CurveInfo[] curveInfoes = new CurveInfo[5];

    /// <summary>
    /// Returns the scale for a camera height. Each curve covers a range of heights, in which its input rises from 0 to 1.
    /// </summary>
    public float GetScale(float cameraY)
    {
        if (curveInfoes is not { Length: > 0 }) return 1;
        int band = Array.FindLastIndex(curveInfoes, one => one.maxY <= cameraY) + 1;
        band = Math.Min(band, curveInfoes.Length - 1);
        float low = band > 0 ? curveInfoes[band - 1].maxY : 0;
        return curveInfoes[band].curve!.Evaluate((cameraY - low) / (curveInfoes[band].maxY - low));
    }
}
