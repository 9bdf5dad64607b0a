/*
 * Reports the machine, the graphics driver and the engine's features through static properties.
 * Those with an initializer are worked out once, when the class is initialized: they try Linux's
 * system files first and fall back on .NET's Environment or a fixed value. Properties that forward
 * to GraphicsDevice ask it at each access and so follow its current state. Many others are
 * constants that describe the engine; changing one changes only the answer, not what the engine
 * does.
 */
using System;
using System.Globalization;
using System.IO;
using System.Security.Cryptography;
using System.Text;
using SDL;
using Silk.NET.OpenGL;

namespace Engine;

public enum DeviceType { Unknown, Handheld, Console, Desktop }
public enum GraphicsDeviceType { OpenGLCore = 17 }

/// <summary>
/// Describes this machine. The properties that start with "supports" tell what this engine can use, not what the graphics card can do.
/// </summary>
public static class SystemInfo
{
    /// <summary>
    /// Without this Linux file, the result is only the platform's name, such as Win32NT.
    /// </summary>
    public static string deviceModel { get; } = FirstLine("/sys/class/dmi/id/product_name") ?? Environment.OSVersion.Platform.ToString();
    public static string deviceName => Environment.MachineName;
    public static DeviceType deviceType => DeviceType.Desktop;
    /// <summary>Identifies the user on this machine, without revealing who the user is or which machine it is.</summary>
    public static string deviceUniqueIdentifier { get; } = MakeIdentifier();

    /// <summary>
    /// Windows sets this environment variable. It also helps on Linux machines whose processor list
    /// has no "model name" line.
    /// </summary>
    public static string processorType { get; } = Processor("model name")
        ?? Environment.GetEnvironmentVariable("PROCESSOR_IDENTIFIER") ?? "unknown";
    /// <summary>In MHz; 0 if the system doesn't report it.</summary>
    public static int processorFrequency { get; } =
        float.TryParse(Processor("cpu MHz"), CultureInfo.InvariantCulture, out float mhz) ? Numbers.ToInt32(mhz) : 0;
    /// <summary>
    /// Counts logical processors, so a core that runs two threads counts twice.
    /// </summary>
    public static int processorCount => Environment.ProcessorCount;
    /// <summary>In MB.</summary>
    public static int systemMemorySize => SDL3.SDL_GetSystemRAM();

    public static string graphicsDeviceName => GraphicsDevice.rendererName;
    public static string graphicsDeviceVendor => GraphicsDevice.vendorName;
    public static string graphicsDeviceVersion => "OpenGL " + GraphicsDevice.versionName;
    public static GraphicsDeviceType graphicsDeviceType => GraphicsDeviceType.OpenGLCore;
    /// <summary>Always 0, like the vendor's id, because OpenGL doesn't report these ids.</summary>
    public static int graphicsDeviceID => 0;
    public static int graphicsDeviceVendorID => 0;
    /// <summary>In MB. If the driver doesn't report it, a quarter of the system's memory, which many graphics cards share.</summary>
    public static int graphicsMemorySize => GraphicsDevice.memoryMegabytes > 0 ? GraphicsDevice.memoryMegabytes : systemMemorySize / 4;
    public static bool graphicsMultiThreaded => false;
    /// <summary>The version of OpenGL that the engine uses, 4.1, as one number.</summary>
    public static int graphicsShaderLevel => 41;
    /// <summary>
    /// In OpenGL, texture coordinate v = 0 is the bottom row.
    /// </summary>
    public static bool graphicsUVStartsAtTop => false;
    public static int maxComputeBufferInputsVertex => 0;
    public static int supportedRandomWriteTargetCount => 0;
    /// <summary>
    /// Asks the driver at each access, so it needs a current OpenGL context on the calling thread.
    /// </summary>
    public static int supportedRenderTargetCount => GraphicsDevice.gl.GetInteger(GetPName.MaxDrawBuffers);

    /// <summary>
    /// This and the next property are numbers rather than bools, with 0 for no support.
    /// </summary>
    public static int supportsMultisampledTextures => 1;
    public static int supportsTextureWrapMirrorOnce => 0;

