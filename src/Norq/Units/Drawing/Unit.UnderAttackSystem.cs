/*
 * Colours units by the time since their last hit, fading linearly from the tint to the plain
 * colour over UNDER_ATTACK_TINT_TIME. A parallel job recalculates the colour from UnderAttack.time
 * on every update, so a newer time restarts the fade. Red, green and blue values set elsewhere are
 * overwritten, even for units that were never hit.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    public struct UnderAttack : IComponent
    {
        /// <summary>World time in seconds of the last hit that started a tint; 0 before the first hit.</summary>
        public float time;
    }

    /// <summary>Tints units after a hit. Keeps their alpha, which other systems control.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class UnderAttackSystem : GameSystem
    {
        public static readonly Color32 UNDER_ATTACK_TINT_COLOR = new(85, 0, 0, 255), UNDER_ATTACK_COLOR = new(0, 0, 0, 255);

        Query _units = null!;

        protected override void OnCreate() => _units = World.Query().All<UnderAttack, GPUAnimationColor>().Build();

        protected override void OnUpdate() =>
            Dependency = _units.ScheduleParallel(new UpdateUnderAttack { now = (float)World.ElapsedTime });

        struct UpdateUnderAttack : IChunkJob
        {
            public float now;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<UnderAttack> hits = chunk.Read<UnderAttack>();
                Span<GPUAnimationColor> colors = chunk.Write<GPUAnimationColor>();
                foreach (int i in chunk)
                {
                    float elapsed = hits[i].time > 0 ? (now - hits[i].time) / UNDER_ATTACK_TINT_TIME : 1;
                    // A hit time later than now gives a negative value, which counts as 0. Mix
                    // relies on a weight from 0 to 1 to stay between its two colours.
                    float progress = elapsed < 1 ? Math.Max(elapsed, 0) : 1;
                    // The difference can be negative: from 85 to 0 at weight 0.5 gives 42.5, which
                    // the cast cuts to 42.
                    static byte Mix(byte tint, byte plain, float weight) => (byte)(tint + (plain - tint) * weight);
                    Color32 tint = UNDER_ATTACK_TINT_COLOR;
                    Color32 plain = UNDER_ATTACK_COLOR;
                    colors[i].value = new Color32(
                        Mix(tint.r, plain.r, progress), Mix(tint.g, plain.g, progress), Mix(tint.b, plain.b, progress), colors[i].value.a);
                }
            }
        }
    }
}
