using System;
using System.Collections.Generic;
using Engine;
using Engine.Playables;

namespace Norq;

/// <summary>A small animal that plays its timeline a few times or forever.</summary>
[Stored, Requires(typeof(PlayableDirector))]
public sealed partial class TerrainAnimal : Behaviour
{
    [Stored]
    public partial class AltitudeObject
    {
        /// <summary>The object whose height is adjusted, and the object at whose position the ground's height is sampled.</summary>
        public SceneObject? adaptiver, sampler;
    }

    /// <summary>
    /// With isInit, <see cref="Play"/> starts at a random time up to this fraction of the timeline, so that animals don't all move alike.
    /// </summary>
    const float FIRST_PART = 0.4f;

    [Stored] bool _isResident;
    /// <summary>How many times the timeline is played: the minimum, and the exclusive maximum.</summary>
    public Vector2Int loopTimes = new(1, 1);
    public List<AltitudeObject> adaptiveAltitudeObjects = [];
    /// <summary>
    /// Whether the <see cref="adaptiveAltitudeObjects"/> may be above the ground. If false, they are always placed on the ground.
    /// </summary>
    public bool cantFall;

    internal int index;

    PlayableDirector? _director;
    Action<TerrainAnimal>? _endCallback;
    int _curTimes;
    bool _isPlaying;

    /// <summary>
    /// Whether the animal is active and waits for a call to <see cref="Play"/>, for example after it was deactivated and activated again.
    /// </summary>
    internal bool isIdle => !_isPlaying && isActiveAndEnabled;

    public PlayableDirector Director => _director != null ? _director! : _director = GetComponent<PlayableDirector>()!;

    /// <param name="endCallback">Called when the timeline has been played for the last time.</param>
    /// <param name="isInit">Whether to start at a random time instead of 0, as if the animal had been there before.</param>
    /// <param name="isResident">Whether to play forever.</param>
    public void Play(Action<TerrainAnimal>? endCallback, bool isInit, bool isResident)
    {
        _endCallback = endCallback;
        _isResident = isResident;
        if (!isResident) _curTimes = Math.Max(1, MainRandom.Range(Math.Min(loopTimes.x, loopTimes.y), Math.Max(loopTimes.x, loopTimes.y)));
        sceneObject.SetActive(true);
        _isPlaying = isActiveAndEnabled;
        Director.Stop();
        Director.time = isInit ? MainRandom.Range(0, FIRST_PART * (float)Director.duration) : 0;
        Director.Play();
    }

    /// <summary>
    /// Counts how many times the timeline was played, and stops it after the last time. An event in the timeline calls this method.
    /// </summary>
    public void OnTimeOver()
    {
        if (_isResident || --_curTimes > 0) return;
        Stop();
        _endCallback?.Invoke(this);
    }

    void Stop()
    {
        _curTimes = 0;
        _isPlaying = false;
        Director.Stop();
    }

    /// <summary>
    /// Adjusts the heights of the objects in <see cref="adaptiveAltitudeObjects"/> to the ground, after the timeline has moved them.
    /// </summary>
    protected override void OnLateUpdate()
    {
        if (!_isPlaying || !Framework.Active) return;
        TerrainAltitudeSystem ground = Framework.Get<TerrainAltitudeSystem>();
        foreach (AltitudeObject part in adaptiveAltitudeObjects)
        {
            if (part.adaptiver == null || part.sampler == null) continue;
            Vector3 position = part.adaptiver.transform.position;
            float height = ground.SampleAltitude(part.sampler.transform.position.xz());
            position.y = cantFall ? MathF.Max(position.y, height) : height;
            part.adaptiver.transform.position = position;
        }
    }

    protected override void OnDisable()
    {
        if (_isPlaying) Stop();
    }
}
