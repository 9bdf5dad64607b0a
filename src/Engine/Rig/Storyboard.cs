using System;
using System.Collections.Generic;
using Engine;
using Engine.UI;

namespace Rig;

/// <summary>Lays a picture over all that the virtual camera beside it sees, for as long as it is shown.</summary>
[Stored]
public sealed partial class Storyboard : Extension
{
    /// <summary>Whose pictures are there.</summary>
    static readonly List<Storyboard> s_shown = [];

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
        s_shown.Remove(this);
    }

    /// <summary>
    /// Once all cameras are asked: one that wasn't isn't shown. A timeline also shows those that are off, which have no updates.
    /// </summary>
    internal static void CleanOthers()
    {
        for (int i = s_shown.Count - 1; i >= 0; i--)
            if (s_shown[i]._frame != Time.frameCount) s_shown[i].Clean();
    }

    internal static void ResetAll() => s_shown.Clear();

    protected internal override void Apply(VirtualCameraBase camera, Stage stage, ref CameraState state, float seconds)
    {
        if (stage != Stage.Finalize || picture == null) return;
        if (!isActiveAndEnabled && camera.lastLiveFrame != Time.frameCount) return; // it has been switched off, and the view glides away
        _frame = Time.frameCount;
        if (_sheet == null)
        {
            if (!s_shown.Contains(this)) s_shown.Add(this);
            var sheet = new SceneObject("Storyboard", typeof(RectTransform), typeof(Canvas));
            _sheet = sheet.AddComponent<RawImage>();
            _sheet.raycastTarget = false;
        }
        _sheet!.texture = picture;
        _sheet.color = new Color(1, 1, 1, Math.Clamp(alpha, 0, 1));
    }

    protected override void OnDisable() => Clean();
}
