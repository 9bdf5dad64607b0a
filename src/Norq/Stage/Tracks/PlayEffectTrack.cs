using System;
using System.Collections.Generic;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>Shows one effect while a clip plays, and another one after it.</summary>
[Stored]
public sealed partial class PlayEffectTrack : TimelineTrack
{
    protected override Type target => typeof(Transform);
}

/// <summary>Plays the effects at the bound object.</summary>
[Stored]
public sealed partial class PlayEffectClip : PlayableAsset
{
    public SceneObject? StartEffect, EndEffect;

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) =>
        new PlayEffectTrackBehaviour(StartEffect, EndEffect, isGroup: false);
}

/// <summary>Plays the effects at each child of the bound object.</summary>
[Stored]
public sealed partial class PlayEffectGroupClip : PlayableAsset
{
    public SceneObject? StartEffect, EndEffect;

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) =>
        new PlayEffectTrackBehaviour(StartEffect, EndEffect, isGroup: true);
}

/// <summary>Creates effects once per playback, and moves them to their targets whenever the clip starts again.</summary>
public sealed class PlayEffectTrackBehaviour(SceneObject? startTemplate, SceneObject? endTemplate, bool isGroup) : ClipBehaviour
{
    /// <summary>All existing effects. Clips that play effects at each child of an object must skip children that are effects.</summary>
    static readonly HashSet<SceneObject> s_effects = [];

    readonly List<SceneObject> _starts = [], _ends = [];
    bool _isMade;

    protected override void OnPlay(in Playable playable)
    {
        if (playable.bound is not Transform root) return;
        if (isGroup)
        {
            // The children are counted before the loop, because it adds the effects next to them.
            for (int i = 0, index = 0, count = root.childCount; i < count; i++)
                if (!s_effects.Contains(root.GetChild(i).sceneObject)) Show(root.GetChild(i), index++);
        }
        else Show(root, 0);
        _isMade = _starts.Count + _ends.Count > 0;
        Switch(start: true, end: false);
    }

    /// <summary>Hides the start effects, and shows the end effects unless the timeline is now before the clip.</summary>
    protected override void OnPause(in Playable playable) => Switch(start: false, end: playable.graph.time >= playable.start);

    protected override void OnDestroyed()
    {
        foreach (List<SceneObject> effects in (List<SceneObject>[])[_starts, _ends])
        {
            foreach (SceneObject effect in effects)
            {
                s_effects.Remove(effect);
                SceneObjectPool.Release(effect);
            }
            effects.Clear();
        }
    }

    void Show(Transform target, int index)
    {
        Put(_starts, startTemplate, target, index);
        Put(_ends, endTemplate, target, index);
    }

    void Put(List<SceneObject> effects, SceneObject? template, Transform target, int index)
    {
        if (!_isMade && template != null)
        {
            effects.Add(SceneObjectPool.AllocInactive(template, target.parent));
            s_effects.Add(effects[^1]);
        }
        if (index >= effects.Count || effects[index] == null) return;
        Transform effect = effects[index].transform;
        effect.SetParent(target.parent);
        effect.position = target.position;
    }

    void Switch(bool start, bool end)
    {
        foreach (SceneObject effect in _starts)
            if (effect != null) effect.SetActive(start);
        foreach (SceneObject effect in _ends)
            if (effect != null) effect.SetActive(end);
    }
}
