using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Shows on units, and on all members of groups, which buffs they have.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class BuffEffectSystem : GameSystem
{
    public static bool TryCreate(string? effectPath, Entity target, out Handle handle)
    {
        handle = Handle.INVALID;
        return false;
    }

    public static void Remove(Handle handle) { }
    public static void RemoveAll(Entity target) { }

    public Handle Create(string? effectPath, Entity target) => Handle.INVALID;
    public void RemoveHandle(Handle handle) { }
    public void RemoveAllHandle(Entity unitGroup) { }
}
