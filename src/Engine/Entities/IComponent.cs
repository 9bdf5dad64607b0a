namespace Engine.Entities;

/// <summary>
/// Data of an entity: a struct of unmanaged values, or an <see cref="IManagedComponent"/>. A struct without fields is a tag.
/// </summary>
public interface IComponent;

/// <summary>A component that is a class. Main thread only.</summary>
public interface IManagedComponent : IComponent;

/// <summary>An element of a list that an entity owns, see <see cref="Buffer{T}"/>.</summary>
public interface IBufferElement;

/// <summary>A component that can be disabled and enabled without a structural change. Enabled by default.</summary>
public interface IEnableable;

/// <summary>
/// A component that remains when its entity is destroyed, so that systems can still clean up.
/// The entity exists until the last such component is removed.
/// </summary>
public interface ICleanup;

/// <summary>
/// Marks an entity that others are copied from, see <see cref="World.Instantiate"/>.
/// Queries skip it unless they ask for this component.
/// </summary>
public struct Template : IComponent;

/// <summary>Marks the entity of a system. Queries skip it unless they ask for this component or include systems.</summary>
public struct SystemEntity : IComponent;

/// <summary>Marks a destroyed entity that still exists because of its cleanup components.</summary>
struct Dead : IComponent, ICleanup;
