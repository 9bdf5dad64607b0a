using System;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Advances the clips of units, and draws the visible units. Shaders calculate the poses from a record for each unit or turret.
/// </summary>
[InGroup<PresentationGroup>]
public sealed partial class GPUAnimationSystem : GameSystem
{
    /// <summary>Maximum number of units and turrets per draw call.</summary>
    public const int MAX_BATCH_SIZE = 512;
    /// <summary>Maximum duration of a transition between clips, in seconds.</summary>
    public const float TRANSITION_DURATION = 0.25f;
    /// <summary>Clip times stay below this, because larger floats are less precise.</summary>
    const float LONGEST_TIME = 2048;

    internal readonly UnitRecords records = new();
    Query _drawn = null!, _playing = null!, _fading = null!;
    AssetHandleSystem _assets = null!;
    Handle<AssetLabel> _fallback;

    /// <summary>Sets the figure that is drawn instead of units that exceed the drawing budget.</summary>
    public void SetFallbackResource(Handle<AssetLabel> label) => _fallback = label;

    /// <summary>Returns the bone's matrix in the pose that the controller plays.</summary>
    public static Matrix4x4 BlendAnimationMatrix(UnitAnimatorBlob animator, in GPUAnimationController controller, int bone)
    {
        Matrix4x4 pose = animator.GetMatrix(bone, controller.GetFrame());
        return controller.blend == 0 ? pose : Mix(pose, animator.GetMatrix(bone, controller.GetBlendFrame()), controller.blend);
    }

    static Matrix4x4 Mix(in Matrix4x4 a, in Matrix4x4 b, float weight)
    {
        Matrix4x4 mixed = default;
        for (int column = 0; column < 4; column++)
            mixed.SetColumn(column, a.GetColumn(column) * (1 - weight) + b.GetColumn(column) * weight);
        return mixed;
    }

    protected override void OnCreate()
    {
        _assets = World.System<AssetHandleSystem>();
        _playing = World.Query().All<Unit, Unit.Animator, GPUAnimationController>().Build();
        _fading = World.Query().All<GPUAnimationController, GPUAnimationTransition>().Build();
        _drawn = World.Query().All<Visibility, VisibilityBounds, LocalToWorld, Unit, Unit.Animator>()
            .All<Unit.Fallback, GPUAnimationRenderer, GPUAnimationTransition, GPUAnimationAttachment, GPUAnimationController>()
            .All<GPUAnimationColor, GPUAnimationColorPalette>().Build();
        RunWhileAny(_drawn);
    }

    protected override void OnStartRunning() => RenderPipeline.cameraBeginning.Add(Draw);

    protected override void OnStopRunning()
    {
        RenderPipeline.cameraBeginning.Remove(Draw);
        records.Dispose();
    }

    protected override void OnUpdate()
    {
        Dependency = _playing.ScheduleParallel(new Advance { seconds = DeltaTime }, Dependency);
        Dependency = _fading.ScheduleParallel(new Fade { seconds = DeltaTime }, Dependency);
        records.Update(_drawn, _fallback, Dependency);
    }

    void Draw(Camera camera)
    {
        if ((camera.cullingMask & 1) == 0) return;
        foreach (ref readonly UnitRecords.Draw draw in records.Draws)
        {
            if (!_assets.TryGetAssetReference(draw.Figure, out GPUAnimationData? figure)) continue;
            GPUAnimationRenderer renderer = draw.Renderer;
            if (FindUsable(figure.materials, renderer.Material) is not { } material
                || FindUsable(figure.meshes, renderer.Mesh) is not { } mesh) continue;
            Material? outline = renderer.Outline ? FindUsable(figure.materials, GPUAnimationRenderer.MATERIAL_OUTLINE) : null;
            for (int i = 0; i < draw.count; i += MAX_BATCH_SIZE)
            {
                ReadOnlySpan<Vector4> slice = records.Slice(draw, i, Math.Min(MAX_BATCH_SIZE, draw.count - i));
                Graphics.DrawMeshes(mesh, 0, material, slice, records.Bounds, camera: camera);
                if (outline is not null) Graphics.DrawMeshes(mesh, 0, outline, slice, records.Bounds, camera: camera);
            }
        }
    }

    /// <summary>Returns null if the figure has no usable material with this index.</summary>
    static Material? FindUsable(Material?[] materials, int index) =>
        index < materials.Length && materials[index] is { } material && material != null && material.shader != null ? material : null;
    static Mesh? FindUsable(Mesh?[] meshes, int index) => index < meshes.Length && meshes[index] is { } mesh && mesh != null ? mesh : null;

    /// <summary>Advances clips at the speed of the unit's current animation.</summary>
    struct Advance : IChunkJob
    {
        public float seconds;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<Unit> units = chunk.Read<Unit>();
            ReadOnlySpan<Unit.Animator> animators = chunk.Read<Unit.Animator>();
            Span<GPUAnimationController> controllers = chunk.Write<GPUAnimationController>();
            foreach (int i in chunk)
                controllers[i].times = (controllers[i].times + units[i].animation.Value.SpeedOf(animators[i].animation) * seconds)
                    % LONGEST_TIME;
        }
    }

    /// <summary>
    /// Starts a transition from the previous pose when a unit's clips change.
    /// If they change again before it ends, the transition continues to the new clips.
    /// </summary>
    struct Fade : IChunkJob
    {
        public float seconds;

        public readonly void Execute(in Chunk chunk)
        {
            ReadOnlySpan<GPUAnimationController> controllers = chunk.Read<GPUAnimationController>();
            Span<GPUAnimationTransition> transitions = chunk.Write<GPUAnimationTransition>();
            foreach (int i in chunk) Step(controllers[i], ref transitions[i]);
        }

        readonly void Step(in GPUAnimationController controller, ref GPUAnimationTransition fade)
        {
            ushort clip = (ushort)controller.clip.From, blendclip = (ushort)controller.blendclip.From;
            if (fade.clip == clip && fade.blendclip == blendclip)
            {
                if (fade.value < 1)
                    fade.value = controller.clip.Len == 0 ? 1
                        : Math.Min(fade.value + seconds / Math.Min(controller.clip.duration, TRANSITION_DURATION), 1);
            }
            else
            {
                if (fade.value >= 1)
                {
                    fade.lastFrame = fade.frame;
                    fade.lastBlendFrame = fade.blendFrame;
                    fade.lastBlend = fade.blend;
                    fade.value = 0;
                }
                // Frame 0 is the rest pose, which belongs to no clip. Units in that pose are new and need no transition.
                if (fade.lastFrame == 0) fade.value = 1;
                fade.clip = clip;
                fade.blendclip = blendclip;
            }
            fade.frame = (ushort)controller.GetFrame();
            fade.blendFrame = (ushort)controller.GetBlendFrame();
            fade.blend = (Half)controller.blend;
        }
    }
}
