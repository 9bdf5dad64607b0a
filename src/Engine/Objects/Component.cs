/*
 * Links a component to the scene object it belongs to and forwards lookups, name and tag to that
 * object, so a search starts from the whole object and not from this component. The forwarding
 * members go through sceneObject and thereby through CheckAlive. Only name's getter and
 * Description have a fallback for a component without an owner.
 */
using System;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;

namespace Engine;

/// <summary>A part of a scene object, such as its transform, a renderer or a button.</summary>
[Stored]
public abstract partial class Component : Object
{
    /// <summary>
    /// Null on a newly made component until it is attached. Reading the field skips CheckAlive;
    /// Copier does so for children and tests isDoomed itself.
    /// </summary>
    internal SceneObject owner = null!;

    public SceneObject sceneObject
    {
        get
        {
            CheckAlive();
            return owner;
        }
    }

    public Transform transform
    {
        get
        {
            CheckAlive();
            return owner.rawTransform;
        }
    }

    /// <summary>The name of the scene object.</summary>
    [AllowNull]
    public override string name
    {
        // Gives an empty name while there is no owner. The setter has no such fallback and needs
        // one.
        get => owner is null ? "" : sceneObject.name;
        set => sceneObject.name = value;
    }

    public string tag
    {
        get => sceneObject.tag;
        set => sceneObject.tag = value;
    }

    /// <summary>
    /// The constraint is class and not Component, so that T can also be an interface.
    /// </summary>
    public T? GetComponent<T>() where T : class => sceneObject.GetComponent<T>();
    public Component? GetComponent(Type type) => sceneObject.GetComponent(type);
    public Component? GetComponent(string type) => sceneObject.GetComponent(type);
    public bool TryGetComponent<T>(out T? component) where T : class => sceneObject.TryGetComponent(out component);
    public bool TryGetComponent(Type type, out Component? component) => sceneObject.TryGetComponent(type, out component);
    /// <summary>
    /// Instantiate finds a copied component by this index, which works because Copier appends the
    /// copies in the original's order.
    /// </summary>
    public int GetComponentIndex() => sceneObject.GetComponentIndex(this);

    public T[] GetComponents<T>() where T : class => sceneObject.GetComponents<T>();
    public void GetComponents<T>(List<T> results) where T : class => sceneObject.GetComponents(results);
    public Component[] GetComponents(Type type) => sceneObject.GetComponents(type);
    public void GetComponents(Type type, List<Component> results) => sceneObject.GetComponents(type, results);

    public T? GetComponentInChildren<T>(bool includeInactive = false) where T : class =>
        sceneObject.GetComponentInChildren<T>(includeInactive);
    public Component? GetComponentInChildren(Type type, bool includeInactive = false) =>
        sceneObject.GetComponentInChildren(type, includeInactive);
    public T[] GetComponentsInChildren<T>(bool includeInactive = false) where T : class =>
        sceneObject.GetComponentsInChildren<T>(includeInactive);
    public void GetComponentsInChildren<T>(bool includeInactive, List<T> results) where T : class =>
        sceneObject.GetComponentsInChildren(includeInactive, results);
    public Component[] GetComponentsInChildren(Type type, bool includeInactive = false) =>
        sceneObject.GetComponentsInChildren(type, includeInactive);
    public T? GetComponentInParent<T>(bool includeInactive = false) where T : class => sceneObject.GetComponentInParent<T>(includeInactive);

    /// <summary>
    /// Reads owner directly, so a description doesn't depend on CheckAlive.
    /// </summary>
    private protected override string Description => owner is null ? "" : owner.rawTransform.PathFrom(null);
}
