using Engine;

namespace Norq.TerrainEditor;

// Components by which scripts and the map's systems recognise objects. The components have no behaviour of their own.

/// <summary>Marks an object of the map that scripts can take with <see cref="TerrainSystem.TryTakeUserdata"/>.</summary>
[Stored]
public partial class TerrainUserdataBase : Engine.Behaviour
{
    public struct UnitInfo
    {
        public SceneObject? go;
        public string? unitDataPath;
        public float attackTime;
    }

    public uint id;
}

/// <summary>Stores the kind of its object. When the camera is far away, the kind determines on which layer the object is drawn.</summary>
[Stored]
public sealed partial class TerrainSceneObject : Engine.Behaviour
{
    public enum RenderMask { NONE, WONDER, TASK_CENTER, TOWER, TELEPORTER }

    public RenderMask mask;
}

[Stored]
public sealed partial class TerrainFort : Engine.Behaviour
{
    public SceneObject?[]? rallyTroopPoints = [], guns = [];
}

/// <summary>Scripts can recognise the object by its key.</summary>
[Stored]
public sealed partial class TerrainObjectKey : TerrainUserdataBase
{
    public string? key = "";
}

[Stored]
public sealed partial class TerrainBossFly : TerrainUserdataBase
{
    public Transform? anchor;
    public Transform?[]? transferPoints = [];
    public TimelineList? timelines;
}

[Stored]
public sealed partial class TerrainTeleportMatrix : TerrainUserdataBase
{
    public TimelineList? timelineList;
}

[Stored]
public sealed partial class TerrainBuildingAttacker : TerrainUserdataBase
{
    public UnitData? baseUnitData;
    public SceneObject? mainPart;
    public TerrainTowerGun?[]? guns = [];
}

[Stored]
public sealed partial class TerrainWonder : TerrainUserdataBase
{
    public UnitData? baseUnitData;
    public SceneObject? mainPart;
    public TerrainTowerGun?[]? guns = [];
}

[Stored]
public sealed partial class TerrainWonderGate : TerrainUserdataBase
{
    public UnitData? baseUnitData;
    public SceneObject? mainPart;
    public TerrainTowerGun?[]? guns = [];
}

[Stored]
public sealed partial class TerrainMissionCenter : TerrainUserdataBase;

[Stored]
public sealed partial class TerrainTaskCenter : TerrainUserdataBase;

[Stored]
public sealed partial class TerrainTower : TerrainUserdataBase;

[Stored]
public sealed partial class TerrainWonderDefTower : TerrainUserdataBase;

[Stored]
public sealed partial class TerrainWonderPlatform : TerrainUserdataBase;

// Types for map tools. The game itself doesn't use them.

public interface ITerrainCustomTool;

[Stored]
public sealed partial class DontClearWhenCopyTerrainScene : Engine.Behaviour;

[Stored]
public sealed partial class FollowEditorCamera : Engine.Behaviour;

[Stored]
public sealed partial class SplineCustomDistance : Engine.Behaviour
{
    public float forwardDistance = 1, backwardDistance = 1;
}

[Stored]
public sealed partial class TerrainDontApplyAltitudeToNav : Engine.Behaviour;

[Stored]
public sealed partial class TerrainGizmos : Engine.Behaviour;

[Stored]
public sealed partial class TerrainKeepLocalRotate : Engine.Behaviour;

[Stored]
public sealed partial class TerrainMapObjectType : Engine.Behaviour;

[Stored]
public sealed partial class TerrainMustInWalkableFlag : Engine.Behaviour;

[Stored]
public sealed partial class TerrainTileData : Engine.Behaviour;

[Stored]
public sealed partial class TerrainTileWalkable : Engine.Behaviour;

[Stored]
public sealed partial class TerrainVirtualPoint : Engine.Behaviour;

[Stored]
public sealed partial class TerrainWalkable : Engine.Behaviour;

/// <summary>Stores whether the levels of detail were chosen by hand.</summary>
[Stored, Requires(typeof(TerrainLevelOfDetails))]
public sealed partial class TerrainLevelOfDetailsOverrides : Engine.Behaviour
{
    public bool manualModifyLODRule;
}
