using System.Collections.Generic;

namespace Engine;

// Temporary textures come from a pool, so that they aren't created again in each frame.
public partial class RenderTexture
{
    const int KEPT_FRAMES = 8;

    static readonly List<RenderTexture> s_free = [];
    int _lastUse;

    /// <summary>
    /// Takes a texture from the pool or creates one. Its content is undefined. Give it back with <see cref="GiveBack"/> after use.
    /// </summary>
    public static RenderTexture Borrow(in RenderTextureDescriptor wanted, GpuFilter filter = GpuFilter.Linear, GpuWrap wrap = GpuWrap.Clamp)
    {
        RenderTexture? found = null;
        for (int i = s_free.Count - 1; i >= 0 && found is null; i--)
        {
            RenderTexture free = s_free[i];
            if (free._width != wanted.width || free._height != wanted.height || free._format != RenderFormats.Of(wanted.graphicsFormat)
                || free._samples != wanted.msaaSamples || free._depthBits != wanted.depthBufferBits
                || free._hasLevels != wanted.useMipMap) continue;
            found = free;
            s_free.RemoveAt(i);
        }
        found ??= new RenderTexture(wanted) { name = "temporary" };
        found.filter = filter;
        found.wrap = wrap;
        return found;
    }

    public static void GiveBack(RenderTexture texture)
    {
        texture._lastUse = Time.frameCount;
        s_free.Add(texture);
    }

    internal static void FreeUnusedTemporaries()
    {
        for (int i = s_free.Count - 1; i >= 0; i--)
        {
            if (Time.frameCount - s_free[i]._lastUse is >= 0 and < KEPT_FRAMES) continue;
            s_free[i].Release();
            s_free.RemoveAt(i);
        }
    }

    internal static void ForgetTemporaries() => s_free.Clear();
}
