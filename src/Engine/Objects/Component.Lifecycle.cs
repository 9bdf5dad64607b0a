using System;

namespace Engine;

// A component's callbacks, in this order: OnCreate, OnEnable, OnStart, then OnUpdate and OnLateUpdate in every frame, OnDisable, OnDestroy.
// When several components become active together, OnCreate is normally called on all of them before OnEnable is called on the first.
public abstract partial class Component
{
    static bool s_isPaused;

    ComponentType _type = null!;
    [Stored] bool _enabled = true;
    bool _hasStarted;

    /// <summary>Whether the component is between <see cref="OnCreate"/> and <see cref="Object.OnDestroy"/>.</summary>
    internal bool isCreated { get; private set; }

    /// <summary>Whether the component is between <see cref="OnEnable"/> and <see cref="OnDisable"/>.</summary>
    internal bool isAwake { get; private set; }

    /// <summary>Called once, normally when the object is first active; see also <see cref="CreateNow"/>.</summary>
    protected virtual void OnCreate() { }
    /// <summary>Called when <see cref="isActiveAndEnabled"/> has become true.</summary>
    protected virtual void OnEnable() { }
    /// <summary>Called once, right before the first update.</summary>
    protected virtual void OnStart() { }
    protected virtual void OnUpdate() { }
    /// <summary>Called in every frame after all updates, the camera rig and the simulation of the entity worlds.</summary>
    protected virtual void OnLateUpdate() { }
    protected virtual void OnDisable() { }
    /// <summary>Called with true when the window is minimised, and with false when it is restored.</summary>
    protected virtual void OnPause(bool isPaused) { }
    /// <summary>Called before the program ends.</summary>
    protected virtual void OnQuit() { }

    /// <summary>Whether the component is enabled and its object is active in a scene.</summary>
    public bool isActiveAndEnabled => _enabled && !isEnding && owner.isActive;

    /// <summary>
    /// Whether the component itself is enabled, no matter whether its object is active. Derived classes such as <see cref="Behaviour"/>
    /// make this value public.
    /// </summary>
    internal bool isEnabledSelf
    {
        get => _enabled;
        set
        {
            CheckAlive();
            _enabled = value;
            UpdateEnabled();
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

    /// <summary>
    /// Calls <see cref="OnCreate"/> even if the object isn't active yet.
    /// For components that always need <see cref="Object.OnDestroy"/>, which is only called after OnCreate.
    /// </summary>
    protected void CreateNow()
    {
        if (isCreated || isEnding || owner.isEnding) return;
        isCreated = true;
        AddToUpdates();
        CallGuarded(this, static component => component.OnCreate());
    }

    /// <summary>Calls <see cref="OnEnable"/> or <see cref="OnDisable"/> if the component has to change its state.</summary>
    internal void UpdateEnabled()
    {
        if (isAwake && !shouldBeEnabled && this is IReleasedOnDisable held) CallGuarded(held, static held => held.Release());
        if (isAwake == shouldBeEnabled) return;
        isAwake = !isAwake;
        EnableUpdates(isAwake);
        if (isAwake) CallGuarded(this, static component => component.OnEnable());
        else CallGuarded(this, static component => component.OnDisable());
    }

    bool shouldBeEnabled => isCreated && isActiveAndEnabled;

    private protected override void CheckDestroyable()
    {
        if (owner is not null && ReferenceEquals(owner.rawTransform, this))
            throw new InvalidOperationException("A transform can't be destroyed alone; destroy its scene object.");
    }

    private protected override void RunEnd()
    {
        CallOnDestroy();
        FinishDestruction();
        owner.Remove(this);
    }

    /// <summary>Calls <see cref="Object.OnDestroy"/> if the component was created.</summary>
    internal void CallOnDestroy()
    {
        UpdateEnabled(); // OnDisable may still be due
        if (!isCreated) return;
        isCreated = false;
        NotifyDestroyed();
    }

    internal void FinishDestruction()
    {
        StopAllRoutines();
        RemoveFromUpdates();
        CallGuarded(this, static component => component.ForgetOthers());
        isDestroyed = true;
    }

    /// <summary>
    /// Called last when a component is destroyed, even if <see cref="OnCreate"/> was never called.
    /// Removes its listeners, because neither C# nor Lua can collect a reference cycle between a component and a script.
    /// </summary>
    protected virtual void ForgetOthers() => _type.ForgetListeners(this);

    internal static void Pause(bool isPaused)
    {
        if (isPaused == s_isPaused) return;
        s_isPaused = isPaused;
        NotifyAll(static component => component.OnPause(s_isPaused));
    }

    internal static void NotifyQuitAll() => NotifyAll(static component => component.OnQuit());

    static void NotifyAll(Action<Component> callback)
    {
        foreach (SceneData scene in Scene.All())
            foreach (Transform root in scene.roots.ToArray())
                foreach (Component component in root.isDestroyed ? [] : root.GetComponentsInChildren<Component>(true))
                    if (component.isCreated) component.CallGuarded(component, callback);
    }
}
