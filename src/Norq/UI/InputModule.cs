using Engine;
using Engine.EventSystems;

namespace Norq;

/// <summary>The game's pointer input, which also finds the object under a pointer.</summary>
[Stored]
public partial class InputModule : PointerInput
{
    public SceneObject? GetSceneObjectUnderPointer(int pointerId = Pointer.MOUSE)
    {
        SceneObject? found = GetLast(pointerId)?.hit.sceneObject;
        return found == null ? null : found;
    }
}
