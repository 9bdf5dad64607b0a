using Engine;

namespace Norq;

/// <summary>The drawing settings of one quality level, such as shadow distances and the maximum number of effects.</summary>
[Stored]
public sealed partial class AdaptiveQuality : DataAsset
{
    public const float DESIGN_RESOLUTION_RATIO = 1.775f;

    [Stored]
    public partial struct DetailsLevelSettings
    {
        /// <summary>Height of the camera above the ground at which the next level of detail begins, if there is one.</summary>
        public float maxCameraDistance;
        public float maxShadowDistance;
        public int maxUnitAttackEffects, maxUnitPersistentEffects, maxUnitMeshes;
        public WonderChunkContourMode wonderChunkContour;
        public bool wonderChunkArea, wonderChunkAreaInnerLine;

        public static DetailsLevelSettings Default => new()
        {
            maxCameraDistance = 272, maxShadowDistance = 32, maxUnitAttackEffects = 32, maxUnitPersistentEffects = 16, maxUnitMeshes = 128,
            wonderChunkContour = WonderChunkContourMode.ALL,
        };
    }

    [Stored]
    public partial struct AdaptiveShader
    {
        public Shader? shader;
        public int lod;
    }

    /// <summary>Indexed by <see cref="DetailsLevel"/>.</summary>
    public DetailsLevelSettings[] lods = [];
    public AdaptiveShader[] shaders = [];

    public void OnAttach()
    {
        foreach (AdaptiveShader entry in shaders)
            if (entry.shader != null) entry.shader!.maximumLOD = entry.lod;
    }

    public void OnDetach()
    {
        foreach (AdaptiveShader entry in shaders)
            if (entry.shader != null) entry.shader!.maximumLOD = -1;
    }
}
