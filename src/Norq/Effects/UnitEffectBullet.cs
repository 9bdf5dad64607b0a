using Engine;

namespace Norq;

/// <summary>On the template of a bullet: its particles, which are fitted to the way of each shot.</summary>
[Stored]
public sealed partial class UnitEffectBullet : Behaviour
{
    public UnitEffectAtkBulletInfo info = new();

    /// <summary>Gives the seconds that the flight takes, by the first particles that take any; -1 without particles.</summary>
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

    /// <summary>The next shot begins unseen.</summary>
    protected override void OnDisable() => SwitchParts(false);

    void SwitchParts(bool isOn)
    {
        foreach (Transform part in transform) part.sceneObject.SetActive(isOn);
    }
}
