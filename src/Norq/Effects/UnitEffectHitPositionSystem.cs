using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Finds out where shots land, and lets them follow whom they are for.</summary>
[InGroup<EffectSystemGroup>]
public sealed partial class UnitEffectHitPositionSystem : GameSystem
{
    public struct GetUnitEffectHitPoint : IComponent
    {
        public Entity tar;
        public bool rotateChildrenToTar;
    }

    /// <summary>While it is on, the points are to be found in the next update.</summary>
    public struct UpdateUnitEffectHitPoint : IComponent, IEnableable;

    public struct FollowUnitEffectHitPoint : IComponent, IEnableable
    {
        /// <summary>Where both stood when the points were asked for.</summary>
        public Vector3 lsource, ldestination;
    }

    public static void WithHitPosition(CommandBuffer commands, Entity fx, Entity tar, bool rotateChildrenToTar) { }
    public static void WithFollow(CommandBuffer commands, Entity fx) { }
    public static void SetFollowEnabled(CommandBuffer commands, Entity fx, bool enabled) { }
}

/// <summary>Whom a shot hits. Off until that is known.</summary>
public struct UnitEffectHitInfo : IComponent, IEnableable
{
    public Entity aim;
    public Vector3 aimCenterPos, source;
    public bool isShield;
    public float shieldScale;
}

/// <summary>One of the places where a shot may land, without and with a shield before it.</summary>
public struct UnitEffectHitPointBuffer : IBufferElement
{
    public Vector3 destination, shieldDestination;
}
