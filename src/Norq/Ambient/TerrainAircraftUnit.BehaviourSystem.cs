using System;
using Engine;
using Engine.Entities;

namespace Norq;

public static partial class TerrainAircraftUnit
{
    /// <summary>Flies all aircraft on along their ways, and fades them where these end and where there is fighting.</summary>
    [InGroup<UnitSystemGroup>, After<Unit.FallbackSystem>, Before<Unit.StateMachineSystem>]
    public sealed partial class BehaviourSystem : GameSystem
    {
        Query _aircraft = null!, _fields = null!;

        protected override void OnCreate()
        {
            _fields = World.Query().All<BattleField, LocalTransform>().Build();
            _aircraft = World.Query().All<AircraftData, AircraftInfo, IsInBattleField>().All<LocalTransform, GPUAnimationColor>()
                .Present<Cooldown, SplineBlobComponent, LineLerpPath>().Build();
            RunWhileAny(_aircraft);
        }

        protected override void OnUpdate() => Dependency = _aircraft.ScheduleParallel(new Fly
        {
            deltaTime = DeltaTime, radii = _fields.ToComponents<BattleField>(Allocator.Temporary), centres = _fields.ToComponents<LocalTransform>(Allocator.Temporary),
        });

        struct Fly : IChunkJob
        {
            /// <summary>Of 255, each frame.</summary>
            const int FADE = 5;

            public NativeArray<BattleField> radii;
            public NativeArray<LocalTransform> centres;
            public float deltaTime;

            public readonly void Execute(in Chunk chunk)
            {
                ReadOnlySpan<AircraftData> aircraft = chunk.Read<AircraftData>();
                ReadOnlySpan<SplineBlobComponent> splines = chunk.Read<SplineBlobComponent>();
                ReadOnlySpan<LineLerpPath> lines = chunk.Read<LineLerpPath>();
                Span<AircraftInfo> infos = chunk.Write<AircraftInfo>();
                Span<Cooldown> rests = chunk.Write<Cooldown>();
                Span<IsInBattleField> fields = chunk.Write<IsInBattleField>();
                Span<LocalTransform> poses = chunk.Write<LocalTransform>();
                Span<GPUAnimationColor> colors = chunk.Write<GPUAnimationColor>();
                foreach (int i in chunk)
                {
                    ref readonly AircraftData data = ref aircraft[i];
                    ref AircraftInfo info = ref infos[i];
                    bool isInside = IsInField(poses[i].Position);
                    if (isInside != fields[i].value) (fields[i].value, fields[i].alpha) = (isInside, colors[i].value.a);

                    bool rested = chunk.IsEnabled<Cooldown>(i);
                    if (!rested)
                    {
                        if (Advance(data, ref info))
                        {
                            rests[i].value = data.mode == MoveMode.Loop ? 0 : data.spawneCD;
                            chunk.SetEnabled<Cooldown>(i, true);
                        }
                        if (chunk.IsEnabled<SplineBlobComponent>(i)) Follow(data, info, splines[i].value.Value, ref poses[i]);
                        else if (chunk.IsEnabled<LineLerpPath>(i)) Follow(data, info, lines[i], ref poses[i]);
                    }
                    Fade(data, info.t, ref fields[i], ref colors[i].value.a);
                    if (!rested || (rests[i].value -= deltaTime) > 0 || isInside) continue;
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

            /// <summary>True when a run has ended. Who stands has no place on a way.</summary>
            readonly bool Advance(in AircraftData data, ref AircraftInfo info)
            {
                float before = info.elapsedTime;
                info.elapsedTime += deltaTime;
                bool hasEnded = false;
                info.t = data.mode == MoveMode.Static ? float.NaN : SplineRide.Advance((SplineMoveMode)data.mode, data.duration, before, info.elapsedTime, out hasEnded);
                return hasEnded;
            }

            /// <summary>On the way back it looks back, and keeps to its own right side.</summary>
            static void Follow(in AircraftData data, in AircraftInfo info, NativeSplineBlob spline, ref LocalTransform pose)
            {
                spline.Evaluate(info.t, out Vector3 position, out Vector3 tangent);
                Quaternion rotation = SplineRide.Look(spline, info.t, tangent);
                if (data.mode == MoveMode.PingPong && SplineRide.IsOnWayBack(info.elapsedTime, data.duration)) rotation *= SplineRide.BACK;
                pose.Position = info.ltw.MultiplyPoint3x4(position + rotation * data.offset.xy());
                pose.Rotation = info.Turn * rotation;
            }

            static void Follow(in AircraftData data, in AircraftInfo info, in LineLerpPath line, ref LocalTransform pose)
            {
                Vector3 way = line.end - line.start;
                pose.Rotation = Quaternion.LookRotation(SplineRide.IsOnWayBack(info.elapsedTime, data.duration) ? -way : way);
                pose.Position = line.start + way * info.t + pose.Rotation * data.offset.xy();
            }

            static void Fade(in AircraftData data, float t, ref IsInBattleField field, ref byte alpha)
            {
                if (!field.inited)
                {
                    (field.inited, field.alpha, alpha) = (true, alpha, 0);
                    return;
                }
                field.alpha = (byte)(field.value ? Math.Max(field.alpha - FADE, 0) : Math.Min(field.alpha + FADE, 255));
                if (field.value) alpha = Math.Min(field.alpha, alpha);
                else if (data.mode != MoveMode.Loop || alpha != 255)
                {
                    float travelled = data.length * t, remaining = data.length - travelled, toEnd = remaining <= FADE_DISTANCE ? remaining : travelled;
                    alpha = toEnd <= FADE_DISTANCE ? (byte)Math.Min(Maths.Clamp01(toEnd / FADE_DISTANCE) * 255, field.alpha) : field.alpha;
                }
            }
        }
    }
}
