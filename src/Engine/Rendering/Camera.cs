using System.Collections.Generic;
using Engine.Rendering.Universal;

namespace Engine;

public enum CameraClearFlags { Skybox = 1, Color = 2, SolidColor = 2, Depth = 3, Nothing = 4 }

/// <summary>What a camera is for. The engine treats all kinds alike.</summary>
public enum CameraKind { Game = 1, SceneView = 2, Preview = 4, Reflection = 16 }

/// <summary>The eye in stereo rendering. Ignored, because all eyes see the same image on a screen.</summary>
public enum CameraEye { Left, Right, Mono }

/// <summary>Draws the scene as seen along the object's z axis, onto the screen or into a texture.</summary>
[Stored, Requires(typeof(UniversalAdditionalCameraData))]
public sealed partial class Camera : Behaviour
{
    static readonly List<Camera> s_all = [];

    [Stored] bool _orthographic;
    [Stored] float _fieldOfView = 60, _orthographicSize = 5, _nearClipPlane = 0.3f, _farClipPlane = 1000, _depth;
    [Stored] Color _backgroundColor = new(0.19f, 0.3f, 0.47f);
    [Stored] CameraClearFlags _clearFlags = CameraClearFlags.Skybox;
    [Stored] int _cullingMask = -1;
    [Stored] RenderTexture? _targetTexture;

    Matrix4x4? _givenProjection, _givenView;
    UniversalAdditionalCameraData? _data;
    /// <summary>Width in world units of the area that this camera's last shadow map covered.</summary>
    internal float shadowSide;

    public CameraKind kind = CameraKind.Game;

    /// <summary>All enabled cameras, sorted by <see cref="depth"/>.</summary>
    public static IReadOnlyList<Camera> liveCameras => s_all;

    /// <summary>The first enabled camera with the tag "MainCamera"; null if none.</summary>
    public static Camera? main
    {
        get
        {
            foreach (Camera camera in s_all)
                if (camera.owner.tag == "MainCamera") return camera;
            return null;
        }
    }

    /// <summary>Colour of the image where nothing is drawn. Used only if the camera clears to a solid colour.</summary>
    public Color backgroundColor { get => _backgroundColor; set => _backgroundColor = value; }
    public CameraClearFlags clearFlags { get => _clearFlags; set => _clearFlags = value; }
    /// <summary>A bit for each layer that the camera draws.</summary>
    public int cullingMask { get => _cullingMask; set => _cullingMask = value; }
    public float farClipPlane { get => _farClipPlane; set => _farClipPlane = value; }
    public float nearClipPlane { get => _nearClipPlane; set => _nearClipPlane = value; }
    /// <summary>Full vertical angle of view in degrees.</summary>
    public float fieldOfView { get => _fieldOfView; set => _fieldOfView = value; }
    public bool orthographic { get => _orthographic; set => _orthographic = value; }
    /// <summary>Half the height of the visible area, in units.</summary>
    public float orthographicSize { get => _orthographicSize; set => _orthographicSize = value; }

    /// <summary>The texture that a base camera draws into; null for the screen.</summary>
    public RenderTexture? targetTexture
    {
        get => _targetTexture == null ? null : _targetTexture;
        set => _targetTexture = value;
    }

    /// <summary>Base cameras with a lower depth are drawn first.</summary>
    public float depth
    {
        get => _depth;
        set
        {
            _depth = value;
            if (s_all.Remove(this)) Insert();
        }
    }

    /// <summary>The base camera in whose stack this camera was last drawn; both draw into the same image. Null for a base camera.</summary>
    internal Camera? below;

    public int pixelWidth => below != null ? below.pixelWidth : targetTexture?.width ?? Window.width;
    public int pixelHeight => below != null ? below.pixelHeight : targetTexture?.height ?? Window.height;
    public float aspect => (float)pixelWidth / pixelHeight;

    /// <summary>The camera's settings for the render pipeline.</summary>
    public UniversalAdditionalCameraData data
    {
        get
        {
            if (_data == null)
                _data = GetComponent<UniversalAdditionalCameraData>()
                    ?? (UniversalAdditionalCameraData)sceneObject.AddComponent(typeof(UniversalAdditionalCameraData));
            return _data;
        }
    }

    /// <summary>
    /// Matrix from camera space, where the camera looks along negative z, to clip space.
    /// Once set, it no longer follows the camera's other settings.
    /// </summary>
    public Matrix4x4 projectionMatrix
    {
        get
        {
            if (_givenProjection is { } given) return given;
            if (!_orthographic) return Matrix4x4.Perspective(_fieldOfView, aspect, _nearClipPlane, _farClipPlane);
            float height = _orthographicSize, width = height * aspect;
            return Matrix4x4.Ortho(-width, width, -height, height, _nearClipPlane, _farClipPlane);
        }
        set => _givenProjection = value;
    }

    public Matrix4x4 worldToCameraMatrix
    {
        get => _givenView
            ?? Matrix4x4.Scale(new Vector3(1, 1, -1)) * Matrix4x4.TRS(transform.position, transform.rotation, Vector3.one).inverse;
        set => _givenView = value;
    }

    /// <summary>Draws the camera's image immediately, outside of the frame's usual order.</summary>
    public void Render()
    {
        CheckAlive();
        RenderPipeline.DrawNow(this);
    }

    protected override void OnEnable() => Insert();
    protected override void OnDisable() => s_all.Remove(this);

    void Insert()
    {
        int index = s_all.Count;
        while (index > 0 && s_all[index - 1]._depth > _depth) index--;
        s_all.Insert(index, this);
    }
}
