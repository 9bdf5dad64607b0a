using Engine;

namespace Norq;

/// <summary>
/// Adjusts the effect of a hit: lays dust on the ground, rotates sparks, and scales shields. Belongs on the effect's template.
/// </summary>
[Stored]
public sealed partial class UnitEffectHit : Behaviour
{
    public UnitEffectAtkHitInfo info = new();

    protected override void OnEnable() => _Reset();
    protected override void OnDisable() => _Reset();

    /// <summary>Puts parts such as dust on the ground, if the hit is near enough to it.</summary>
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

    /// <summary>Rotates parts such as sparks, so that they face in the shot's direction.</summary>
    public void RefreshLookSourceObject(Vector3 sourcePosition)
    {
        foreach (SceneObject part in info.lookSourceSceneObjects)
            if (part != null) part.transform.LookAt(2 * part.transform.position - sourcePosition);
    }

    /// <summary>Scales shields to this size in world space. Their parents must be scaled uniformly.</summary>
    public void RefreshShieldScale(float scale)
    {
        foreach (SceneObject part in info.shieldParts)
        {
            if (part == null) continue;
            float above = part.transform.parent != null ? part.transform.parent.lossyScale.x : 1;
            part.transform.localScale = Vector3.one * (above != 0 ? scale / above : scale);
        }
    }

    /// <summary>Resets dust and shields, because the object is reused for other hits.</summary>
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
