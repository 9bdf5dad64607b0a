namespace Engine.Entities;

/// <summary>Data of an entity: a struct of unmanaged values. Without fields it is a tag and takes no memory.</summary>
public interface IComponent;

/// <summary>A component that is a class. Main thread only.</summary>
public interface IManagedComponent : IComponent;

/// <summary>An element of a list that an entity owns, see <see cref="Buffer{T}"/>.</summary>
public interface IBufferElement;

/// <summary>A component that can be disabled and enabled, which costs next to nothing. It is enabled at first.</summary>
public interface IEnableable;

/// <summary>
/// A component that outlives its entity: a destroyed entity keeps only these until they are removed, so that their owner can clean up.
/// </summary>
public interface ICleanup;

/// <summary>
/// Marks an entity that others are copied from, see <see cref="World.Instantiate"/>.
/// Queries skip it unless they name this component.
/// </summary>
public struct Template : IComponent;

/// <summary>Marks the entity of a system. Queries skip it unless they name this component or include systems.</summary>
public struct SystemEntity : IComponent;

/// <summary>Marks a destroyed entity that still exists because of its cleanup components.</summary>
struct Dead : IComponent, ICleanup;
