using System;
using Engine.Entities;

namespace Norq;

/// <summary>Lets virtual cameras follow units.</summary>
public sealed partial class BindEntityTrack
{
    /// <summary>Finds the units by the numbers that timelines have for them.</summary>
    public static Func<int, Entity>? GetEntityCreatedByEventTrack { get; set; }
}
