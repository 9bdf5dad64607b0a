using System;

namespace Engine;

// What a component hears of its life, in this order: created, enabled, start,
// then update and late update in every frame, disabled, destroyed.
// Where many hear the same at once, all are created before the first is enabled.
public abstract partial class Component
{
    static bool s_isPaused;

    ComponentType _type = null!;
    [Stored] bool _enabled = true;
    bool _hasStarted;

    /// <summary>It has had the first notice and not the last one.</summary>
    internal bool isCreated { get; private set; }

    /// <summary>It was enabled, and wasn't disabled yet.</summary>
    internal bool isAwake { get; private set; }

    /// <summary>Once, when the object is first active.</summary>
    protected virtual void OnCreate() { }
    /// <summary>When this component is switched on and its object is active.</summary>
    protected virtual void OnEnable() { }
    /// <summary>Once, right before the first update.</summary>
    protected virtual void OnStart() { }
    protected virtual void OnUpdate() { }
    /// <summary>After all updates, the camera rig and the entity world.</summary>
    protected virtual void OnLateUpdate() { }
    protected virtual void OnDisable() { }
    /// <summary>True when the player leaves the program, false when they come back.</summary>
    protected virtual void OnPause(bool isPaused) { }
    /// <summary>Before the program ends.</summary>
    protected virtual void OnQuit() { }

    /// <summary>Whether this component works: switched on, and its object active with all ancestors.</summary>
    public bool isActiveAndEnabled => _enabled && !isEnding && owner.isActive;

    /// <summary>For the classes that let their users switch them, and for animations.</summary>
    internal bool isEnabledSelf
    {
        get => _enabled;
        set
        {
            CheckAlive();
            _enabled = value;
            Settle();
        }
    }

    internal ComponentType type => _type;

    internal void Attach(SceneObject newOwner, ComponentType type)
    {
        owner = newOwner;
        _type = type;
    }

    internal void Create()
    {
        if (owner.isActive) CreateNow();
    }

    /// <summary>Doesn't wait until the object is active: for who has to hear the last notice in any case, which comes only after the first.</summary>
    protected void CreateNow()
    {
        if (isCreated || isEnding || owner.isEnding) return;
        isCreated = true;
        Enlist();
        CallGuarded(this, static component => component.OnCreate());
    }

    /// <summary>Tells the component whether it is on, if that is news.</summary>
    internal void Settle()
    {
        if (isAwake && !shallBeOn && this is IReleasedOnDisable held) CallGuarded(held, static held => held.Release());
        if (isAwake == shallBeOn) return;
        isAwake = !isAwake;
        SwitchSteps(isAwake);
        if (isAwake) CallGuarded(this, static component => component.OnEnable());
        else CallGuarded(this, static component => component.OnDisable());
    }

    bool shallBeOn => isCreated && isActiveAndEnabled;

    private protected override void CheckDestroyable()
    {
        if (owner is not null && ReferenceEquals(owner.rawTransform, this))
            throw new InvalidOperationException("A transform lives as long as its scene object; destroy that.");
    }

    private protected override void RunEnd()
    {
        SayFarewell();
        Retire();
        owner.Remove(this);
    }

    /// <summary>The last notice, for a component that had the first.</summary>
    internal void SayFarewell()
    {
        Settle(); // its turn to be disabled may not have come yet
        if (!isCreated) return;
        isCreated = false;
        NotifyDestroyed();
    }

    internal void Retire()
    {
        StopAllRoutines();
        Delist();
        CallGuarded(this, static component => component.ForgetOthers());
        isDestroyed = true;
    }

    /// <summary>
    /// Last of all, also where there was no first notice: forgets what others gave it.
    /// A script's listener mostly knows the component in turn, and such a ring through both heaps would stay for ever.
    /// </summary>
    protected virtual void ForgetOthers() => _type.ForgetListeners(this);

    internal static void Pause(bool isPaused)
    {
        if (isPaused == s_isPaused) return;
        s_isPaused = isPaused;
        TellAll(static component => component.OnPause(s_isPaused));
    }

    internal static void NotifyQuitAll() => TellAll(static component => component.OnQuit());

    static void TellAll(Action<Component> notice)
    {
        foreach (SceneData scene in Scene.All())
            foreach (Transform root in scene.roots.ToArray())
                foreach (Component component in root.isDestroyed ? [] : root.GetComponentsInChildren<Component>(true))
                    if (component.isCreated) component.CallGuarded(component, notice);
    }
}
