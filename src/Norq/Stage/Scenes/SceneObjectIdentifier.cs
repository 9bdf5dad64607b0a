using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>
/// Gives its object an identifier. <see cref="Get"/> finds the object while it is active and this component is enabled, or while
/// an enabled <see cref="SceneObjectIdentifierRegister"/> lists it.
/// </summary>
[Stored]
public sealed partial class SceneObjectIdentifier : Behaviour
{
    static readonly HashSet<SceneObjectIdentifier> s_instances = [];

    public string? value = "";

    /// <summary>The enabled register that lists this identifier; null if none.</summary>
    internal SceneObjectIdentifierRegister? registry;

    public static SceneObject? Get(string? identifier)
    {
        foreach (SceneObjectIdentifier instance in s_instances)
            if (instance != null && instance.value == identifier) return instance.sceneObject;
        return null;
    }

    /// <summary>
    /// Sets the register, which lets <see cref="Get"/> find the object even while this component is disabled. Null removes the register.
    /// </summary>
    internal void SetRegistry(SceneObjectIdentifierRegister? owner)
    {
        registry = owner;
        if (owner is not null || isActiveAndEnabled) s_instances.Add(this);
        else s_instances.Remove(this);
    }

    /// <summary>Removes a destroyed identifier. Only needed if its object was never active, because OnDestroy isn't called then.</summary>
    internal static void Forget(SceneObjectIdentifier gone) => s_instances.Remove(gone);

    protected override void OnEnable() => s_instances.Add(this);

    protected override void OnDisable()
    {
        if (registry == null) s_instances.Remove(this);
    }

    protected override void OnDestroy() => s_instances.Remove(this);
}

/// <summary>Lets <see cref="SceneObjectIdentifier.Get"/> also find the listed objects while they are inactive.</summary>
[Stored]
public sealed partial class SceneObjectIdentifierRegister : Behaviour
{
    public List<SceneObjectIdentifier> identifiers = [];

    protected override void OnEnable()
    {
        for (int i = identifiers.Count - 1; i >= 0; i--)
        {
            SceneObjectIdentifier identifier = identifiers[i];
            if (identifier == null) identifiers.RemoveAt(i);
            else if (identifier.registry != null)
                Log.Warning("Scene", $"SceneObjectIdentifier {identifier} is already registered to {identifier.registry}, skipping.");
            else identifier.SetRegistry(this);
        }
    }

    protected override void OnDisable()
    {
        for (int i = identifiers.Count - 1; i >= 0; i--)
        {
            SceneObjectIdentifier identifier = identifiers[i];
            if (identifier == null)
            {
                SceneObjectIdentifier.Forget(identifier!);
                identifiers.RemoveAt(i);
            }
            else if (identifier.registry != this)
                Log.Warning("Scene", $"SceneObjectIdentifier {identifier} is not registered to {this}, skipping.");
            else identifier.SetRegistry(null);
        }
    }
}
