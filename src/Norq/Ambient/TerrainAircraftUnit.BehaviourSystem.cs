/*
 * Drives the flight of decorative aircraft with three chained jobs per update. Fly advances each
 * aircraft's clock, turns it into the progress t, handles pauses through the enabled state of
 * Cooldown, and sets the alpha. FollowSpline and FollowLine then turn t into a pose, and leave
 * pausing aircraft where they are. AircraftInfo carries the results from job to job. Static
 * aircraft match neither path query, because Create enables neither path component for them, so
 * they keep the pose from their creation.
 */
using System;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class TerrainAircraftUnit
{
    /// <summary>Moves aircraft along their paths, and fades them in and out.</summary>
    [InGroup<UnitSystemGroup>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        Query _aircraft = null!, _onSplines = null!, _onLines = null!, _fields = null!;

        protected override void OnCreate()
        {
            _fields = World.Query().All<BattleField, LocalTransform>().Build();
            // Cooldown only has to be present, because its enabled state tells pausing aircraft
            // from flying ones, and Fly must process both.
            _aircraft = World.Query().All<AircraftData, AircraftInfo, IsInBattleField>()
                .All<LocalTransform, GPUAnimationColor>().Present<Cooldown>().Build();
            // Every aircraft has both path components, so it is their enabled state that decides
            // which of the next two queries it matches.
            _onSplines = World.Query().All<AircraftData, AircraftInfo, SplineBlobComponent>().All<LocalTransform>().Build();
            _onLines = World.Query().All<AircraftData, AircraftInfo, LineLerpPath>().All<LocalTransform>().Build();
            RunWhileAny(_aircraft);
        }

        protected override void OnUpdate()
        {
            Dependency = _aircraft.Schedule(new Fly
            {
                deltaTime = DeltaTime,
                radii = _fields.ToComponents<BattleField>(Allocator.Temporary),
                centres = _fields.ToComponents<LocalTransform>(Allocator.Temporary),
            });
            // Both path jobs must wait for Fly, which writes the t, elapsedTime and IsFlying that
            // they read.
            Dependency = _onSplines.Schedule(new FollowSpline(), Dependency);
            Dependency = _onLines.Schedule(new FollowLine(), Dependency);
        }

        /// <summary>Updates the aircraft's progress on their paths, their pauses at the ends of the paths, and their alpha.</summary>
        struct Fly : IChunkJob
        {
            /// <summary>Change of <see cref="IsInBattleField.alpha"/> per frame.</summary>
            const int FADE = 5;

            /// <summary>
            /// Both arrays come from the same query, so an index means the same battle field in
            /// each.
            /// </summary>
            public NativeArray<BattleField> radii;
            public NativeArray<LocalTransform> centres;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<AircraftData> aircraft = chunk.Read<AircraftData>();
                ReadOnlySpan<LocalTransform> poses = chunk.Read<LocalTransform>();
                Span<AircraftInfo> infos = chunk.Write<AircraftInfo>();
                Span<Cooldown> rests = chunk.Write<Cooldown>();
                Span<IsInBattleField> fields = chunk.Write<IsInBattleField>();
                Span<GPUAnimationColor> colors = chunk.Write<GPUAnimationColor>();
                foreach (int i in chunk)
                {
                    ref readonly AircraftData data = ref aircraft[i];
                    ref AircraftInfo info = ref infos[i];
                    // The path jobs run after this one, so this tests the position from the
                    // previous update.
                    bool isInside = IsInField(poses[i].Position);
                    // On entering or leaving, the limit restarts from the alpha now shown. Near a
                    // path end, the limit may be 255 while only 100 is shown; the first 31 updates
                    // of a fade from 255 would then change nothing.
                    if (isInside != fields[i].value)
                    {
                        fields[i].value = isInside;
                        fields[i].alpha = colors[i].value.a;
                    }

                    // Must be read before Cooldown is enabled below: in the update that reaches an
                    // end, IsFlying stays true, so the path jobs still move the aircraft there.
                    info.IsFlying = !chunk.IsEnabled<Cooldown>(i);
                    if (info.IsFlying && Advance(data, ref info))
                    {
                        rests[i].value = data.mode == MoveMode.Loop ? 0 : data.spawneCD;
                        chunk.SetEnabled<Cooldown>(i, true);
                    }
                    Fade(data, info.t, ref fields[i], ref colors[i].value.a);
                    // Flying aircraft skip the countdown, even if their pause has just begun. A
                    // pause ends only when its time is used up and the aircraft is outside the
                    // battle fields. In a loop, the rest of 0 still costs one update without
                    // movement.
                    if (info.IsFlying || (rests[i].value -= deltaTime) > 0 || isInside) continue;
                    // The other modes keep their elapsed time, which already lies in the next lap
                    // or trip.
                    if (data.mode == MoveMode.Once) info.t = info.elapsedTime = 0;
                    chunk.SetEnabled<Cooldown>(i, false);
                }
            }

            readonly bool IsInField(Vector3 position)
            {
                for (int i = 0; i < radii.Length; i++)
                    if (radii[i].radius > (centres[i].Position - position).magnitude) return true;
                return false;
            }

            /// <summary>Advances the aircraft on its path. Returns whether it has reached an end of the path.</summary>
            readonly bool Advance(in AircraftData data, ref AircraftInfo info)
            {
                bool hasEnded = false;
                // The cast relies on the first three modes having equal values in both enums;
                // Static has no counterpart. NaN makes the distance comparisons in Fade false, so
                // static aircraft simply get the limit as alpha. With t = 0 and their length of 0,
                // they would stay invisible.
                info.t = data.mode == MoveMode.Static ? float.NaN
                    : SplineRide.Advance((SplineMoveMode)data.mode, data.duration, ref info.elapsedTime, deltaTime, out hasEnded);
                return hasEnded;
            }

            static void Fade(in AircraftData data, float t, ref IsInBattleField field, ref byte alpha)
            {
                // The first update only stores the initial alpha as the limit and hides the
                // aircraft, since those on a path get their first real pose later in this update.
                if (!field.inited)
                {
                    field.inited = true;
                    field.alpha = alpha;
                    alpha = 0;
                    return;
                }
                // A full fade takes 51 updates. Clamping before the cast keeps the byte from
                // wrapping around.
                field.alpha = (byte)(field.value ? Math.Max(field.alpha - FADE, 0) : Math.Min(field.alpha + FADE, 255));
                // In a field, alpha can only fall. Outside, a fully opaque aircraft in a loop
                // skips the fade at the path ends, so it passes from end to start without
                // blinking.
                if (field.value) alpha = Math.Min(field.alpha, alpha);
                else if (data.mode != MoveMode.Loop || alpha != 255)
                {
                    // With length 8 and t = 0.96875, 0.25 remains, which is half of FADE_DISTANCE,
                    // so alpha is at most 127.
                    float travelled = data.length * t, remaining = data.length - travelled;
                    float toEnd = remaining <= FADE_DISTANCE ? remaining : travelled;
                    alpha = toEnd <= FADE_DISTANCE ? (byte)Math.Min(Maths.Clamp01(toEnd / FADE_DISTANCE) * 255, field.alpha) : field.alpha;
                }
            }
        }

        /// <summary>
        /// Executes each step for all aircraft of a chunk before the next step.
        /// Processing one aircraft after the other took twice as long.
        /// </summary>
        struct FollowSpline : IChunkJob
        {
            public readonly void Execute(in Chunk chunk)
            {
                // The order matters: Turn needs the tangent from Find, and until Place has run,
                // the pose is in the spline's space.
                Find(chunk);
                Turn(chunk);
                Place(chunk);
            }

            static void Find(in Chunk chunk)
            {
                ReadOnlySpan<SplineBlobComponent> splines = chunk.Read<SplineBlobComponent>();
                Span<AircraftInfo> infos = chunk.Write<AircraftInfo>();
                Span<LocalTransform> poses = chunk.Write<LocalTransform>();
                Blob<NativeSplineBlob> last = default;
                SplineTables tables = default;
                foreach (int i in chunk)
                {
                    ref AircraftInfo info = ref infos[i];
                    if (!info.IsFlying) continue;
                    // Neighbours often share a spline, so the tables are fetched again only when
                    // the blob changes.
                    if (splines[i].value != last) tables = (last = splines[i].value).Value.Tables;
                    tables.Evaluate(info.t, out poses[i].Position, out info.Tangent);
                }
            }

            /// <summary>Makes aircraft face the direction in which they fly along the spline.</summary>
            static void Turn(in Chunk chunk)
            {
                ReadOnlySpan<AircraftData> aircraft = chunk.Read<AircraftData>();
                ReadOnlySpan<AircraftInfo> infos = chunk.Read<AircraftInfo>();
                ReadOnlySpan<SplineBlobComponent> splines = chunk.Read<SplineBlobComponent>();
                Span<LocalTransform> poses = chunk.Write<LocalTransform>();
                foreach (int i in chunk)
                {
                    ref readonly AircraftInfo info = ref infos[i];
                    if (!info.IsFlying) continue;
                    poses[i].Rotation = SplineRide.Look(splines[i], info.t, info.Tangent);
                    // The tangent points towards the end of the spline even when t decreases. With
                    // a duration of 4 and 5 seconds elapsed, the aircraft is on its second,
                    // backward trip.
                    if (aircraft[i].mode == MoveMode.PingPong && SplineRide.IsOnWayBack(info.elapsedTime, aircraft[i].duration))
                        poses[i].Rotation *= SplineRide.BACK;
                }
            }

            /// <summary>
            /// Moves aircraft away from the spline by their offsets, then converts their positions and rotations to world space.
            /// </summary>
            static void Place(in Chunk chunk)
            {
                ReadOnlySpan<AircraftData> aircraft = chunk.Read<AircraftData>();
                ReadOnlySpan<AircraftInfo> infos = chunk.Read<AircraftInfo>();
                Span<LocalTransform> poses = chunk.Write<LocalTransform>();
                foreach (int i in chunk)
                {
                    ref readonly AircraftInfo info = ref infos[i];
                    if (!info.IsFlying) continue;
                    ref LocalTransform pose = ref poses[i];
                    // Needs the rotation before the next line converts it. The matrix also scales
                    // the offset, because it is added first.
                    pose.Position = info.ltw.MultiplyPoint3x4(pose.Position + pose.Rotation * aircraft[i].offset.xy());
                    pose.Rotation = info.Turn * pose.Rotation;
                }
            }
        }

        /// <summary>
        /// Works in world space, so it ignores ltw. Create enables LineLerpPath only if start and
        /// end differ, so the line has a direction.
        /// </summary>
        struct FollowLine : IChunkJob
        {
            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<AircraftData> aircraft = chunk.Read<AircraftData>();
                ReadOnlySpan<AircraftInfo> infos = chunk.Read<AircraftInfo>();
                ReadOnlySpan<LineLerpPath> lines = chunk.Read<LineLerpPath>();
                Span<LocalTransform> poses = chunk.Write<LocalTransform>();
                foreach (int i in chunk)
                {
                    if (!infos[i].IsFlying) continue;
                    Vector3 line = lines[i].end - lines[i].start;
                    ref LocalTransform pose = ref poses[i];
                    bool isOnWayBack = SplineRide.IsOnWayBack(infos[i].elapsedTime, aircraft[i].duration);
                    pose.Rotation = Quaternion.LookRotation(isOnWayBack ? -line : line);
                    // The offset turns with the aircraft, so it flies back on the other side of
                    // the line.
                    pose.Position = lines[i].start + line * infos[i].t + pose.Rotation * aircraft[i].offset.xy();
                }
            }
        }
    }
}
