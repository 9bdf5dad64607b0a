using System;
using Engine;

namespace Norq;

/// <summary>Tells scripts what comes into the trigger on its object, and what leaves it.</summary>
[Stored]
public sealed partial class CollisionWatcher : Engine.Behaviour, ITriggerListener
{
    [NotStored] public Action<SceneObject>? OnCollisionEnter, OnCollisionExit;

    void ITriggerListener.OnEntered(Collider other, SceneObject otherObject) => OnCollisionEnter?.Invoke(otherObject);
    void ITriggerListener.OnLeft(Collider other, SceneObject otherObject) => OnCollisionExit?.Invoke(otherObject);

    protected override void OnDestroy() => OnCollisionEnter = OnCollisionExit = null;
}
