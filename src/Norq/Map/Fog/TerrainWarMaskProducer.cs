using Engine;

namespace Norq;

/// <summary>What the fog begins with: a byte a cell, row by row, 255 where it is lifted.</summary>
public interface TerrainWarMaskInitializer
{
    Vector2Int Size { get; }
    /// <summary>The caller disposes it.</summary>
    NativeArray<byte> ToBuffer(Allocator allocator);
}

/// <summary>The fog over the map, for all who don't know who draws it. While nobody does, everything is seen.</summary>
public static class TerrainWarMaskProducer
{
    static TerrainWarMaskRenderer? Renderer => TerrainWarMaskRenderer.Instance;

    public static void Init(Vector2 size, TerrainWarMaskInitializer? bits) => Renderer?.Init(size, bits);
    public static void Clear() => Renderer?.Clear();
    /// <summary>Lifts the fog from a circle.</summary>
    public static void Reveal(Vector3 translation, float radius) => Renderer?.Reveal(translation, radius);
    /// <summary>Lifts it from a rectangle.</summary>
    public static void Reveal(Vector3 translation, Vector2 size) => Renderer?.Reveal(translation, size);
    public static void Hightlight(Rect rect) => Renderer?.Hightlight(rect);
    public static void SetRevealFlag(bool isRevealAll) => Renderer?.SetRevealFlag(isRevealAll);
    public static void UpdateBits(TerrainWarMaskInitializer? bits) => Renderer?.UpdateBuffer(bits!);
    public static bool IsVisible(Vector3 position) => Renderer?.IsVisible(position) ?? true;
}
