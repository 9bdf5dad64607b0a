namespace Engine.Entities;

/// <summary>Data of an entity: a struct of plain values. Without fields it is a tag and takes no room.</summary>
public interface IComponent;

/// <summary>A component that is an object, for the main thread only.</summary>
public interface IManagedComponent : IComponent;

/// <summary>An element of a list that an entity owns, see <see cref="Buffer{T}"/>.</summary>
public interface IBufferElement;

/// <summary>Can be switched off and on, which costs next to nothing. It starts switched on.</summary>
public interface IEnableable;

/// <summary>Outlives its entity: a destroyed one keeps just these until they are removed, so that their owner can clean up.</summary>
public interface ICleanup;

/// <summary>
/// Marks an entity that others are made from, see <see cref="World.Instantiate"/>.
/// Queries skip it unless they name this.
/// </summary>
public struct Template : IComponent;

/// <summary>Marks the entity of a system. Queries skip it unless they name this or ask for systems.</summary>
public struct SystemEntity : IComponent;

/// <summary>Marks a destroyed entity that is kept by cleanup components.</summary>
struct Dead : IComponent, ICleanup;
