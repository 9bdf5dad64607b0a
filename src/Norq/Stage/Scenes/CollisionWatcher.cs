using System;
using Engine;

namespace Norq;

/// <summary>Notifies scripts when a trigger contact of its object begins or ends.</summary>
[Stored]
public sealed partial class CollisionWatcher : Engine.Behaviour, ITriggerListener
{
    [NotStored] public Action<SceneObject>? OnCollisionEnter, OnCollisionExit;

    void ITriggerListener.OnEntered(Collider other, SceneObject otherObject) => OnCollisionEnter?.Invoke(otherObject);
    void ITriggerListener.OnLeft(Collider other, SceneObject otherObject) => OnCollisionExit?.Invoke(otherObject);

    protected override void OnDestroy() => OnCollisionEnter = OnCollisionExit = null;
}
