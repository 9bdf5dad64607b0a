using Engine;

// Components of authoring tools. Their types exist because scenes may still contain them. They do nothing at runtime.

[Stored] public sealed partial class UnitEffectNodeInitPoint : Component;
[Stored] public sealed partial class BuffPositionSetter : Component;

namespace Norq
{
    [Stored] public sealed partial class EffectProfiler : Component;
    [Stored] public sealed partial class EffectProfilerManager : Component;
    [Stored] public sealed partial class EffectProfilerTestField : Component;
    [Stored] public sealed partial class EffectProfilerViewWarringInHierachy : Component;
    [Stored] public sealed partial class TerrainBrushRenderer : Component;
    [Stored] public sealed partial class TerrainCityBlock : Component;
    [Stored] public sealed partial class TerrainEffect : Component;
    [Stored] public sealed partial class NormalVisualizationGizmos : Component;
}

namespace Norq.TerrainEditor
{
    [Stored] public sealed partial class ConsulAwardPoint : Component;
    [Stored] public sealed partial class GenerateConsulAwardPointTool : Component;
    [Stored] public sealed partial class GroundCollider : Component;
    [Stored] public sealed partial class GroundRenderer : Component;
    [Stored] public sealed partial class PlayerBornPointRenderer : Component;
    [Stored] public sealed partial class SelectionTerrainObjTransformMonitor : Component;
    [Stored] public sealed partial class SpecialSurfaceRenderer : Component;
    [Stored] public sealed partial class TerrainAOIRenderer : Component;
    [Stored] public sealed partial class TerrainCollider : Component;
    [Stored] public sealed partial class TerrainColliderManager : Component;
    [Stored] public sealed partial class TerrainDesignRenderer : Component;
    [Stored] public sealed partial class TerrainEditorGroundRenderer : Component;
    [Stored] public sealed partial class TerrainErrorObjectRenderer : Component;
    [Stored] public sealed partial class TerrainMaskTexRenderer : Component;
    [Stored] public sealed partial class TerrainObject : Component;
    [Stored] public sealed partial class TerrainObjectChild : Component;
    [Stored] public sealed partial class TerrainObjectManager : Component;
    [Stored] public sealed partial class TerrainRenderer : Component;
    [Stored] public sealed partial class TerrainSpline : Component;
    [Stored] public sealed partial class TerrainSplineManager : Component;
    [Stored] public sealed partial class TerrainStaticObjectRenderer : Component;
    [Stored] public sealed partial class WonderPath : Component;
    [Stored] public sealed partial class WonderPathEditorTool : Component;
}

namespace Norq.TerrainEditor.Editor
{
    [Stored] public sealed partial class TerrainDecalRenderer : Component;
    [Stored] public sealed partial class TerrainHeatMap : Component;
}

namespace Norq.Editor
{
    [Stored] public sealed partial class ArcadeTriggerAreaDrawer : Component;
    [Stored] public sealed partial class BuildingTestable : Component;
    [Stored] public sealed partial class UnitAtkEffectInfoCache : Component;
    [Stored] public sealed partial class UnitAtkEffectPlayer : Component;
    [Stored] public sealed partial class UnitAtkNodeInitPointManager : Component;
    [Stored] public sealed partial class UnitCommonEffectInfoCache : Component;
    [Stored] public sealed partial class UnitCommonEffectPlayer : Component;
    [Stored] public sealed partial class UnitCommonNodeInitPointManager : Component;
    [Stored] public sealed partial class UnitEffectViewBoneInHierachy : Component;
    [Stored] public sealed partial class IgnoreSetUnitTemplateRule : Component;
    [Stored] public sealed partial class UnitHitPointGenerator : Component;
    [Stored] public sealed partial class UnitHitPointSticker : Component;
    [Stored] public sealed partial class StickGround : Component;
}

namespace Norq.Arcade.Editor
{
    [Stored] public sealed partial class ArcadeEditorEventData : Component;
    [Stored] public sealed partial class ArcadeEditorRoot : Component;
}
