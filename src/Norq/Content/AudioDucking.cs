using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Lowers the volume of a sound for each copy of its clip that is already playing, so that a hundred arrows aren't a hundred times as loud.
/// Only start time and clip length matter: a looping sound no longer counts after it has played once.
/// </summary>
sealed class AudioDucking
{
    /// <summary>Volume factor for each copy that is already playing.</summary>
    const float MULTIPLE_AUDIO_DUCK_VOLUME = 0.7f;

    readonly List<Member> _members = [];

    /// <param name="slots">Start times of the copies. The slot of a finished copy is reused.</param>
    readonly record struct Member(AudioClip clip, float duration, List<double> slots);

    /// <summary>Adds a copy that starts now. Returns its lowered volume.</summary>
    public float Add(AudioClip clip, float volume, double now)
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

    /// <summary>Removes clips of which no copy is playing any more.</summary>
    public void RemoveFinished(double now)
    {
        for (int i = _members.Count - 1; i >= 0; i--)
        {
            if (IsPlaying(_members[i], now)) continue;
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

    static bool IsPlaying(in Member member, double now)
    {
        foreach (double slot in member.slots)
            if (now - slot <= member.duration) return true;
        return false;
    }
}
