using System;
using System.Numerics;
using Engine;
using Norq.Utils;
using Vector2 = Engine.Vector2;
using Vector3 = Engine.Vector3;
using Vector4 = Engine.Vector4;

namespace Norq;

/// <summary>
/// A map as the packing tool bakes it: its ground, the objects on it, and where units can walk.
/// In 2D points and rectangles, y is the world's z.
/// </summary>
[Stored]
public sealed partial class TerrainRuntimeData : DataAsset, IStoredHooks
{
    public const int VERSION = 1;
    public const float SIZE_PER_SURFACE_CHUNK = 2, SIZE_PER_SCENEOBJECTS_CHUNK = 16, SIZE_PER_TILE = 1, MAX_TERRAIN_DIMENSION = 2048;
    public const float TILE_PER_ALTITUDE = 0.125f;
    public const int TILE_MIN_ALTITUDE = 0, TILE_MAX_ALTITUDE = 254, TILE_ALTITUDE_STANDARD_VALUE = 127, TILE_SEA_ALTITUDE = 123;
    public const float MIN_TERRAIN_ALTITUDE = -2, MAX_TERRAIN_ALTITUDE = 12, HORIZON_TERRAIN_CORRECTION = 0.02352929f;
    public const float SPECIAL_SURFACE_Y_MIN_VALUE = -3.96875f, SPECIAL_SURFACE_Y_MAX_VALUE = 4, SPECIAL_SURFACE_Y_SCALAR = 0.03125f;

    // The following constants are the ranges and steps of the values in an InstancePointer's record.
    public const float PRECISION_PER_UNIT = 32, INV_PRECISION_PER_UNIT = 0.03125f;
    public const float ROTATION_PRECISION = 127, INV_ROTATION_PRECISION = 1 / 127f;
    public const float TRANSLATION_Y_MIN_VALUE = -7.96875f, TRANSLATION_Y_MAX_VALUE = 8, TRANSLATION_Y_RANGE = 15.96875f;
    public const float INV_TRANSLATION_Y_PRECISION = 1 / 510f, TRANSLATION_Y_SCALAR = TRANSLATION_Y_RANGE / 510;
    public const float SCALE_MIN_VALUE = 0.5f, SCALE_MAX_VALUE = 8, INV_SCALE_PRECISION = 1 / 255f, SCALE_SCALAR = 7.5f / 255;

    public const int MAX_TEMPLATES = 65536, MAX_BYTES_PER_DRAWABLE_INSTANCE = 12, MAX_DRAWABLE_INSTANCE_PER_CHUNK = 128;
    public const int NAV_NODE_BITS = 1, NAV_NODE_MAX_VALUE = 2;

    public static readonly int SHADER_PROPERTY_WIND = Shader.PropertyToID("_Wind");

    /// <summary>Not checked: maps of any version are loaded.</summary>
    public int version = VERSION;
    /// <summary>The map's width and depth.</summary>
    public Vector2 size;
    public Vector4 wind;
    public TerrainSurface surface = new();
    public TerrainSpecialSurface specialSurface = new();
    public TerrainSceneObjects sceneObjects = new();
    public TerrainDrawables drawables = new(), terraces = new(), surfaceGround = new();
    public TerrainNavs navs = new();

    /// <summary>
    /// Returns the ground's height at a point. The encoded heights of the corners are interpolated, and the result is decoded.
    /// </summary>
    public static float SampleAltitude(in NativeQuadTree<NavAltitude> altitudes, Vector2 point)
    {
        NavAltitude at = altitudes.Search(point, out Rect rect);
        float tx = (point.x - rect.x) / rect.width, ty = (point.y - rect.y) / rect.height;
        float a = at.bl + (at.br - at.bl) * tx, b = at.ul + (at.ur - at.ul) * tx;
        return DecodeAltitude(a + (b - a) * ty);
    }

    public static float DecodeAltitude(float value) => Maths.Clamp01(value / 255) * 14 + MIN_TERRAIN_ALTITUDE + HORIZON_TERRAIN_CORRECTION;
    public static float DecodeAltitude(byte value) => DecodeAltitude((float)value);
    public static byte EncodeAltitude(float height) => (byte)(Maths.Clamp01((height - MIN_TERRAIN_ALTITUDE) / 14) * 255);

    public static float DecodeSurfaceAltitude(byte value) => (value - TILE_ALTITUDE_STANDARD_VALUE) * TILE_PER_ALTITUDE;
    public static byte EncodeSurfaceAltitude(float height) =>
        (byte)Maths.Clamp((height + 15.875f) * 8, TILE_MIN_ALTITUDE, TILE_MAX_ALTITUDE);

    public static float DecodeSpecialSurfaceAltitude(byte value) => value * SPECIAL_SURFACE_Y_SCALAR + SPECIAL_SURFACE_Y_MIN_VALUE;
    public static byte EncodeSpecialSurfaceAltitude(float height) => height < SPECIAL_SURFACE_Y_MIN_VALUE ? (byte)0
        : (byte)((Maths.Min(height, SPECIAL_SURFACE_Y_MAX_VALUE) - SPECIAL_SURFACE_Y_MIN_VALUE) * 255 / 7.96875f);

    public static int GetNextNearestPower2(int x) => x <= 0 ? 0 : (int)BitOperations.RoundUpToPowerOf2((uint)x);
    public static int GetNextNearestSize(Vector2 size) => GetNextNearestPower2(Numbers.ToInt32(MathF.Ceiling(Maths.Max(size.x, size.y))));

    /// <summary>Creates a horizontal rectangle that covers a map of this size.</summary>
    public static Mesh CreateSurfaceMesh(Vector2 size)
    {
        const float y = -0.001f;
        var mesh = new Mesh();
        mesh.SetVertices([new Vector3(0, y, 0), new Vector3(0, y, size.y), new Vector3(size.x, y, size.y), new Vector3(size.x, y, 0)]);
        mesh.SetIndices([0, 1, 2, 2, 3, 0]);
        return mesh;
    }

    /// <summary>Returns the visible area of a horizontal plane at this height, in square units; 0 if the horizon is in view.</summary>
    public static float GetVisibleArea(Camera camera, float height)
    {
        Span<Vector3> hits = stackalloc Vector3[4];
        int up = 0, down = 0;
        for (int i = 0; i < 4; i++)
        {
            Ray ray = camera.ViewportPointToRay(new Vector3(i >> 1, i is 1 or 2 ? 1 : 0, 0));
            if (ray.direction.y > 0) up++;
            if (ray.direction.y < 0) down++;
            hits[i] = GeometryUtils.IntersectXZPlane(ray, height);
            if (!(Vector3.Dot(ray.direction, hits[i] - ray.origin) > 0)) return 0;
        }
        if (up < 4 && down < 4) return 0;
        float near = Vector3.Cross(hits[0] - hits[1], hits[0] - hits[2]).magnitude;
        float far = Vector3.Cross(hits[0] - hits[2], hits[0] - hits[3]).magnitude;
        return (near + far) / 2;
    }
}
