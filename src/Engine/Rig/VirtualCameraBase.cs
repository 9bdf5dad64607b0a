using Engine;

namespace Rig;

/// <summary>A place from where a camera may look. The one with the highest priority is shown.</summary>
[Stored]
public abstract partial class VirtualCameraBase : Behaviour
{
    public int m_Priority = 10;
    public int Priority { get => m_Priority; set => m_Priority = value; }

    public void AddExtension(Extension? extension) { }
    public void RemoveExtension(Extension? extension) { }
}
