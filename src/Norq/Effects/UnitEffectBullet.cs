using Engine;

namespace Norq;

/// <summary>Adjusts a bullet's particles to each shot. Belongs on the bullet's template.</summary>
[Stored]
public sealed partial class UnitEffectBullet : Behaviour
{
    public UnitEffectAtkBulletInfo info = new();

    /// <summary>
    /// Adjusts the bullet's particles to the distance that they have to fly. Returns the flight time in seconds, or -1 if there are no
    /// particle systems to adjust.
    /// </summary>
    public float Modify(Vector3 destination)
    {
        SwitchParts(true);
        float result = -1;
        foreach (UnitEffectAtkBulletNode node in info.nodes)
        {
            if (node is null || node.particle == null) continue;
            float seconds = node.Modify(destination);
            if (!(result > 0)) result = seconds;
        }
        return result;
    }

    /// <summary>Hides all parts, so that the next shot starts invisible.</summary>
    protected override void OnDisable() => SwitchParts(false);

    void SwitchParts(bool isOn)
    {
        foreach (Transform part in transform) part.sceneObject.SetActive(isOn);
    }
}
