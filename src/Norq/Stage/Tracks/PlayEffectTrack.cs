using System;
using System.Collections.Generic;
using Engine;
using Engine.Playables;
using Engine.Timeline;

namespace Norq;

/// <summary>Shows one effect while a clip plays, and another one from then on.</summary>
[Stored]
public sealed partial class PlayEffectTrack : TimelineTrack
{
    protected override Type target => typeof(Transform);
}

/// <summary>At the object.</summary>
[Stored]
public sealed partial class PlayEffectClip : PlayableAsset
{
    public SceneObject? StartEffect, EndEffect;

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) =>
        new PlayEffectTrackBehaviour(StartEffect, EndEffect, isGroup: false);
}

/// <summary>At each child of the object.</summary>
[Stored]
public sealed partial class PlayEffectGroupClip : PlayableAsset
{
    public SceneObject? StartEffect, EndEffect;

    protected override ClipBehaviour CreateBehaviour(PlayableGraph graph) =>
        new PlayEffectTrackBehaviour(StartEffect, EndEffect, isGroup: true);
}

/// <summary>
/// Effects are made once for a playing, whatever templates there are, and move to where they belong whenever the clip begins again.
/// </summary>
public sealed class PlayEffectTrackBehaviour(SceneObject? startTemplate, SceneObject? endTemplate, bool isGroup) : ClipBehaviour
{
    /// <summary>What all playings have made. It stands among the children of some roots and is none of them.</summary>
    static readonly HashSet<SceneObject> s_effects = [];

    readonly List<SceneObject> _starts = [], _ends = [];
    bool _isMade;

    protected override void OnPlay(in Playable playable)
    {
        if (playable.bound is not Transform root) return;
        if (isGroup)
        {
            // What is made stands beside the children, so they are counted before.
            for (int i = 0, place = 0, count = root.childCount; i < count; i++)
                if (!s_effects.Contains(root.GetChild(i).sceneObject)) Show(root.GetChild(i), place++);
        }
        else Show(root, 0);
        _isMade = _starts.Count + _ends.Count > 0;
        Switch(start: true, end: false);
    }

    /// <summary>Whoever went back before the clip finds no end of it.</summary>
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

    void Show(Transform target, int place)
    {
        Put(_starts, startTemplate, target, place);
        Put(_ends, endTemplate, target, place);
    }

    void Put(List<SceneObject> effects, SceneObject? template, Transform target, int place)
    {
        if (!_isMade && template != null)
        {
            effects.Add(SceneObjectPool.AllocInactive(template, target.parent));
            s_effects.Add(effects[^1]);
        }
        if (place >= effects.Count || effects[place] == null) return;
        Transform effect = effects[place].transform;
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
