using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Makes each further copy of a clip softer while earlier ones play, so that a hundred arrows aren't a hundred times as loud.
/// It counts by start and length alone: a looping sound leaves the crowd after one round.
/// </summary>
sealed class AudioCrowd
{
    /// <summary>For every copy that came before.</summary>
    const float MULTIPLE_AUDIO_DUCK_VOLUME = 0.7f;

    readonly List<Member> _members = [];

    /// <param name="slots">When the copies began. A copy that has ended leaves its slot to the next.</param>
    readonly record struct Member(AudioClip clip, float duration, List<double> slots);

    /// <summary>The volume for a copy that begins now.</summary>
    public float Join(AudioClip clip, float volume, double now)
    {
        Member member = Find(clip);
        for (int i = 0; i < member.slots.Count; i++)
        {
            if (now - member.slots[i] > member.duration)
            {
                member.slots[i] = now;
                return volume;
            }
            volume *= MULTIPLE_AUDIO_DUCK_VOLUME;
        }
        member.slots.Add(now);
        return volume;
    }

    /// <summary>Drops the clips of which no copy plays any more.</summary>
    public void Forget(double now)
    {
        for (int i = _members.Count - 1; i >= 0; i--)
        {
            if (IsHeard(_members[i], now)) continue;
            ListPool<double>.Release(_members[i].slots);
            _members[i] = _members[^1];
            _members.RemoveAt(_members.Count - 1);
        }
    }

    public void Clear()
    {
        foreach (Member member in _members) ListPool<double>.Release(member.slots);
        _members.Clear();
    }

    Member Find(AudioClip clip)
    {
        foreach (Member member in _members)
            if (ReferenceEquals(member.clip, clip)) return member;
        var added = new Member(clip, clip.length, ListPool<double>.Alloc());
        _members.Add(added);
        return added;
    }

    static bool IsHeard(in Member member, double now)
    {
        foreach (double slot in member.slots)
            if (now - slot <= member.duration) return true;
        return false;
    }
}
