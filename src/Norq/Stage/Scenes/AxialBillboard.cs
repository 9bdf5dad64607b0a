using Engine;

namespace Norq;

/// <summary>
/// Points an object's z axis at a camera, but keeps the angles about locked axes. Texts face the opposite direction, so they must be on a
/// child that is rotated by 180 degrees.
/// </summary>
[Stored]
public sealed partial class AxialBillboard : Behaviour
{
    public bool lockX, lockY, lockZ;
    /// <summary>The camera to face. If it is null, it is set to the last of <see cref="Camera.liveCameras"/>.</summary>
    public Camera? lookatCamera;

    /// <summary>Runs in the late update, because the camera and the object have normally moved by then.</summary>
    protected override void OnLateUpdate()
    {
        if (lookatCamera == null) lookatCamera = Camera.liveCameras.Count > 0 ? Camera.liveCameras[^1] : null;
        if (lookatCamera == null) return;
        Vector3 own = transform.eulerAngles;
        Vector3 look = Quaternion.LookRotation(lookatCamera.transform.position - transform.position).eulerAngles;
        transform.eulerAngles = new Vector3(lockX ? own.x : look.x, lockY ? own.y : look.y, lockZ ? own.z : look.z);
    }
}
