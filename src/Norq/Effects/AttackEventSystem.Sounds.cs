using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

// Sounds of units. Long sounds can be stopped individually, for example by the next sound of their unit.
public sealed partial class AttackEventSystem
{
    public const float ONE_SHOT_MAX_VOLUME = 1, ONE_SHOT_MIN_VOLUME = 0.35f, SCREEN_CENTER_TO_CORNER_DISTANCE = 1.4142135f;

    /// <summary>In seconds: the length from which a sound counts as long, and the fade-out of long sounds that are stopped early.</summary>
    const float LONG = 1, FADE_OUT = 0.25f;

    struct SoundEffect
    {
        public Handle handle;
        /// <summary>World time in seconds at which the sound is removed.</summary>
        public double time;
    }

    /// <summary>Long sounds that are playing, by emitter.</summary>
    readonly Dictionary<Entity, SoundEffect> _soundEffects = new(32);
    readonly List<Entity> _ended = [];
    /// <summary>Labels of units whose missing sound channel was already reported.</summary>
    readonly HashSet<Handle<AssetLabel>> _reported = [];

    /// <summary>The audio system; null if there is none, or if it was destroyed.</summary>
    static AudioSystem? Audio => AudioSystem.Instance == null ? null : AudioSystem.Instance;

    void CollectSounds()
    {
        foreach (Chunk chunk in _soundEffectEventQuery)
        {
            ReadOnlySpan<SoundEffectEvent> sounds = chunk.Read<SoundEffectEvent>();
            foreach (int i in chunk) _soundEffectEvents.Add(sounds[i]);
        }
    }

    void PlaySounds()
    {
        foreach (SoundEffectEvent sound in _soundEffectEvents)
        {
            try
            {
                if (Audio is { } audio) Play(audio, sound);
            }
            catch (Exception exception)
            {
                Log.Exception(nameof(AttackEventSystem), exception);
            }
        }
        _soundEffectEvents.Clear();
    }

    void Play(AudioSystem audio, in SoundEffectEvent sound)
    {
        UnitAudioData.Item item = default;
        // An event whose label has no sounds is a request to stop the unit's current sound.
        if (_assets.TryGetAssetReference(sound.label, out UnitAudioData? sounds)
            && !TryGetSoundEffect(sound.animation, sounds.items, out item)) return;
        StopSound(sound.emitter);
        if (item.clip == null) return;
        if (item.clip.length < LONG)
        {
            PlayOneShot(audio, sound.label, item, item.clip, sound.translation);
            return;
        }
        Handle handle = audio.Create(item.channel);
        audio.Play(handle, item.clip, loop: false, volume: GetOneShotVolume(sound.translation));
        _soundEffects.Add(sound.emitter, new SoundEffect { handle = handle, time = World.ElapsedTime + item.clip.length });
    }

    void PlayHit(in HitEvent hit)
    {
        if (Audio is not { } audio || !_assets.TryGetAssetReference(hit.label, out UnitAudioData? sounds)) return;
        if (TryGetFirst(hit.animation, sounds.items, out UnitAudioData.Item item) && item.hit != null)
            PlayOneShot(audio, hit.label, item, item.hit, hit.translation);
    }

    void PlayOneShot(AudioSystem audio, Handle<AssetLabel> label, in UnitAudioData.Item item, AudioClip clip, Vector3 position)
    {
        if (item.channel != null) audio.PlayOneShot(item.channel, clip, GetOneShotVolume(position));
        else if (_reported.Add(label))
        {
            string unit = _assets.TryGetAssetReference(label, out UnitData? data) ? data.name : "A unit";
            Log.Warning(nameof(UnitAudioData), $"{unit}'s sound for {item.animation} isn't played: it has no channel.");
        }
    }

    void EndLongSounds()
    {
        double now = World.ElapsedTime;
        foreach ((Entity emitter, SoundEffect sound) in _soundEffects)
            if (sound.time <= now) _ended.Add(emitter);
        foreach (Entity emitter in _ended) StopSound(emitter);
        _ended.Clear();
    }

    void StopSound(Entity emitter)
    {
        if (_soundEffects.Remove(emitter, out SoundEffect sound)) Audio?.Remove(sound.handle, FADE_OUT);
    }

    /// <summary>Returns the volume of a sound at this position. It decreases with the distance from the centre of the screen.</summary>
    static float GetOneShotVolume(Vector3 targetTranslation)
    {
        if (Framework.Camera?.Camera is not { } camera) return ONE_SHOT_MAX_VOLUME;
        Vector3 point = camera.WorldToViewportPoint(targetTranslation);
        if (!(point.z > 0)) return ONE_SHOT_MIN_VOLUME;
        float away = new Vector2(point.x - 0.5f, point.y - 0.5f).magnitude * 2 / SCREEN_CENTER_TO_CORNER_DISTANCE;
        return ONE_SHOT_MAX_VOLUME + (ONE_SHOT_MIN_VOLUME - ONE_SHOT_MAX_VOLUME) * Math.Min(away, 1);
    }

    /// <summary>Finds the sound of an animation. For death animations, chooses any of the death sounds at random.</summary>
    static bool TryGetSoundEffect(UnitData.Animation animation, UnitAudioData.Item[] items, out UnitAudioData.Item effect) =>
        UnitAnimationData.IsDie(animation) ? TryGetRandomDeathSoundEffect(items, out effect) : TryGetFirst(animation, items, out effect);

    static bool TryGetFirst(UnitData.Animation animation, UnitAudioData.Item[] items, out UnitAudioData.Item effect)
    {
        foreach (ref UnitAudioData.Item item in items.AsSpan())
        {
            if (item.animation != animation) continue;
            effect = item;
            return true;
        }
        effect = default;
        return false;
    }

    /// <summary>Picks each death sound with equal probability, in a single pass.</summary>
    static bool TryGetRandomDeathSoundEffect(UnitAudioData.Item[] items, out UnitAudioData.Item effect)
    {
        int count = 0;
        effect = default;
        foreach (ref UnitAudioData.Item item in items.AsSpan())
            if (UnitAnimationData.IsDie(item.animation) && MainRandom.Range(0, ++count) == 0) effect = item;
        return count > 0;
    }
}
