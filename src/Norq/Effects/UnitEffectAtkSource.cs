using Engine;

namespace Norq;

/// <summary>On the template of what is seen where a shot leaves.</summary>
[Stored]
public sealed partial class UnitEffectAtkSource : Component
{
    /// <summary>Above the ground, so that nothing flickers.</summary>
    const float LIFT = 0.02f;

    public UnitEffectAtkSourceInfo info = new();

    /// <summary>Where its author put the dust. The next shot finds it there.</summary>
    (Vector3 position, Quaternion rotation)[] _places = [];

    protected override void OnCreate() =>
        _places = [.. info.atPlaneSceneObjects.ConvertAll(static part =>
            part != null ? (part.transform.localPosition, part.transform.localRotation) : default)];

    protected override void OnDisable()
    {
        for (int i = 0; i < _places.Length; i++)
            if (info.atPlaneSceneObjects[i] != null)
                info.atPlaneSceneObjects[i].transform.SetLocalPositionAndRotation(_places[i].position, _places[i].rotation);
    }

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
