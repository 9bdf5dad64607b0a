using System;
using Engine;

namespace Norq.Arcade;

/// <summary>Tells all directors of a label.</summary>
public sealed class FireEventAction
{
    public static Action<SceneObject>? OnFire;
}
