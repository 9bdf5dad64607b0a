using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// Animates its object and all objects below it with a state machine.
/// Deactivating the object of an enabled animator resets each layer to its first state, but keeps the parameters.
/// </summary>
[Stored]
public sealed partial class Animator : Behaviour, IReusable
{
    static readonly RunList<Animator> s_running = new();

    [Stored] RuntimeAnimatorController? _runtimeAnimatorController;
    public float speed = 1;

    /// <summary>Null until the current controller is first used.</summary>
    AnimatorLayerPlayer[]? _layers;
    /// <summary>Created together with the layers.</summary>
    AnimatorParameters _parameters = null!;

    /// <summary>Setting another controller starts its layers in their first states, with the controller's initial parameters.</summary>
    public RuntimeAnimatorController? runtimeAnimatorController
    {
        get => _runtimeAnimatorController == null ? null : _runtimeAnimatorController;
        set
        {
            if (ReferenceEquals(_runtimeAnimatorController, value)) return;
            _runtimeAnimatorController = value;
            _layers = null;
        }
    }

    /// <summary>This animator's own copies of the behaviours of all states.</summary>
    public AnimatorStateBehaviour[] behaviours
    {
        get
        {
            var all = new List<AnimatorStateBehaviour>();
            foreach (AnimatorLayerPlayer layer in Layers) layer.CollectBehaviours(all);
            return [.. all];
        }
    }

    public static int StringToHash(string name) => NameHash.Of(name);

    public void Play(string stateName, int layer = -1, float normalizedTime = float.NaN) =>
        Play(StringToHash(stateName), layer, normalizedTime, stateName);
    public void Play(int hash, int layer = -1, float normalizedTime = float.NaN) => Play(hash, layer, normalizedTime, null);

    public void SetBool(string name, bool value) => Set(StringToHash(name), value ? 1 : 0, name);
    public void SetBool(int id, bool value) => Set(id, value ? 1 : 0);
    public void SetInteger(string name, int value) => Set(StringToHash(name), value, name);
    public void SetInteger(int id, int value) => Set(id, value);
    public void SetFloat(string name, float value) => Set(StringToHash(name), value, name);
    public void SetFloat(int id, float value) => Set(id, value);

    /// <summary>
    /// Moves the parameter one step towards the value. Calls in every frame cover about 63% of the difference within the damping time.
    /// </summary>
    public void SetFloat(string name, float value, float dampTime, float deltaTime) =>
        Damp(StringToHash(name), value, dampTime, deltaTime, name);
    public void SetFloat(int id, float value, float dampTime, float deltaTime) => Damp(id, value, dampTime, deltaTime);

    /// <summary>
    /// Sets a trigger, which can start one transition in each layer.
    /// If no transition reacts immediately, the trigger may still start one later.
    /// </summary>
    public void SetTrigger(string name) => SetTrigger(StringToHash(name), name);
    public void SetTrigger(int id) => SetTrigger(id, null);
    public void ResetTrigger(string name) => Set(StringToHash(name), 0, name);
    public void ResetTrigger(int id) => Set(id, 0);

    /// <summary>
    /// Sets a trigger and resets others, because those that are still set could end the new state immediately.
    /// <paramref name="others"/> may contain names of triggers that the animator doesn't have.
    /// </summary>
    public void SetTrigger(string name, params ReadOnlySpan<string?> others)
    {
        if (Layers.Length == 0) return;
        foreach (string? other in others)
            if (_runtimeAnimatorController!.FindParameter(StringToHash(other ?? "")) is >= 0 and int index) _parameters[index] = 0;
        SetTrigger(name);
    }

    /// <summary>
    /// Whether the trigger is a condition for leaving the current state of any layer (during a transition: the next state).
    /// If not, setting the trigger could end a later state.
    /// </summary>
    public bool Awaits(string trigger)
    {
        if (Layers.Length == 0) return false;
        int index = _runtimeAnimatorController!.FindParameter(StringToHash(trigger));
        foreach (AnimatorLayerPlayer layer in _layers!)
            if (layer.Awaits(index)) return true;
        return false;
    }

    /// <summary>
    /// Resets the animator. If the template has the same controller as this animator, this also undoes the changes that clips have made to
    /// the object.
    /// </summary>
    void IReusable.Reset(Component? template, Transform copy)
    {
        var templateAnimator = template as Animator;
        if (templateAnimator is not null) speed = templateAnimator.speed;
        if (_layers is null) return;
        _parameters.Reset();
        bool isSame = ReferenceEquals(_runtimeAnimatorController, templateAnimator?._runtimeAnimatorController);
        for (int i = 0; i < _layers.Length; i++)
        {
            _layers[i].Restart();
            if (isSame) _layers[i].ResetTo(templateAnimator!.Layers[i]);
        }
    }

