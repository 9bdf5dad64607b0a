using System;
using Engine;
using Engine.UI;

namespace Rig;

/// <summary>Lays a picture over all that the virtual camera beside it sees, for as long as it is shown.</summary>
[Stored]
public sealed partial class Storyboard : Extension
{
    public Texture? picture;
    /// <summary>How much it hides.</summary>
    public float alpha = 1;

    RawImage? _sheet;
    int _frame;

    /// <summary>Takes the picture away until the camera is shown again.</summary>
    public void Clean()
    {
        if (_sheet != null) Destroy(_sheet.sceneObject);
        _sheet = null;
    }

    protected internal override void Apply(VirtualCameraBase camera, Stage stage, ref CameraState state, float seconds)
    {
        if (stage != Stage.Finalize || picture == null || !isActiveAndEnabled) return; // nobody would take it away again
        _frame = Time.frameCount;
        if (_sheet == null)
        {
            var sheet = new SceneObject("Storyboard", typeof(RectTransform), typeof(Canvas));
            _sheet = sheet.AddComponent<RawImage>();
            _sheet.raycastTarget = false;
        }
        _sheet!.texture = picture;
        _sheet.color = new Color(1, 1, 1, Math.Clamp(alpha, 0, 1));
    }

    /// <summary>A camera that isn't asked isn't shown.</summary>
    protected override void OnLateUpdate()
    {
        if (_frame != Time.frameCount) Clean();
    }

    protected override void OnDisable() => Clean();
}
