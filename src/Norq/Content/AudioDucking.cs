using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Lowers the volume of new sounds while others play the same clip, so that a hundred arrows aren't a hundred times as loud. Looping sounds
/// only count until their clip has played once.
/// </summary>
sealed class AudioDucking
{
    /// <summary>Factor that lowers the volume of a new sound when other sounds already play the same clip, see <see cref="Add"/>.</summary>
    const float MULTIPLE_AUDIO_DUCK_VOLUME = 0.7f;

    readonly List<Member> _members = [];

    /// <param name="slots">Start times of the sounds that play this clip. A new sound takes the slot of a sound that has ended.</param>
    readonly record struct Member(AudioClip clip, float duration, List<double> slots);

    /// <summary>
    /// Records a sound that starts now. Returns its volume, which can be lower than the given volume if other sounds already play the same
    /// clip.
    /// </summary>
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

    /// <summary>Removes clips whose sounds no longer count as playing.</summary>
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
