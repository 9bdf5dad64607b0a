using Engine;

namespace Rig;

/// <summary>Beside a camera: shows through it what the first of the virtual cameras sees.</summary>
[Stored]
public sealed partial class Brain : Behaviour
{
    /// <summary>The one that is shown, null for none.</summary>
    public VirtualCameraBase? ActiveVirtualCamera => null;

    /// <summary>One frame of all that are on.</summary>
    internal static void AdvanceAll() { }
    internal static void ResetAll() { }
}
