using System;
using System.Collections.Generic;
using Engine;
using Engine.UI;

namespace Rig;

/// <summary>Covers the screen with an image while the view of the virtual camera on the same object is in use.</summary>
[Stored]
public sealed partial class Storyboard : Extension
{
    /// <summary>The storyboards whose images are visible.</summary>
    static readonly List<Storyboard> s_shown = [];

    public Texture? picture;
    /// <summary>Opacity of the image, from 0 to 1.</summary>
    public float alpha = 1;

    RawImage? _image;
    int _frame;

    /// <summary>Removes the image from the screen. The next update of the virtual camera's view can show it again.</summary>
    public void Clean()
    {
        if (_image != null) Destroy(_image.sceneObject);
        _image = null;
        s_shown.Remove(this);
    }

    /// <summary>
    /// Removes images that weren't used in this frame, including those of inactive objects.
    /// Must be called after all brains have been updated.
    /// </summary>
    internal static void CleanUnused()
    {
        for (int i = s_shown.Count - 1; i >= 0; i--)
            if (s_shown[i]._frame != Time.frameCount) s_shown[i].Clean();
    }

    internal static void ResetAll() => s_shown.Clear();

    protected internal override void Apply(VirtualCameraBase camera, Stage stage, ref CameraState state, float seconds)
    {
        if (stage != Stage.Finalize || picture == null) return;
        // If the object is inactive, its image is only visible while its camera is shown,
        // not while the view blends from this camera to another one.
        if (!isActiveAndEnabled && camera.lastLiveFrame != Time.frameCount) return;
        _frame = Time.frameCount;
        if (_image == null)
        {
            if (!s_shown.Contains(this)) s_shown.Add(this);
            var canvas = new SceneObject("Storyboard", typeof(RectTransform), typeof(Canvas));
            _image = canvas.AddComponent<RawImage>();
            _image.raycastTarget = false;
        }
        _image!.texture = picture;
        _image.color = new Color(1, 1, 1, Math.Clamp(alpha, 0, 1));
    }

    protected override void OnDisable() => Clean();
}
