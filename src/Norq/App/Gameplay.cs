using System.Collections;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Provides the map's systems under short names, for scripts and the game's own code. A restart resets but doesn't replace them.
/// </summary>
[GlobalSystem]
public sealed class Gameplay : IGlobalSystem
{
    public static CameraSystem? Camera { get; private set; }
    public static TerrainSystem? Terrain { get; private set; }
    public static NavigationSystem? Nav { get; private set; }
    public static UnitGroupSystem? UnitGroup { get; private set; }
    public static AreaOfInterestSystem? AreaOfInterest { get; private set; }
    public static TerrainObjectSystem? TerrainObjects { get; private set; }
    public static CivilianUnitSystem? Civilians { get; private set; }

    public void OnInitialize()
    {
        World world = Framework.DefaultWorld;
        Camera = world.System<CameraSystem>();
        Terrain = world.System<TerrainSystem>();
        Nav = world.System<NavigationSystem>();
        UnitGroup = world.System<UnitGroupSystem>();
        AreaOfInterest = world.System<AreaOfInterestSystem>();
        TerrainObjects = world.System<TerrainObjectSystem>();
        Civilians = world.System<CivilianUnitSystem>();
        world.System<GameplayContext>();
    }

    /// <summary>
    /// Removes what the previous scripts have left in the world, such as the map and units, because new scripts have no handles to it.
    /// </summary>
    public IEnumerator OnReset()
    {
        World world = Framework.DefaultWorld;
        UnitGroup!.Clear();
        Terrain!.Clear();
        AreaOfInterest!.Clear();
        Framework.WonderChunkContour.Clear();
        foreach (Entity entity in world.Everything.ToEntities(Allocator.Temporary))
            if (entity != Framework.DefaultEntity) world.Destroy(entity);
        TerrainWarMaskRenderer.ClearRevealers();
        TerrainObjects!.Clear();
        Camera!.LockLod = false;
        Camera.Plane = 0;
        Terrain.SetViewBasePlane(0);
        Framework.WonderChunkContour.SetSingleArea();
        Framework.WonderChunkContour.OverrideWonderChunkContourMode = null;
        yield break;
    }

    public static void InitializeTerrain(TerrainRuntimeData? data)
    {
        Terrain!.Init(data, null);
        Framework.Get<TerrainAltitudeSystem>().Init(data.size, data.navs);
        TerrainVirtualTextureRendererFeature.SetTerrainData(data.size, data.surface);
    }

    /// <param name="fallback">The figure that is drawn instead of units that exceed the drawing budget.</param>
    public static void InitializeUnits(GPUAnimationData? fallback)
    {
        Handle<AssetLabel> label = default;
        var assets = Framework.Get<AssetHandleSystem>();
        if (fallback != null && !assets.TryGetLabel(fallback, out label))
        {
            label = assets.CreateLabel(fallback);
            assets.SetAssetReference(label, fallback);
        }
        Framework.Get<GPUAnimationSystem>().SetFallbackResource(label);
    }
}

/// <summary>Stores components on its own entity, so that any code can get them.</summary>
public sealed class GameplayContext : GameSystem
{
    protected override void OnCreate()
    {
        World.Add(Self, TerrainAircraftUnit.Archetype.Create(World));
        RunWhile<FrameworkStarted>();
    }

    public static T Get<T>() where T : IComponent => Get<T>(Framework.DefaultWorld);
    public static T Get<T>(World world) where T : IComponent => world.Get<T>(world.ExistingSystem<GameplayContext>().Self);
}
