using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

// Who is near. Where all groups stand is found out when the first one looks about, and again once one of them has moved, come or gone.
public abstract partial class BattleGroup<T>
{
    struct Post : IPlaced
    {
        /// <summary>In <see cref="s_groups"/>.</summary>
        public int number;
        public Vector2 place { get; set; }
        /// <summary>A bit for its team.</summary>
        public uint kinds { get; set; }
    }

    static readonly Action s_forget = Forget;
    static readonly List<T> s_groups = [];
    static PlaceTree<Post> s_posts;

    static void Forget()
    {
        if (s_groups.Count == 0) return;
        s_groups.Clear();
        s_posts.Dispose();
    }

    static void FindPosts()
    {
        s_groups.AddRange(s_instances.Values);
        s_posts = new PlaceTree<Post>(s_groups.Count, Allocator.Persistent);
        for (int i = 0; i < s_groups.Count; i++)
        {
            Vector2 place = s_groups[i].transform.localToWorldMatrix.GetPosition().xz();
            bool isSomewhere = float.IsFinite(place.sqrMagnitude);
            s_posts.items[i] = new Post
            {
                number = i, place = isSomewhere ? place : default, kinds = isSomewhere ? 1u << (int)s_groups[i]._data.team : 0,
            };
        }
        s_posts.Sort();
    }

    /// <summary>The enemies of a team who are nearest to a place on the ground, if they are nearer than this.</summary>
    /// <param name="seeker">Only those whom this group can fight without leaving its place.</param>
    public static bool TryGetNearestEnemy(ArcadeTeam team, Vector2 position, float radius, out T enemy, T? seeker = null)
    {
        enemy = null!;
        if (s_instances.Count == 0) return false;
        if (s_groups.Count == 0) FindPosts();
        var search = new EnemySearch { place = position, kinds = ArcadeActor.FoesOf(team), rangeSq = radius * radius, seeker = seeker };
        s_posts.Search(ref search);
        enemy = search.found!;
        return enemy is not null;
    }

    /// <summary>Of several that are equally near the first one counts.</summary>
    struct EnemySearch : IPlaceSearch<Post>
    {
        public T? seeker, found;
        float _nearest;
        int _number;

        public Vector2 place { get; set; }
        public uint kinds { get; set; }
        public float rangeSq { get; set; }

        public void Meet(in Post other, int index)
        {
            float away = (other.place - place).sqrMagnitude;
            if ((other.kinds & kinds) == 0 || !(away < rangeSq) || found is not null && away == _nearest && other.number > _number) return;
            T group = s_groups[other.number];
            if (!group.isPresent || seeker is not null && !seeker.CanFight(group)) return;
            (found, _nearest, _number) = (group, away, other.number);
            rangeSq = MathF.BitIncrement(away);
        }
    }
}
