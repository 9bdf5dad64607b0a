using Engine.Entities;

namespace Norq;

/// <summary>Tag on the default entity, added when the framework starts. Some systems only run while the tag exists.</summary>
public struct FrameworkStarted : IComponent;
