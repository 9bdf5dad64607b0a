using Engine;
using Engine.Entities;

namespace Norq;

// What scripts ask of units.
public partial struct Unit
{
    /// <summary>A number that is no animation ends the present one.</summary>
    public static void Play(Entity entity, UnitData.Animation animation, UnitData.AnimationMode mode = UnitData.AnimationMode.ONCE)
    {
        World world = Framework.DefaultWorld;
        world.Get<StateMachine>(entity).Animate(ref world.Get<Animator>(entity), animation, mode);
    }

    public static void Stop(Entity entity) { }
    public static void Sprint(Entity entity) { }
    public static void PlayEffect(Entity entity, UnitData.Animation animation) { }
    public static void SetPositionAndRotation(Entity member, Vector3 position, Quaternion rotation) { }
    public static void SetAltitude(Entity entity, float offset) { }
    public static void SetAltitudeEnalbled(Entity member, bool enabled) { }
    public static void SetPriority(Entity entity, byte value) { }
    public static bool HasTarget(Entity entity) => false;
    public static bool IsAlive(Entity entity) => false;
}
