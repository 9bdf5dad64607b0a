using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

// Registers objects that AllocAsync has created, and removes destroyed objects and templates from the pool's dictionaries. Of these, only a
// few entries are checked per frame.
public sealed partial class SceneObjectPool
{
    public const int REFERENCES_VALIDATION_PER_FRAME = 16;

    readonly List<int> _instanceCursors = [], _cursors = [];

    protected override void OnUpdate()
    {
        for (int i = _instantiations.Count - 1; i >= 0; i--)
        {
            (int template, InstantiateOperation<SceneObject> operation) = _instantiations[i];
            if (!operation.isDone) continue;
            _instantiations.RemoveAt(i);
            foreach (SceneObject? made in operation.result)
                if (made != null) _instances[made!.instanceId] = new InUse(template, new(made));
        }

        if (_instanceCursors.Count == 0) _instanceCursors.AddRange(_instances.Keys);
        for (int i = 0; i < REFERENCES_VALIDATION_PER_FRAME && TryPop(_instanceCursors, out int id); i++)
            if (_instances.TryGetValue(id, out InUse use) && IsGone(use.Reference)) _instances.Remove(id);

        if (_cursors.Count == 0) _cursors.AddRange(_pools.Keys);
        for (int i = 0; i < REFERENCES_VALIDATION_PER_FRAME && TryPop(_cursors, out int id); i++)
            if (_pools.TryGetValue(id, out Pool? pool) && IsGone(pool.Template)) Forget(id);
    }

    static bool TryPop(List<int> ids, out int id)
    {
        id = ids.Count > 0 ? ids[^1] : 0;
        if (ids.Count == 0) return false;
        ids.RemoveAt(ids.Count - 1);
        return true;
    }

    static bool IsGone(WeakReference<SceneObject> reference) => !reference.TryGetTarget(out SceneObject? target) || target == null;
}
