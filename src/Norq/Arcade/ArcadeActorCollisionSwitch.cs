using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Activates one of two objects and deactivates the other, depending on whether anything is in this object's trigger.</summary>
[Stored]
public sealed partial class ArcadeActorCollisionSwitch : Engine.Behaviour, ITriggerListener
{
    readonly HashSet<SceneObject> _collisions = [];

    public SceneObject? on, off;

    void ITriggerListener.OnEntered(Collider other, SceneObject otherObject)
    {
        _collisions.Add(otherObject);
        Switch(true);
    }

    void ITriggerListener.OnLeft(Collider other, SceneObject otherObject)
    {
        if (_collisions.Remove(otherObject) && _collisions.Count == 0) Switch(false);
    }

    protected override void OnCreate() => Switch(false);

    void Switch(bool isOn)
    {
        if (on != null) on.SetActive(isOn);
        if (off != null) off.SetActive(!isOn);
    }
}
