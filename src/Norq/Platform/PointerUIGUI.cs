using Engine;

namespace Norq.PlatformServices;

/// <summary>A marker without any function. It exists because templates may contain it.</summary>
[Stored]
public sealed partial class PointerUIGUI : Component;
