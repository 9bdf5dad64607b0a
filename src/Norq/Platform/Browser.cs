using Engine;

namespace Norq.PlatformServices;

/// <summary>A mark that templates may carry. It does nothing.</summary>
[Stored]
public sealed partial class Browser : Component;
