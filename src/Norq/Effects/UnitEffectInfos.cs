using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Whether an effect follows its unit all the time, for one frame, or not at all.</summary>
public enum UnitEffectTranslateType
{
    Follow, FollowOneFrame, None,
}

/// <summary>How an attack reaches its target.</summary>
public enum BulletType
{
    Bullet, Projectile, Laser, Tracker,
}

/// <summary>An effect on a unit: its timing, and the bones that its parts are attached to.</summary>
[Stored]
public sealed partial class UnitEffectInfo
{
    public float delay, duration;
    public UnitEffectTranslateType type;
    public List<UnitEffectNodeInfo> nodes = [];
}

[Stored]
public partial struct UnitEffectNodeInfo
{
    public SceneObject? node;
    public string bonePath = "";
    /// <summary>The node's matrix relative to its bone, and relative to the unit. The latter is used if the node follows no bone.</summary>
    public Matrix4x4 localToParent = Matrix4x4.identity, localToRoot = Matrix4x4.identity;
    public int mesh;
    public bool ignoreScale;

    public UnitEffectNodeInfo() { }
}

[Stored]
public sealed partial class UnitEffectAtkSourceInfo
{
    /// <summary>Parts that are placed flat on the ground.</summary>
    public List<SceneObject> atPlaneSceneObjects = [];
}

[Stored]
public sealed partial class UnitEffectAtkHitInfo
{
    public float altitudeThreshold = 0.4f;
    public List<SceneObject> atPlaneSceneObjects = [], lookSourceSceneObjects = [], shieldParts = [];
    public bool hitApplyRotation;
}

[Stored]
public sealed partial class UnitEffectAtkBulletInfo
{
    public float flyTime;
    public List<UnitEffectAtkBulletNode> nodes = [];
}

[Stored]
public sealed partial class UnitEffectAtkProjectileInfo
{
    public ProjectilePhysics physics;
    public ProjectileCurve[] curves = [];
    public List<SceneObject> hideImmediatelyWhenHited = [];
}

[Stored]
public sealed partial class UnitEffectAtkLaserInfo
{
    public LaserConfiguration config;
    public List<LineRenderer> lines = [];
    public List<SceneObject> hideWhenFadeout = [];
}

[Stored]
public sealed partial class UnitEffectAtkTrackerInfo
{
    public TrackerConfiguration config;
    public List<SceneObject> hideImmediatelyWhenHited = [];
}

[Stored]
public partial struct ProjectilePhysics
{
    public float velocity, accelerated;
    /// <summary>Whether projectiles are rotated to face their direction of flight.</summary>
    public bool lookAt;
    public float minRandomRotateAngel, maxRandomRotateAngel;
}

[Stored]
public partial struct LaserConfiguration
{
    public float lightSpeed, traceSpeed;
    public bool useFadeOutAnima;
    public float fadeOutAnimaTime;
}

[Stored]
public partial struct TrackerConfiguration
{
    public Vector3 forward;
    public float velocity, turnVelocity, deviationAmount, deviationSpeed;
}
