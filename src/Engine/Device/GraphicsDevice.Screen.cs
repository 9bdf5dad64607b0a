using System;
using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine;

public static unsafe partial class GraphicsDevice
{
#if DEBUG
    // Keeps the delegate alive: the garbage collector doesn't know that the driver has a pointer to it.
    static DebugProc? s_debugMessage;
#endif
    static readonly string[] s_softwareNames = ["llvmpipe", "softpipe", "SwiftShader", "Basic Render", "Software"];
    static GpuTexture? s_screenColor, s_screenDepth;
    static GpuTimer? s_frameTimer;

    /// <summary>
    /// The target in which each frame is drawn before it is copied to the window. Screenshots read it, because other windows can cover the
    /// window.
    /// </summary>
    public static GpuTarget screen { get; private set; } = null!;

    /// <summary>Time that the graphics card took for one of the last frames.</summary>
    public static float frameMilliseconds => s_frameTimer!.milliseconds;

    public static string rendererName { get; private set; } = "";
    /// <summary>Whether the driver draws on the processor instead of a graphics card.</summary>
    public static bool isSoftware { get; private set; }
    public static string vendorName { get; private set; } = "";
    public static string versionName { get; private set; } = "";
    /// <summary>Dedicated video memory; 0 if the driver doesn't report it.</summary>
    public static int memoryMegabytes { get; private set; }

    /// <summary>
    /// Starts to use the thread's current OpenGL context. The screen's textures are created by the first <see cref="Resize"/>.
    /// </summary>
    internal static void Open(Func<string, nint> load)
    {
        gl = GL.GetApi(load);
        int major = gl.GetInteger(GetPName.MajorVersion), minor = gl.GetInteger(GetPName.MinorVersion);
        if (major * 10 + minor < 41)
            throw new DeviceException(
                $"This machine supports OpenGL {gl.GetStringS(StringName.Version)}, but 4.1 is required: update the graphics driver.");
        rendererName = gl.GetStringS(StringName.Renderer);
        isSoftware = Array.Exists(s_softwareNames, name => rendererName.Contains(name, StringComparison.OrdinalIgnoreCase));
        vendorName = gl.GetStringS(StringName.Vendor);
        versionName = gl.GetStringS(StringName.Version);
        maxTextureSize = gl.GetInteger(GetPName.MaxTextureSize);
        maxSamples = gl.GetInteger(GLEnum.MaxSamples);
        // Anisotropic filtering is disabled with software drivers, because they can take extremely long to filter surfaces that extend
        // behind the camera.
        maxAnisotropy = !isSoftware && gl.IsExtensionPresent("GL_EXT_texture_filter_anisotropic")
            ? gl.GetFloat(GLEnum.MaxTextureMaxAnisotropy)
            : 1;
        // 0x9047 is the dedicated video memory in kilobytes. The OpenGL bindings have no name for it.
        memoryMegabytes = gl.IsExtensionPresent("GL_NVX_gpu_memory_info") ? gl.GetInteger((GetPName)0x9047) / 1024 : 0;
        blockAlignment = gl.GetInteger(GetPName.UniformBufferOffsetAlignment);
        s_hasScopes = gl.IsExtensionPresent("GL_KHR_debug");
        s_state = default;
        s_activeUnit = 0;
        gl.FrontFace(FrontFaceDirection.CW);
        gl.DepthMask(false);
        gl.DepthFunc(DepthFunction.Always);
        gl.PixelStore(PixelStoreParameter.UnpackAlignment, 1);
        gl.PixelStore(PixelStoreParameter.PackAlignment, 1);
        // Makes vertices without a colour white: shaders read the colour from location 3.
        gl.VertexAttrib4(3, 1f, 1f, 1f, 1f);
        ListenToDriver();
        s_nothing = new GpuVertices("nothing");
        s_frameTimer = new GpuTimer("frame");
    }

    internal static void Close()
    {
        DropScreen();
        s_nothing!.Dispose();
        s_frameTimer!.Dispose();
    }

    internal static void Resize(int width, int height)
    {
        DropScreen();
        s_screenColor = new GpuTexture("screen", GpuFormat.RGBA8, width, height);
        s_screenDepth = new GpuTexture("screen depth", GpuFormat.Depth24Stencil8, width, height);
        screen = new GpuTarget("screen", [s_screenColor], s_screenDepth);
    }

    internal static void BeginFrame()
    {
        s_frameTimer!.Begin();
        SetTarget(screen);
    }

    internal static void EndFrame() => s_frameTimer!.End();

    /// <summary>Copies the frame to the window's back buffer.</summary>
    internal static void CopyToWindow()
    {
        SetState(default);
        gl.BindFramebuffer(FramebufferTarget.ReadFramebuffer, screen.id);
        gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, 0);
        gl.BlitFramebuffer(0, 0, screen.width, screen.height, 0, 0, screen.width, screen.height,
            ClearBufferMask.ColorBufferBit, BlitFramebufferFilter.Nearest);
        RebindTarget();
    }

    static void DropScreen()
    {
        screen?.Dispose();
        s_screenColor?.Dispose();
        s_screenDepth?.Dispose();
    }

    static void ListenToDriver()
    {
#if DEBUG
        if (!gl.IsExtensionPresent("GL_KHR_debug")) return;
        s_debugMessage = (source, type, _, _, length, message, _) =>
        {
            // Errors in a shader's source are reported by the code that compiles it.
            if (source != GLEnum.DebugSourceShaderCompiler && type is (GLEnum.DebugTypeError or GLEnum.DebugTypeUndefinedBehavior))
                Log.Error("Device", Marshal.PtrToStringUTF8(message, length));
        };
        gl.Enable(EnableCap.DebugOutput);
        gl.Enable(EnableCap.DebugOutputSynchronous);
        gl.DebugMessageCallback(s_debugMessage, null);
#endif
    }
}