    public static bool supports2DArrayTextures => true;
    public static bool supports32bitsIndexBuffer => true;
    /// <summary>
    /// A maximum of 1 means that the filter has no effect.
    /// </summary>
    public static bool supportsAnisotropicFilter => GraphicsDevice.maxAnisotropy > 1;
    public static bool supportsAudio => true;
    public static bool supportsInstancing => true;
    public static bool supportsMultisampleAutoResolve => true;
    public static bool supportsRawShadowDepthSampling => true;
    public static bool supportsSetConstantBuffer => true;
    public static bool supportsShadows => true;

    /// <summary>
    /// False even where OpenGL 4.1 has the feature, as with 3D textures, geometry shaders and
    /// tessellation.
    /// </summary>
    public static bool supports3DRenderTextures => false;
    public static bool supports3DTextures => false;
    public static bool supportsAccelerometer => false;
    public static bool supportsAsyncCompute => false;
    public static bool supportsAsyncGPUReadback => false;
    public static bool supportsCompressed3DTextures => false;
    /// <summary>
    /// Compute shaders came with OpenGL 4.3, after the 4.1 that graphicsShaderLevel reports. The
    /// zero in maxComputeBufferInputsVertex agrees with this.
    /// </summary>
    public static bool supportsComputeShaders => false;
    public static bool supportsConservativeRaster => false;
    public static bool supportsCubemapArrayTextures => false;
    public static bool supportsGeometryShaders => false;
    public static bool supportsGpuRecorder => false;
    public static bool supportsGraphicsFence => false;
    public static bool supportsGyroscope => false;
    public static bool supportsHardwareQuadTopology => false;
    public static bool supportsIndirectArgumentsBuffer => false;
    public static bool supportsLocationService => false;
    public static bool supportsMipStreaming => false;
    public static bool supportsMotionVectors => false;
    public static bool supportsMultisampled2DArrayTextures => false;
    public static bool supportsMultisampleResolveDepth => false;
    public static bool supportsMultisampleResolveStencil => false;
    public static bool supportsMultiview => false;
    public static bool supportsRayTracing => false;
    public static bool supportsRenderTargetArrayIndexFromVertexShader => false;
    public static bool supportsSeparatedRenderTargetsBlend => false;
    public static bool supportsSparseTextures => false;
    public static bool supportsStoreAndResolveAction => false;
    public static bool supportsTessellationShaders => false;
    public static bool supportsVibration => false;

    static string MakeIdentifier()
    {
        // The machine's name is used only if the file is missing, unreadable or starts with a
        // blank line.
        string machine = FirstLine("/etc/machine-id") ?? Environment.MachineName;
        // Keeps the first 16 of the hash's 32 bytes, which gives 32 hex digits. The same machine
        // and user give the same text at each start; changing the format of the input would change
        // everyone's identifier.
        return Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes($"{machine}/{Environment.UserName}")).AsSpan(0, 16));
    }

    /// <summary>
    /// Returns the value of the first line that starts with the given text, or null. "cpu MHz :
    /// 2400.000" gives "2400.000", whose point is why processorFrequency parses with the invariant
    /// culture; null fails to parse there and gives 0.
    /// </summary>
    static string? Processor(string what)
    {
        const string FILE = "/proc/cpuinfo";
        if (!File.Exists(FILE)) return null;
        // Reads lazily and stops at the first match, so the entries of further processors aren't
        // read through.
        foreach (string line in File.ReadLines(FILE))
            if (line.StartsWith(what, StringComparison.Ordinal))
                return line[(line.IndexOf(':') + 1)..].Trim();
        return null;
    }

    /// <summary>
    /// Returns null instead of an empty text, so that callers can name their fallback with ??.
    /// </summary>
    static string? FirstLine(string file)
    {
        try
        {
            // Split returns at least one element, even for an empty file, so the index is valid.
            return File.ReadAllText(file).Split('\n')[0].Trim() is { Length: > 0 } line ? line : null;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // A missing folder also ends here, as on systems without /sys, because its exception
            // is an IOException.
            return null;
        }
    }
}
