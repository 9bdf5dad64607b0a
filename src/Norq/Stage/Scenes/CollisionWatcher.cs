using System;
using Engine;

namespace Norq;

/// <summary>Notifies scripts when objects enter or leave the trigger on the same object.</summary>
[Stored]
public sealed partial class CollisionWatcher : Engine.Behaviour, ITriggerListener
{
    [NotStored] public Action<SceneObject>? OnCollisionEnter, OnCollisionExit;

    void ITriggerListener.OnEntered(Collider other, SceneObject otherObject) => OnCollisionEnter?.Invoke(otherObject);
    void ITriggerListener.OnLeft(Collider other, SceneObject otherObject) => OnCollisionExit?.Invoke(otherObject);

    protected override void OnDestroy() => OnCollisionEnter = OnCollisionExit = null;
}
