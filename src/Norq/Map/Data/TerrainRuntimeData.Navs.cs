/*
 * Holds the map's navigation data: grids that tell which cells are blocked, and encoded ground
 * heights at the corners of rectangles. NavMesh is the stored grid; ToNative copies it into a
 * NativeNavMesh, which can be read and changed by position, by coordinates or by index. Both share
 * one bit layout, for which BytesFor gives the size and Write sets a cell. Changes to a native
 * copy don't reach the NavMesh that it was made from.
 */
using System;
using System.Runtime.CompilerServices;
using Engine;
using Norq.Utils;

namespace Norq;

public sealed partial class TerrainRuntimeData
{
    [Stored]
    public sealed partial class TerrainNavs
    {
        public float cell;
        public NavMesh nodes = new(), flyNodes = new();
        /// <summary>
        /// Each leaf holds the heights at its own corners, between which SampleAltitude
        /// interpolates.
        /// </summary>
        public QuadTree<NavAltitude> altitudes;
    }

    /// <summary>
    /// The values must stay 0 and 1, because a cell has a single bit and reading casts this bit
    /// straight to the enum.
    /// </summary>
    public enum NavNode : byte { NONE, OBSTACLE }

    /// <summary>
    /// Which cells of the map are blocked: one bit per cell, 1 for blocked cells. Stored row by row, beginning with the lowest bit.
    /// </summary>
    [Stored]
    public sealed partial class NavMesh
    {
        /// <summary>In cells.</summary>
        public Vector2Int dimensions;
        /// <summary>Side length of a cell in world units.</summary>
        public float cell;
        /// <summary>
        /// Prepare rejects a map if the length of this array in the walking grid differs from
        /// BytesFor(dimensions).
        /// </summary>
        public byte[] data = [];

        public NavMesh() { }

        public NavMesh(Vector2Int dimensions, float cell)
        {
            (this.dimensions, this.cell) = (dimensions, cell);
            // A new array is zeroed, so all cells start as NONE.
            data = new byte[BytesFor(dimensions)];
        }

        public void SetNavNode(int index, NavNode node) => Write(ref data[index >> 3], index, node);

        /// <summary>Copies the grid for jobs. The caller has to dispose the copy.</summary>
        public NativeNavMesh ToNative(Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0) =>
            new() { dimensions = dimensions, cell = cell, data = new NativeArray<byte>(data, allocator, file, line) };

        /// <summary>
        /// Rounds up to whole bytes: 10 x 3 cells are 30 bits, and (30 + 7) / 8 gives 4 bytes. The
        /// product is a long, as it could overflow an int before the division.
        /// </summary>
        internal static int BytesFor(Vector2Int dimensions) => (int)(((long)dimensions.x * dimensions.y + 7) / 8);
        /// <summary>
        /// Clears the cell's bit, then puts the node there, and leaves the other seven cells of the
        /// byte alone. Cell 13 is bit 5 (13 &amp; 7) of byte 1 (13 &gt;&gt; 3), which the caller
        /// has to pass.
        /// </summary>
        internal static void Write(ref byte bits, int index, NavNode node) =>
            bits = (byte)((int)node << (index & 7) | bits & ~(1 << (index & 7)));
    }

    /// <summary>A <see cref="NavMesh"/> for jobs. Cells outside the map count as blocked.</summary>
    public struct NativeNavMesh : IDisposable
    {
        public Vector2Int dimensions;
        public float cell;
        public NativeArray<byte> data;

        public NativeNavMesh(Vector2Int dimensions, float cell, Allocator allocator,
            [CallerFilePath] string file = "", [CallerLineNumber] int line = 0)
        {
            (this.dimensions, this.cell) = (dimensions, cell);
            data = new NativeArray<byte>(NavMesh.BytesFor(dimensions), allocator, file: file, line: line);
        }

        public readonly bool IsCreated => data.IsCreated;

        public readonly Vector2Int GetCoords(Vector2 position) =>
            new(Numbers.ToInt32(position.x / cell), Numbers.ToInt32(position.y / cell));

        public readonly bool TryGetCoords(Vector2 position, out Vector2Int coords)
        {
            coords = GetCoords(position);
            // A position that is NaN or infinite, or a cell size of 0, gives no finite quotient
            // and is rejected, whatever integers it was converted to.
            return float.IsFinite(position.x / cell) && float.IsFinite(position.y / cell) && ValidateCoords(coords);
        }

