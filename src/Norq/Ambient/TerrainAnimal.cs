using System;
using System.Collections.Generic;
using Engine;
using Engine.Playables;

namespace Norq;

/// <summary>A small animal that lives by its timeline: a few passes of it, or for ever. Parts of it keep to the ground meanwhile.</summary>
[Stored, Requires(typeof(PlayableDirector))]
public sealed partial class TerrainAnimal : Behaviour
{
    [Stored]
    public partial class AltitudeObject
    {
        /// <summary>What is moved, and over which place it stands.</summary>
        public SceneObject? adaptiver, sampler;
    }

    /// <summary>New ones begin within so much of their timeline, so that they don't all do the same.</summary>
    const float FIRST_PART = 0.4f;

    [Stored] bool _isResident;
    /// <summary>How many passes, without the last.</summary>
    public Vector2Int loopTimes = new(1, 1);
    public List<AltitudeObject> adaptiveAltitudeObjects = [];
    /// <summary>It may also be above the ground.</summary>
    public bool cantFall;

    internal int index;

    PlayableDirector? _director;
    Action<TerrainAnimal>? _endCallback;
    int _curTimes;
    bool _isPlaying;

    /// <summary>It is seen but does nothing: it was hidden meanwhile, or when it should begin.</summary>
    internal bool isIdle => !_isPlaying && isActiveAndEnabled;

    public PlayableDirector Director => _director != null ? _director! : _director = GetComponent<PlayableDirector>()!;

    /// <param name="endCallback">Hears when the last pass is over.</param>
    /// <param name="isInit">It was there all the time.</param>
    /// <param name="isResident">It never ends.</param>
    public void Play(Action<TerrainAnimal>? endCallback, bool isInit, bool isResident)
    {
        (_endCallback, _isResident) = (endCallback, isResident);
        if (!isResident) _curTimes = Math.Max(1, MainRandom.Range(Math.Min(loopTimes.x, loopTimes.y), Math.Max(loopTimes.x, loopTimes.y)));
        sceneObject.SetActive(true);
        _isPlaying = isActiveAndEnabled;
        Director.Stop();
        Director.time = isInit ? MainRandom.Range(0, FIRST_PART * (float)Director.duration) : 0;
        Director.Play();
    }

    /// <summary>Called by the timeline at the end of each pass.</summary>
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

    /// <summary>The timeline has moved them by now.</summary>
    protected override void OnLateUpdate()
    {
        if (!_isPlaying || !Framework.Active) return;
        TerrainAltitudeSystem ground = Framework.Get<TerrainAltitudeSystem>();
        foreach (AltitudeObject part in adaptiveAltitudeObjects)
        {
            if (part.adaptiver == null || part.sampler == null) continue;
            Vector3 place = part.adaptiver.transform.position;
            float height = ground.SampleAltitude(part.sampler.transform.position.xz());
            place.y = cantFall ? MathF.Max(place.y, height) : height;
            part.adaptiver.transform.position = place;
        }
    }

    protected override void OnDisable()
    {
        if (_isPlaying) Stop();
    }
}
