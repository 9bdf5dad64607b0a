using Engine.Entities;

namespace Norq;

/// <summary>
/// Tag on the default entity, added when the framework starts. Systems that need the framework run only while the tag exists.
/// </summary>
public struct FrameworkStarted : IComponent;
