using Engine;

namespace Norq;

/// <summary>Faces a camera, but for the axes that are locked. Texts are read from behind, so they belong on a child that is turned round.</summary>
[Stored]
public sealed partial class AxialBillboard : Behaviour
{
    public bool lockX, lockY, lockZ;
    /// <summary>Without one it is the last that is on.</summary>
    public Camera? lookatCamera;

    /// <summary>Late, for then camera and object are where they will be seen.</summary>
    protected override void OnLateUpdate()
    {
        if (lookatCamera == null) lookatCamera = Camera.liveCameras.Count > 0 ? Camera.liveCameras[^1] : null;
        if (lookatCamera == null) return;
        Vector3 own = transform.eulerAngles;
        Vector3 look = Quaternion.LookRotation(lookatCamera.transform.position - transform.position).eulerAngles;
        transform.eulerAngles = new Vector3(lockX ? own.x : look.x, lockY ? own.y : look.y, lockZ ? own.z : look.z);
    }
}
