/*
 * Claims the listed identifiers while enabled. OnEnable makes this component the registry of those
 * that have none. OnDisable releases only those it still holds, so of two registers that list the
 * same identifier, the first enabled keeps it.
 */
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Lets identifiers be found whose objects are off.</summary>
[Stored]
public sealed partial class SceneObjectIdentifierRegister : Behaviour
{
    public List<SceneObjectIdentifier> identifiers = [];

    protected override void OnEnable()
    {
        // Runs backwards because RemoveAt shifts later entries down: in A, null, C, removing index
        // 1 moves C to 1, which a forward loop would skip.
        for (int i = identifiers.Count - 1; i >= 0; i--)
        {
            SceneObjectIdentifier identifier = identifiers[i];
            if (identifier == null) identifiers.RemoveAt(i);
            else if (identifier.registry != null) Log.Warning("Scene", $"SceneObjectIdentifier {identifier} is already registered to {identifier.registry}, skipping.");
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
            else if (identifier.registry != this) Log.Warning("Scene", $"SceneObjectIdentifier {identifier} is not registered to {this}, skipping.");
            else identifier.SetRegistry(null);
        }
    }
}
