using Engine.Entities;

namespace Norq;

/// <summary>
/// Stands on the default entity from the start of the framework on. Systems that need the framework run only while it exists.
/// </summary>
public struct FrameworkStarted : IComponent;
