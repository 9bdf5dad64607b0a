using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>The animation that a unit shall play. Without one its clip follows what it does.</summary>
    public struct Animator : IComponent
    {
        public const float RUN_ROLL_MAX_DEGREE = 45;

        public UnitData.Animation animation;
        public UnitData.AnimationMode mode;
        /// <summary>Asked for and not begun yet.</summary>
        public bool transition;

        public readonly bool IsDone => mode == UnitData.AnimationMode.NONE;

        public void Run(UnitData.Animation next, UnitData.AnimationMode how)
        {
            animation = next;
            mode = how;
            transition = true;
        }

        public void Reset()
        {
            mode = UnitData.AnimationMode.NONE;
            transition = false;
        }
    }

    /// <summary>Turns what units do into clips.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class AnimatorSystem : GameSystem;
}
