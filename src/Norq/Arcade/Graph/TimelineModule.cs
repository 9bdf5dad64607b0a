using System;
using Engine.Playables;

namespace Norq.Arcade;

/// <summary>Notifies a <see cref="Director"/> when a timeline raises <see cref="EventTrack.OnFire"/>.</summary>
sealed class TimelineModule : IDisposable
{
    readonly Director _director;

    public TimelineModule(Director director)
    {
        _director = director;
        EventTrack.OnFire += OnFire;
    }

    public void Dispose() => EventTrack.OnFire -= OnFire;

    void OnFire(PlayableDirector player, string label) => _director.Fire<TimelineEventConditionData, Passed>(new Passed(player, label));

    readonly record struct Passed(PlayableDirector Player, string Label) : ISignal<TimelineEventConditionData>
    {
        public bool Meets(TimelineEventConditionData condition) => condition.director.Value == Player && condition.label.Value == Label;
    }
}
