/*
 * Declares small components for the entity tests, covering plain values, tags without fields,
 * buffer elements, managed classes, and enableable and cleanup types.
 */
using Engine.Entities;

namespace Engine.Tests.Entities;

public struct Position : IComponent { public Vector3 value; }
public struct Speed : IComponent { public float value; }
public struct Selected : IComponent;
public struct Height : IComponent, IEnableable { public float offset; }
public struct Stunned : IComponent, IEnableable;
public struct Member : IBufferElement { public Entity entity; public int slot; }
public struct Bound : IBufferElement, ICleanup { public Entity effect; }
/// <summary>
/// While a destroyed entity still has this, it continues to exist.
/// </summary>
public struct ViewState : IComponent, ICleanup { public Entity instance; }
public sealed class SceneLink : IManagedComponent { public string text = ""; }
public sealed class Gun : IManagedComponent, IEnableable { public int shots; }
