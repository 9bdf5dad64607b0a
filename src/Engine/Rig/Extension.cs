using Engine;

namespace Rig;

/// <summary>The steps in which a virtual camera's view is made.</summary>
public enum Stage
{
    Body, Aim, Noise, Finalize,
}

/// <summary>Changes the view of the virtual camera beside it.</summary>
[Stored]
public abstract partial class Extension : Behaviour;
