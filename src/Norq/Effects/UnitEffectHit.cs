using Engine;

namespace Norq;

/// <summary>
/// On the template of what is seen where a blow lands. Each shot finds it as its author left it, whatever the last one made of it.
/// </summary>
[Stored]
public sealed partial class UnitEffectHit : Behaviour
{
    public UnitEffectAtkHitInfo info = new();

    protected override void OnEnable() => _Reset();
    protected override void OnDisable() => _Reset();

    /// <summary>Lays dust on the ground, if the blow lands near enough to it.</summary>
    public void RefreshAtPlaneObejct(float planeAltitude, float hitAltitude)
    {
        if (hitAltitude >= planeAltitude + info.altitudeThreshold) return;
        foreach (SceneObject part in info.atPlaneSceneObjects)
        {
            if (part == null) continue;
            if (!part.activeSelf)
            {
                part.transform.localPosition = Vector3.zero;
                part.SetActive(true);
            }
            UnitEffectAtkSource.LayDown(part.transform, planeAltitude);
        }
    }

    /// <summary>Turns sparks on along the shot's way.</summary>
    public void RefreshLookSourceObject(Vector3 sourcePosition)
    {
        foreach (SceneObject part in info.lookSourceSceneObjects)
            if (part != null) part.transform.LookAt(2 * part.transform.position - sourcePosition);
    }

    /// <summary>Gives shields their size in the world, whatever stands above them.</summary>
    public void RefreshShieldScale(float scale)
    {
        foreach (SceneObject part in info.shieldParts)
        {
            if (part == null) continue;
            float above = part.transform.parent != null ? part.transform.parent.lossyScale.x : 1;
            part.transform.localScale = Vector3.one * (above != 0 ? scale / above : scale);
        }
    }

    void _Reset()
    {
        foreach (SceneObject part in info.atPlaneSceneObjects)
        {
            if (part == null || !part.activeSelf) continue;
            part.SetActive(false);
            part.transform.localPosition = Vector3.zero;
        }
        foreach (SceneObject part in info.shieldParts)
            if (part != null) part.transform.localScale = Vector3.one;
    }
}
