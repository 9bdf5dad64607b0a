using Engine;

namespace Norq;

/// <summary>On the template of what is seen where a shot leaves.</summary>
[Stored]
public sealed partial class UnitEffectAtkSource : Component
{
    /// <summary>Above the ground, so that nothing flickers.</summary>
    const float LIFT = 0.02f;

    public UnitEffectAtkSourceInfo info = new();

    /// <summary>Lays dust on the ground below.</summary>
    public void RefreshAtPlaneObejct(float planeAltitude)
    {
        foreach (SceneObject part in info.atPlaneSceneObjects)
            if (part != null) LayDown(part.transform, planeAltitude);
    }

    /// <summary>Level, but turned as before.</summary>
    internal static void LayDown(Transform part, float altitude)
    {
        Vector3 place = part.position;
        part.SetPositionAndRotation(new Vector3(place.x, altitude + LIFT, place.z), Quaternion.Euler(0, part.eulerAngles.y, 0));
    }
}
