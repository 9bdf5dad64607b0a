using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>A unit whose health the game itself knows.</summary>
public partial struct ArcadeUnit : IComponent
{
    public struct Behaviour : IComponent
    {
        public float health;
        /// <summary>Above 0 it goes before that of its data.</summary>
        public float speed;
        public ArcadeUnitData data;

        public readonly float GetSpeed() => speed > 0 ? speed : data.speed;
    }

    public struct LookAtPos : IComponent
    {
        /// <summary>Zero for none.</summary>
        public Vector3 value;

        public readonly bool IsEnabled => value.sqrMagnitude > float.Epsilon;
    }

    public struct Energy : IComponent
    {
        public int value;
    }

    public struct Buff : IBufferElement
    {
        public enum Type
        {
            SPEED, ATTACK,
        }

        public Type type;
        /// <summary>Seconds left.</summary>
        public float times;
        /// <summary>A share that is added; below 0 for one that weakens.</summary>
        public float value;
    }

    /// <summary>What is seen of a buff.</summary>
    public struct BuffInstance : IBufferElement
    {
        public Buff.Type type;
        public bool lessThanZero;
        public Handle handle;
        /// <summary>1 while there is such a buff.</summary>
        public float time;
    }

    public static void AddBuffTemplatePath(ArcadeBattleEventType type, bool lessThanZero, string path) { }
    public static float GetHealthRatio(Entity leader) => 0;
    public static float GetHealth(Entity leader) => 0;
    public static float GetMemberHealthRatio(Entity member) => 0;
    public static float GetMemberHealth(Entity member) => 0;
    public static void SetMemberHealthRatio(Entity member, float ratio) { }
    public static void SetMinHealth(Entity entity, float value) { }
    public static int GetEnergy(Entity e) => 0;
    public static void SetEnergy(Entity e, int value) { }
    public static void Kill(Entity leader) { }
    public static void Merge(Entity leader, Entity fromLeader) { }
    public static void SetCustomSpeed(Entity e, float speed) { }
    public static void LookAt(Entity e, Vector3 position) { }
}

/// <summary>What arcade units have beside the rest.</summary>
public struct ArcadeUnitTraits : IArchetypeTrait
{
    public readonly Type[] GetComponents() =>
        [typeof(ArcadeUnit), typeof(ArcadeUnit.Behaviour), typeof(ArcadeUnit.LookAtPos), typeof(ArcadeUnit.Buff), typeof(ArcadeUnit.Energy), typeof(ArcadeUnit.BuffInstance)];
}
