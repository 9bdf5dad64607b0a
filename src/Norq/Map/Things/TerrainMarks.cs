/*
 * Gives map objects components that hold only data, or nothing at all, so that other code can
 * recognise an object by its component's type and read its settings. Types derived from
 * TerrainUserdataBase share its id; those derived directly from Behaviour, such as TerrainFort and
 * the map makers' markers, have none. No method here fills or checks a field, so readers get the
 * initial values until something else assigns them.
 */
using Engine;

namespace Norq.TerrainEditor;

// What scripts and the map's own systems know things by. These do nothing themselves.

/// <summary>Marks a thing of the map that scripts take in hand.</summary>
[Stored]
public partial class TerrainUserdataBase : Engine.Behaviour
{
    public struct UnitInfo
    {
        /// <summary>
        /// Null in a default struct, as is the path below, so test both before use.
        /// </summary>
        public SceneObject? go;
        public string? unitDataPath;
        public float attackTime;
    }

    /// <summary>
    /// Stays 0 until assigned from outside; this class neither hands out ids nor compares them.
    /// </summary>
    public uint id;
}

/// <summary>Says which way of drawing a thing has on the printed map.</summary>
[Stored]
public sealed partial class TerrainSceneObject : Engine.Behaviour
{
    /// <summary>
    /// Numbered by order, from NONE = 0 to TELEPORTER = 4. A member inserted before TOWER would
    /// move TOWER from 3 to 4, so append new ones at the end.
    /// </summary>
    public enum RenderMask { NONE, WONDER, TASK_CENTER, TOWER, TELEPORTER }

    /// <summary>
    /// NONE unless set, because that is the enum's zero value.
    /// </summary>
    public RenderMask mask;
}

[Stored]
public sealed partial class TerrainFort : Engine.Behaviour
{
    /// <summary>
    /// Both start empty, but either array, and any entry in one, may be null; check at both levels.
    /// </summary>
    public SceneObject?[]? rallyTroopPoints = [], guns = [];
}

/// <summary>Found by its name.</summary>
[Stored]
public sealed partial class TerrainObjectKey : TerrainUserdataBase
{
    public string? key = "";
}

[Stored]
public sealed partial class TerrainBossFly : TerrainUserdataBase
{
    public Transform? anchor;
    /// <summary>
    /// Starts empty rather than null, yet its type allows null for the array and for single
    /// entries.
    /// </summary>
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

// What only map makers look at.

/// <summary>A tool of a map maker's own.</summary>
public interface ITerrainCustomTool;

[Stored]
public sealed partial class DontClearWhenCopyTerrainScene : Engine.Behaviour;

[Stored]
public sealed partial class FollowEditorCamera : Engine.Behaviour;

[Stored]
public sealed partial class SplineCustomDistance : Engine.Behaviour
{
    /// <summary>
    /// Both distances start at 1 and accept any float, including 0 and negative values.
    /// </summary>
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

/// <summary>Whether the levels were chosen by hand.</summary>
[Stored, Requires(typeof(TerrainLevelOfDetails))]
public sealed partial class TerrainLevelOfDetailsOverrides : Engine.Behaviour
{
    /// <summary>
    /// False until set, which means the levels count as not chosen by hand.
    /// </summary>
    public bool manualModifyLODRule;
}
