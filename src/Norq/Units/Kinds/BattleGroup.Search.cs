using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

// Finds nearby groups. The first search collects the positions of all groups; after a group has moved, been created or been destroyed, the
// next search collects them again.
public abstract partial class BattleGroup<T>
{
    struct GroupPosition : IPointTreeItem
    {
        /// <summary>Index in <see cref="s_groups"/>.</summary>
        public int groupIndex;
        public Vector2 groundPosition { get; set; }
        /// <summary>Bit mask of the group's team. 0 if the group has no valid position, so that searches ignore the group.</summary>
        public uint kinds { get; set; }
    }

    static readonly Action s_clearPositions = ClearPositions;
    static readonly List<T> s_groups = [];
    static PointTree<GroupPosition> s_positions;

    static void ClearPositions()
    {
        if (s_groups.Count == 0) return;
        s_groups.Clear();
        s_positions.Dispose();
    }

    static void CollectPositions()
    {
        s_groups.AddRange(s_instances.Values);
        s_positions = new PointTree<GroupPosition>(s_groups.Count, Allocator.Persistent);
        for (int i = 0; i < s_groups.Count; i++)
        {
            Vector2 position = s_groups[i].transform.localToWorldMatrix.GetPosition().xz();
            bool hasPosition = float.IsFinite(position.sqrMagnitude);
            s_positions.items[i] = new GroupPosition
            {
                groupIndex = i, groundPosition = hasPosition ? position : default,
                    kinds = hasPosition ? 1u << (int)s_groups[i]._data.team : 0,
            };
        }
        s_positions.Sort();
    }

    /// <summary>Finds the team's nearest enemy group within a radius on the ground.</summary>
    /// <param name="seeker">If given, only finds groups that this one can fight, see <see cref="CanFight"/>.</param>
    public static bool TryGetNearestEnemy(ArcadeTeam team, Vector2 position, float radius, out T enemy, T? seeker = null)
    {
        enemy = null!;
        if (s_instances.Count == 0) return false;
        if (s_groups.Count == 0) CollectPositions();
        var search = new EnemySearch
        {
            groundPosition = position, kinds = ArcadeActor.EnemiesOf(team), rangeSq = radius * radius, seeker = seeker,
        };
        s_positions.Search(ref search);
        enemy = search.found!;
        return enemy is not null;
    }

    /// <summary>Finds the nearest group; of several at the same distance, the one with the lowest index.</summary>
    struct EnemySearch : IPointTreeSearch<GroupPosition>
    {
        public T? seeker, found;
        float _nearest;
        int _groupIndex;

        public Vector2 groundPosition { get; set; }
        public uint kinds { get; set; }
        public float rangeSq { get; set; }

        public void Visit(in GroupPosition other, int index)
        {
            float distanceSq = (other.groundPosition - groundPosition).sqrMagnitude;
            if ((other.kinds & kinds) == 0 || !(distanceSq < rangeSq)
                || found is not null && distanceSq == _nearest && other.groupIndex > _groupIndex) return;
            T group = s_groups[other.groupIndex];
            if (!group.isAttackable || seeker is not null && !seeker.CanFight(group)) return;
            found = group;
            _nearest = distanceSq;
            _groupIndex = other.groupIndex;
            rangeSq = MathF.BitIncrement(distanceSq);
        }
    }
}
