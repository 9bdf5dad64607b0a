using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Animates units on the graphics card.</summary>
[InGroup<PresentationGroup>]
public sealed partial class GPUAnimationSystem : GameSystem
{
    Handle<AssetLabel> _fallback;

    /// <summary>The animation of units whose own isn't there.</summary>
    public void SetFallbackResource(Handle<AssetLabel> label) => _fallback = label;

    /// <summary>The bone in the pose that the controller plays.</summary>
    public static Matrix4x4 BlendAnimationMatrix(UnitAnimatorBlob animator, in GPUAnimationController controller, int bone) => Matrix4x4.identity;
}
