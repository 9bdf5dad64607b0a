using Engine;

namespace Norq;

/// <summary>Puts parts of a muzzle effect on the ground. Belongs on the effect's template.</summary>
[Stored]
public sealed partial class UnitEffectAtkSource : Component
{
    /// <summary>Distance above the ground at which parts of effects are placed, to avoid z-fighting.</summary>
    const float LIFT = 0.02f;

    public UnitEffectAtkSourceInfo info = new();

    /// <summary>
    /// Original local transforms of the parts that are moved to the ground. They are restored before the object is used for another shot.
    /// </summary>
    (Vector3 position, Quaternion rotation)[] _authoredPoses = [];

    protected override void OnCreate() =>
        _authoredPoses = [.. info.atPlaneSceneObjects.ConvertAll(static part =>
            part != null ? (part.transform.localPosition, part.transform.localRotation) : default)];

    protected override void OnDisable()
    {
        for (int i = 0; i < _authoredPoses.Length; i++)
            if (info.atPlaneSceneObjects[i] != null)
                info.atPlaneSceneObjects[i].transform.SetLocalPositionAndRotation(_authoredPoses[i].position, _authoredPoses[i].rotation);
    }

    /// <summary>Moves parts of the muzzle effect, such as dust, to the ground.</summary>
    public void RefreshAtPlaneObejct(float planeAltitude)
    {
        foreach (SceneObject part in info.atPlaneSceneObjects)
            if (part != null) LayDown(part.transform, planeAltitude);
    }

    /// <summary>Puts the part flat on the ground. Only its rotation about the vertical axis is kept.</summary>
    internal static void LayDown(Transform part, float altitude)
    {
        Vector3 position = part.position;
        part.SetPositionAndRotation(new Vector3(position.x, altitude + LIFT, position.z), Quaternion.Euler(0, part.eulerAngles.y, 0));
    }
}
