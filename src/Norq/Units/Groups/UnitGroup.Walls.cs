using System;
using Engine;

namespace Norq;

public partial struct UnitGroup
{
    /// <summary>Of a building that keeps men out, as an octagon round its shape. From outside, all that is behind them can be struck.</summary>
    public readonly struct Walls
    {
        readonly Vector2 _ahead;
        /// <summary>How far they reach along the longest wall, across, and along both diagonals.</summary>
        readonly Vector4 _min, _max;

        public Walls(ReadOnlySpan<Vector2> corners)
        {
            for (int i = 0; i < corners.Length; i++)
            {
                Vector2 wall = corners[(i + 1) % corners.Length] - corners[i];
                if (wall.sqrMagnitude > _ahead.sqrMagnitude) _ahead = wall;
            }
            _ahead = _ahead.normalized;
            for (int i = 0; i < corners.Length; i++)
            {
                Vector4 place = See(corners[i]);
                (_min, _max) = i == 0 ? (place, place) : (Vector4.Min(_min, place), Vector4.Max(_max, place));
            }
        }

        public float Length => (_max - _min).magnitude;

        /// <summary>0 behind them, and endless where there are none.</summary>
        public float GetDistance(Vector2 place) => _ahead.sqrMagnitude > 0 ? Measure(place) : float.PositiveInfinity;

        /// <summary>Apart, as most of those who are looked for have no walls.</summary>
        float Measure(Vector2 place)
        {
            Vector4 seen = See(place), away = Vector4.Max(_min - seen, seen - _max);
            return MathF.Max(MathF.Max(MathF.Max(away.x, away.y), MathF.Max(away.z, away.w)), 0);
        }

        /// <summary>How much of the way from outside to that place is behind them.</summary>
        public float GetDepth(Vector2 place, Vector2 from) => GetDistance(place) > 0 ? 0 : (place - from).magnitude - GetDistance(from);

        Vector4 See(Vector2 place)
        {
            const float DIAGONAL = 0.70710678f;
            float along = Vector2.Dot(_ahead, place), across = Vector2.Cross(_ahead, place);
            return new Vector4(along, across, (along + across) * DIAGONAL, (along - across) * DIAGONAL);
        }
    }
}
