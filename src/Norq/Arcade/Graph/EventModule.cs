/*
 * Passes each label fired through the static OnFire event to the director, from construction until
 * Dispose, where unsubscribing keeps the event from holding the director alive.
 */
using System;
using Engine;

namespace Norq.Arcade;

/// <summary>Notifies the director of events that are fired with <see cref="FireEventAction.OnFire"/>.</summary>
sealed class EventModule : IDisposable
{
    readonly Director _director;

    public EventModule(Director director)
    {
        _director = director;
        FireEventAction.OnFire += OnFire;
    }

    public void Dispose() => FireEventAction.OnFire -= OnFire;

    void OnFire(SceneObject? label) => _director.Fire<OnReceiveEventConditionData, Fired>(new Fired(label));

    readonly record struct Fired(SceneObject? Label) : ISignal<OnReceiveEventConditionData>
    {
        /// <summary>
        /// Compares the label objects themselves, not their names.
        /// </summary>
        public bool Meets(OnReceiveEventConditionData condition) => condition.label.Value == Label;
    }
}
