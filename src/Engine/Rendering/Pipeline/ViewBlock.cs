using System;
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A camera's values for all shaders: the uniform block "View" in Common.glsl, with the same layout.</summary>
[StructLayout(LayoutKind.Sequential)]
struct ViewBlock
{
    const int STREAM = 1 << 16;
    /// <summary>
    /// Seconds after which the shaders' time restarts at 0, because large floats are imprecise.
    /// A round number, so that scrolling textures usually don't jump then.
    /// </summary>
    const int LONGEST_TIME = 60_000;

    static GpuBuffer? s_stream;

    public Matrix4x4 viewProjection, inverseViewProjection, worldToCamera, worldToShadow;
    public Vector4 cameraPosition, cameraForward, screenSize, time, sunDirection, sunColor,
        skyColor, groundColor, fogColor, fogRange, shadowFade, cookie;

    /// <summary>Sets only <see cref="screenSize"/> and <see cref="time"/>.</summary>
    public ViewBlock(int width, int height)
    {
        float seconds = (float)(Time.time % LONGEST_TIME);
        screenSize = new Vector4(width, height, 1f / width, 1f / height);
        time = new Vector4(seconds, seconds / 8, seconds * 2, seconds * 3);
    }

    public static ViewBlock Of(Camera camera, int width, int height)
    {
        Sky sky = Sky.current;
        Matrix4x4 view = camera.worldToCameraMatrix, viewProjection = camera.projectionMatrix * view, back = view.inverse;
        Vector3 position = back.GetPosition();
        var block = new ViewBlock(width, height)
        {
            viewProjection = viewProjection, inverseViewProjection = viewProjection.inverse, worldToCamera = view,
            cameraPosition = position.xyzw(camera.orthographic ? 1 : 0),
            cameraForward = (-new Vector3(back.m02, back.m12, back.m22)).xyzw(camera.farClipPlane),
            skyColor = LinearLight.From(sky.skyLight), groundColor = LinearLight.From(sky.groundLight),
            fogColor = LinearLight.From(sky.fog),
            fogRange = new Vector4(sky.fogStart, 1 / Math.Max(sky.fogEnd - sky.fogStart, 1e-3f), 0, 0),
            sunDirection = new Vector4(0, 1, 0, 0),
        };
        if (Light.sun is not { } sun) return block;
        block.sunDirection = (-sun.transform.forward).xyzw(sun.shadowStrength);
        block.sunColor = LinearLight.From(sun.color) * sun.intensity;
        if (sun.cookie != null) block.cookie = new Vector4(1 / sun.cookieSize, 1 / sun.cookieSize, sun.cookieOffset.x, sun.cookieOffset.y);
        return block;
    }

    /// <summary>Makes these values the current ones for the following draws.</summary>
    public readonly void Bind()
    {
        s_stream ??= new GpuBuffer("views", STREAM, streamed: true);
        int offset = s_stream.Append(new ReadOnlySpan<ViewBlock>(in this), GraphicsDevice.blockAlignment);
        GraphicsDevice.SetBlock(GpuProgram.BlockSlot("View"), s_stream, offset, Marshal.SizeOf<ViewBlock>());
    }

    public static void Release()
    {
        s_stream?.Dispose();
        s_stream = null;
    }
}