        /// <summary>
        /// As uint, a negative coordinate becomes larger than any valid dimension, so one
        /// comparison checks both ends.
        /// </summary>
        public readonly bool ValidateCoords(Vector2Int coords) =>
            (uint)coords.x < (uint)dimensions.x && (uint)coords.y < (uint)dimensions.y;
        /// <summary>
        /// Needs valid coordinates: in a grid 10 wide, (3, 2) gives 23, but (10, 1) would also give
        /// 20, the first cell of the next row.
        /// </summary>
        public readonly int GetIndexFromCoords(Vector2Int coords) => coords.x + coords.y * dimensions.x;
        public readonly Vector2Int GetCoordsFromIndex(int index) => new(index % dimensions.x, index / dimensions.x);
        public readonly Vector2 GetCoordsDecimals(Vector2 position) => position / cell;
        /// <summary>The lower left corner of a cell.</summary>
        public readonly Vector2 GetPositionFromCoords(Vector2 coords) => coords * cell;

        public readonly bool TryGetNavNode(Vector2 position, out NavNode node)
        {
            bool isInside = TryGetCoords(position, out Vector2Int coords);
            node = isInside ? GetNavNodeFromIndex(GetIndexFromCoords(coords)) : NavNode.OBSTACLE;
            return isInside;
        }

        public readonly bool TryGetNavNodeFromCoords(Vector2Int coords, out NavNode node)
        {
            bool isInside = ValidateCoords(coords);
            node = isInside ? GetNavNodeFromIndex(GetIndexFromCoords(coords)) : NavNode.OBSTACLE;
            return isInside;
        }

        public readonly NavNode GetNavNodeFromIndex(int index) => (NavNode)(data[index >> 3] >> (index & 7) & 1);

        public readonly bool SetNavNode(Vector2 position, NavNode node)
        {
            bool isInside = TryGetCoords(position, out Vector2Int coords);
            if (isInside) SetNavNodeFromIndex(GetIndexFromCoords(coords), node);
            return isInside;
        }

        /// <summary>
        /// Can be readonly because it changes an element of the array, not a field of the struct.
        /// </summary>
        public readonly void SetNavNodeFromIndex(int index, NavNode node) => NavMesh.Write(ref data[index >> 3], index, node);

        public void Dispose() => data.Dispose();
    }

    /// <summary>
    /// The ground's heights at the corners of a rectangle: bottom left, upper left, upper right, bottom right. They are encoded, see
    /// <see cref="DecodeAltitude(byte)"/>.
    /// </summary>
    [Stored(asBytes = true)]
    public partial struct NavAltitude : IEquatable<NavAltitude>
    {
        public byte bl, ul, ur, br;

        /// <summary>
        /// Calculates the normals of the rectangle's two triangles, not normalised. Returns whether both are exactly equal.
        /// </summary>
        public static bool TryGetNormal(NavAltitude altitude, Rect rect, out Vector3 normal1, out Vector3 normal2)
        {
            // Level ground returns early with unit vectors; otherwise the length of the normals
            // depends on the rectangle's size and slope.
            normal1 = normal2 = Vector3.up;
            if (altitude.bl == altitude.ul && altitude.bl == altitude.ur && altitude.bl == altitude.br) return true;
            var bl = new Vector3(rect.xMin, DecodeAltitude(altitude.bl), rect.yMin);
            var ul = new Vector3(rect.xMin, DecodeAltitude(altitude.ul), rect.yMax);
            var ur = new Vector3(rect.xMax, DecodeAltitude(altitude.ur), rect.yMax);
            var br = new Vector3(rect.xMax, DecodeAltitude(altitude.br), rect.yMin);
            // The rectangle is split along the diagonal from upper left to bottom right. The order
            // of the factors makes both normals point up: for a rectangle of 2 x 3, their y is 6.
            normal1 = Vector3.Cross(ul - bl, br - bl);
            normal2 = Vector3.Cross(ul - br, ur - br);
            return normal1.Equals(normal2);
        }

        public readonly bool Equals(NavAltitude other) => (bl, ul, ur, br) == (other.bl, other.ul, other.ur, other.br);
        public override readonly bool Equals(object? other) => other is NavAltitude altitude && Equals(altitude);
        /// <summary>
        /// Each corner has its own 8 bits, so different values never share a hash code.
        /// </summary>
        public override readonly int GetHashCode() => bl | ul << 8 | ur << 16 | br << 24;
        public override readonly string ToString() => $"bl:{bl} ul:{ul} ur:{ur} br:{br}";
    }
}
