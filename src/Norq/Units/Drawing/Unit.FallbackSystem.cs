/*
 * Decides in each update which visible units show their model, attack effects and persistent
 * effects, within the budgets of the current quality level. Collect runs in parallel, hides
 * everything and fills two arrays that share an index: sort keys and candidates. Choose then runs
 * as a single job, sorts the visible units and clears hiding bits from the highest priority down.
 * It must follow Collect, because it reads those arrays and edits the masks that Collect has
 * reset.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public partial struct Unit
{
    /// <summary>Which parts and effects of a unit are hidden in this frame.</summary>
    public struct Fallback : IComponent
    {
        [Flags]
        public enum CullMask : byte
        {
            /// <summary>
            /// ALL also sets bits that have no name here. Once Choose has shown all three parts of
            /// a unit, its mask is 255 - 1 - 2 - 128 = 124, so test single bits instead of
            /// comparing with NONE.
            /// </summary>
            NONE = 0, MODEL = 1, ATTACK_EFFECT = 2, EFFECT = 128, ALL = 255,
        }

        public CullMask mask;

        public bool CullModel { readonly get => Has(CullMask.MODEL); set => Set(CullMask.MODEL, value); }
        public bool CullAttackEffect { readonly get => Has(CullMask.ATTACK_EFFECT); set => Set(CullMask.ATTACK_EFFECT, value); }
        /// <summary>Whether the persistent effect and the death effect are hidden.</summary>
        public bool CullEffect { readonly get => Has(CullMask.EFFECT); set => Set(CullMask.EFFECT, value); }

        readonly bool Has(CullMask bit) => (mask & bit) != 0;
        void Set(CullMask bit, bool isOn) => mask = isOn ? mask | bit : mask & ~bit;
    }

    /// <summary>Distributes the device's drawing budget among the visible units, by priority.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class FallbackSystem : GameSystem
    {
        const int ATTACK_EFFECTS_PER_UNIT = 3;
        /// <summary>A unit's persistent effect and death effect are hidden while its alpha is below this value.</summary>
        const int FADED = 128;

        Query _units = null!;
        CameraSystem _camera = null!;

        protected override void OnCreate()
        {
            _camera = World.System<CameraSystem>();
            _units = World.Query().All<LocalTransform, Visibility, EffectContainer, Unit, Fallback>().All<Priority>().Build();
            RunWhile<FrameworkStarted>();
        }

        protected override void OnUpdate()
        {
            AdaptiveQuality.DetailsLevelSettings budgets = default;
            // Without quality settings all budgets are 0, so Choose returns early and the units
            // stay hidden.
            if (Framework.AdaptiveQuality?.TryGetDetailsLevelSettings(_camera.Lod, out budgets) != true) budgets = default;
            int count = _units.Count;
            // The arrays start with arbitrary content. Collect writes a key for every unit but a
            // candidate only for visible ones, so a candidate may be read only if its key isn't
            // INVISIBLE.
            var sortKeys = new NativeArray<ulong>(count, Allocator.Temporary, clear: false);
            var candidates = new NativeArray<Candidate>(count, Allocator.Temporary, clear: false);
            Dependency = _units.ScheduleParallel(new Collect { sortKeys = sortKeys, candidates = candidates }, Dependency);
            Dependency = new Choose
            {
                entities = World.Entities, sortKeys = sortKeys, candidates = candidates,
                maxModels = budgets.maxUnitMeshes,
                maxAttackEffects = ATTACK_EFFECTS_PER_UNIT * budgets.maxUnitAttackEffects,
                maxPersistentEffects = budgets.maxUnitPersistentEffects,
            }.Schedule(Dependency);
        }

        struct Candidate
        {
            public Entity unit;
            /// <summary>Number of the unit's active effects, without the persistent one.</summary>
            public int effects;
        }

        /// <summary>Marks all units as hidden, and collects those in view. <see cref="Choose"/> then shows some of them.</summary>
        struct Collect : IChunkJob
        {
            public const ulong INVISIBLE = ulong.MaxValue;

            public NativeArray<ulong> sortKeys;
            public NativeArray<Candidate> candidates;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<Entity> entities = chunk.Entities;
                ReadOnlySpan<Visibility> visible = chunk.Read<Visibility>();
                ReadOnlySpan<Priority> priorities = chunk.Read<Priority>();
                Span<Fallback> fallbacks = chunk.Write<Fallback>();
                // Each chunk fills its own range of the shared arrays from here on, so next has to
                // advance for invisible units, too.
                int next = chunk.FirstIndex;
                foreach (int i in chunk)
                {
                    fallbacks[i].mask = Fallback.CullMask.ALL;
                    // Ascending order puts high priorities first: priority 200 gives 55 in the
                    // upper half, priority 10 gives 245. The entity's index in the lower half
                    // settles ties the same way in each frame. Even 255 in the upper half keeps
                    // the key below INVISIBLE.
                    sortKeys[next] = visible[i].value
                        ? (ulong)(byte.MaxValue - priorities[i].value) << 32 | (uint)entities[i].Index : INVISIBLE;
                    if (visible[i].value)
                        candidates[next] = new Candidate { unit = entities[i], effects = CountEffects(chunk.Buffer<EffectContainer>(i)) };
                    next++;
                }
            }

            static int CountEffects(Buffer<EffectContainer> effects)
            {
                int count = 0;
                foreach (ref EffectContainer effect in effects)
                    if (effect.id != EFFECT_PERSISTENT) count++;
                return count;
            }
        }

        /// <summary>
        /// Shows models and effects, beginning with the units of the highest priority, until the budgets are used up. Budgets can be
        /// slightly exceeded.
        /// </summary>
        struct Choose : IJob
        {
            public EntityRows entities;
            public NativeArray<ulong> sortKeys;
            public NativeArray<Candidate> candidates;
            public int maxModels, maxAttackEffects, maxPersistentEffects;

            public readonly void Execute()
            {
                int visibleCount = 0;
                for (int i = 0; i < sortKeys.Length; i++)
                    if (sortKeys[i] != Collect.INVISIBLE)
                    {
                        // Moves visible units to the front. visibleCount never exceeds i, so no
                        // unread entry is overwritten.
                        sortKeys[visibleCount] = sortKeys[i];
                        candidates[visibleCount++] = candidates[i];
                    }
                int count = Math.Min(Math.Max(Math.Max(maxModels, maxAttackEffects), maxPersistentEffects), visibleCount);
                if (count <= 0) return;
                sortKeys.AsSpan()[..visibleCount].Sort(candidates.AsSpan()[..visibleCount]);
                int effects = 0;
                // With maxModels at 10, a larger budget for attack effects and enough units, ranks
                // 0 to 10 pass, which makes 11 models. Units after the last rank keep the mask
                // from Collect.
                for (int rank = 0; rank < count && rank <= maxModels; rank++)
                {
                    EntityRow unit = entities[candidates[rank].unit];
                    unit.TryGet(out GPUAnimationColor color);
                    ref Fallback fallback = ref unit.Get<Fallback>();
                    fallback.CullModel = false;
                    // The sum covers only units of higher priority, so the unit that crosses the
                    // limit still shows its own effects. With a limit of 6 and 4 effects per unit,
                    // the sums are 0, 4 and 8: the third unit is the first to hide them.
                    fallback.CullAttackEffect = effects > maxAttackEffects;
                    fallback.CullEffect = rank > maxPersistentEffects || color.value.a < FADED;
                    effects += candidates[rank].effects;
                }
            }
        }
    }
}
