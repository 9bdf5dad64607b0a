using System;
using Engine.Entities;
using Engine.Playables;

namespace Norq;

/// <summary>Tells of labels when a timeline passes them.</summary>
public sealed partial class EventTrack
{
    /// <summary>Hears of all of them.</summary>
    public static event Action<PlayableDirector, string>? OnFire { add { } remove { } }

    /// <summary>Finds the units that timelines move, by the numbers that these have for them.</summary>
    public static Func<int, Entity>? GetEntityCreatedByEventTrack { get; set; }
}
