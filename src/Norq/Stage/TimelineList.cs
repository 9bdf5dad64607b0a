using System.Collections.Generic;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>Timelines by name and by number, from 1, for the director beside it.</summary>
[Stored]
public sealed partial class TimelineList : Engine.Behaviour
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public TimelineAsset? asset;
    }

    public List<Pair> list = [];
    /// <summary>Whether they are found by name.</summary>
    public bool rename;

    PlayableDirector? _director;
    public PlayableDirector? Director => _director != null ? _director : _director = GetComponent<PlayableDirector>();

    /// <summary>How long it takes in seconds, -1 when there is none.</summary>
    /// <param name="wrapMode">A <see cref="DirectorWrapMode"/>.</param>
    public float Use(int index, int wrapMode = 0, float speed = 1) => -1;
    public float Use(string name, int wrapMode = 0, float speed = 1) => -1;
    public void Enqueue(int index, int wrapMode = 0) { }
    public void Enqueue(string name, int wrapMode = 0) { }
    public float Rewind(int index) => -1;
    public float Rewind(string name) => -1;
    public void SetAsset(int index) { }
    public void SetAsset(string name) { }
    public void SetDirectorSpeed(float speed) { }
    public void Evaluate(float time) { }
    public bool Contains(string name) => false;
    public float GetDurationTime(int index) => -1;
    public float GetDurationTime(string name) => -1;
    public string? GetRunningTimelineName() => null;
    public bool IsDone() => true;
    public void Stop() { }
}