    /// <summary>Describes the current state of a layer. During a transition, this is still the state that is being left.</summary>
    public AnimatorStateInfo GetCurrentAnimatorStateInfo(int layerIndex)
    {
        AnimatorLayerPlayer[] layers = Layers;
        if (layers.Length == 0) return default;
        return (uint)layerIndex < (uint)layers.Length
            ? layers[layerIndex].info
            : throw new ArgumentOutOfRangeException(nameof(layerIndex), layerIndex, $"{name} has {layers.Length} layers");
    }

    protected override void OnEnable() => s_running.Add(this);

    protected override void OnDisable()
    {
        s_running.Remove(this);
        if (sceneObject.isActive) return;
        foreach (AnimatorLayerPlayer layer in _layers ?? []) layer.Restart();
    }

    internal static void AdvanceAll() => s_running.Run(static animator => animator.Advance(Time.deltaTime));
    /// <summary>
    /// Starts animators and <see cref="Animation"/>s that were enabled since the last update. Otherwise their objects would be
    /// visible for one frame without animation. Returns false if none are new.
    /// </summary>
    internal static bool BeginNew() => s_running.RunNew(static animator => animator.Advance(0)) | Animation.BeginNew();
    internal static void ResetAll() => s_running.Clear();

    internal bool IsAnimatedByLowerLayer(int layer, in ClipTarget target) => IsAnimatedByLayers(0, layer, target);
    internal bool IsAnimatedByHigherLayer(int layer, in ClipTarget target) => IsAnimatedByLayers(layer + 1, int.MaxValue, target);

    bool IsAnimatedByLayers(int firstLayer, int end, in ClipTarget target)
    {
        for (int i = firstLayer; i < Math.Min(end, _layers?.Length ?? 0); i++)
            if (_layers![i].Animates(target)) return true;
        return false;
    }

    void Advance(float step)
    {
        float seconds = (float)Time.LimitStep(step * speed);
        foreach (AnimatorLayerPlayer layer in Layers)
            if (isActiveAndEnabled) layer.Advance(seconds); // a layer may disable the animator
        if (_layers is null) return; // there is no controller, or a callback has set another one
        float handledTrigger = float.PositiveInfinity;
        foreach (AnimatorLayerPlayer layer in _layers) handledTrigger = MathF.Min(handledTrigger, layer.handledTrigger);
        _parameters.ForgetTaken(handledTrigger);
    }

    AnimatorLayerPlayer[] Layers
    {
        get
        {
            if (_layers is not null) return _layers;
            CheckAlive();
            if (runtimeAnimatorController is not { } controller) return [];
            controller.Prepare();
            _parameters = new AnimatorParameters(controller.parameters);
            _layers = new AnimatorLayerPlayer[controller.layers.Length];
            for (int i = 0; i < _layers.Length; i++) _layers[i] = new AnimatorLayerPlayer(this, controller.layers[i], i, _parameters);
            return _layers;
        }
    }

    void Play(int hash, int layer, float normalizedTime, string? name)
    {
        AnimatorLayerPlayer[] layers = Layers;
        for (int i = Math.Max(layer, 0); i < (layer < 0 ? layers.Length : Math.Min(layer + 1, layers.Length)); i++)
            if (layers[i].Play(hash, normalizedTime)) return;
        _runtimeAnimatorController?.Warn($"there is no state {Describe(name, hash)}");
    }

    void SetTrigger(int id, string? name)
    {
        if (FindParameter(id, name) is >= 0 and int index) _parameters.SetTrigger(index);
    }

    void Set(int id, float value, string? name = null)
    {
        if (FindParameter(id, name) is >= 0 and int index) _parameters[index] = value;
    }

    void Damp(int id, float value, float dampTime, float deltaTime, string? name = null)
    {
        if (FindParameter(id, name) is not (>= 0 and int index)) return;
        float fraction = dampTime > 0 ? 1 - MathF.Exp(-deltaTime / dampTime) : 1;
        _parameters[index] += (value - _parameters[index]) * fraction;
    }

    static string Describe(string? name, int hash) => name is null ? $"with the hash {hash}" : $"\"{name}\"";

    int FindParameter(int id, string? name)
    {
        if (Layers.Length == 0) return -1;
        int index = _runtimeAnimatorController!.FindParameter(id);
        if (index < 0) _runtimeAnimatorController.Warn($"there is no parameter {Describe(name, id)}");
        return index;
    }
}
