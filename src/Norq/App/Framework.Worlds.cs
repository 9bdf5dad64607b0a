using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

// The entity world, and parents for its scene objects. They are created before the first scene and outlive every restart.
public partial class Framework
{
    static readonly List<Transform> s_defaultTransforms = [];
    static int s_defaultTransformCursor;

    public static World DefaultWorld { get; private set; } = null!;
    /// <summary>The same object as <see cref="DefaultWorld"/>, under a name for code that works with entities.</summary>
    public static World DefaultEntities => DefaultWorld;
    /// <summary>An entity of the default world for tags that apply globally.</summary>
    public static Entity DefaultEntity { get; private set; }

    public static CameraSystem Camera { get; private set; } = null!;
    public static NavigationSystem Nav { get; private set; } = null!;
    public static TerrainSystem Terrain { get; private set; } = null!;
    public static AreaOfInterestSystem AreaOfInterest { get; private set; } = null!;
    public static WonderChunkContourSystem WonderChunkContour { get; private set; } = null!;

    /// <summary>Called in the update and in the late update of each frame.</summary>
    public static Action? UpdateInMainThread, LateUpdateInMainThread;
    /// <summary>Systems add callbacks here that draw debug lines. The framework never calls them, but debugging code can.</summary>
    public static Action? DrawAlineInMainThread;

    /// <summary>Returns a system of the default world.</summary>
    public static T Get<T>() where T : GameSystem => DefaultWorld.System<T>();

    /// <summary>
    /// A parent for scene objects of entities. Alternates between several, because changes are slow below a parent with many children.
    /// </summary>
    public static Transform? DefaultTransform
    {
        get
        {
            if (s_defaultTransforms.Count == 0) return null;
            s_defaultTransformCursor = (s_defaultTransformCursor + 1) % s_defaultTransforms.Count;
            return s_defaultTransforms[s_defaultTransformCursor];
        }
    }

    /// <summary>Called before the first scene is loaded.</summary>
    public static void InitializeEntities()
    {
        CreateEntityParents(Environment.ProcessorCount);
        DefaultWorld = new World("Default World");
        DefaultWorld.AddSystems(typeof(Framework).Assembly);
        DefaultEntity = DefaultWorld.Create();
        Camera = Get<CameraSystem>();
        Nav = Get<NavigationSystem>();
        Terrain = Get<TerrainSystem>();
        AreaOfInterest = Get<AreaOfInterestSystem>();
        WonderChunkContour = Get<WonderChunkContourSystem>();
    }

    internal static void CreateEntityParents(int processors)
    {
        s_defaultTransforms.Clear();
        s_defaultTransformCursor = 0;
        for (int i = 0; i < Math.Clamp(processors, 2, 4); i++)
        {
            var holder = new SceneObject("_Entities" + i)
            {
                flags = ObjectFlags.NotSaved | ObjectFlags.NotEditable | ObjectFlags.KeptWhenUnused,
            };
            if (i == 0) holder.AddComponent<Lifecycle>();
            Object.DontDestroyOnLoad(holder);
            s_defaultTransforms.Add(holder.transform);
        }
    }

    static void DestroyEntityParents()
    {
        foreach (Transform holder in s_defaultTransforms)
            if (holder != null) Object.Destroy(holder.sceneObject);
        s_defaultTransforms.Clear();
    }

    sealed class Lifecycle : Component
    {
        protected override void OnUpdate() => UpdateInMainThread?.Invoke();
        protected override void OnLateUpdate() => LateUpdateInMainThread?.Invoke();
    }
}
