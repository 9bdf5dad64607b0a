using Engine;

namespace Norq;

/// <summary>Provides the fog as one byte per cell, row by row, 255 where the fog is lifted.</summary>
public interface TerrainWarMaskInitializer
{
    Vector2Int Size { get; }
    /// <summary>The caller has to dispose the buffer.</summary>
    NativeArray<byte> ToBuffer(Allocator allocator);
}

/// <summary>Passes calls on to the current fog renderer. Without a renderer, everything is visible.</summary>
public static class TerrainWarMaskProducer
{
    static TerrainWarMaskRenderer? Renderer => TerrainWarMaskRenderer.Instance;

    public static void Init(Vector2 size, TerrainWarMaskInitializer? bits) => Renderer?.Init(size, bits);
    public static void Clear() => Renderer?.Clear();
    /// <summary>Lifts the fog permanently in a circle.</summary>
    public static void Reveal(Vector3 translation, float radius) => Renderer?.Reveal(translation, radius);
    /// <summary>Lifts the fog permanently in a rectangle.</summary>
    public static void Reveal(Vector3 translation, Vector2 size) => Renderer?.Reveal(translation, size);
    public static void Hightlight(Rect rect) => Renderer?.Hightlight(rect);
    public static void SetRevealFlag(bool isRevealAll) => Renderer?.SetRevealFlag(isRevealAll);
    public static void UpdateBits(TerrainWarMaskInitializer? bits) => Renderer?.UpdateBuffer(bits!);
    public static bool IsVisible(Vector3 position) => Renderer?.IsVisible(position) ?? true;
}
