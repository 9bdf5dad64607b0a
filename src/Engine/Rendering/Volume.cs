using System.Collections.Generic;

namespace Engine;

/// <summary>Settings of post-processing.</summary>
[Stored]
public partial struct PostSettings
{
    /// <summary>Factor for the brightness, applied before tone mapping.</summary>
    public float exposure;
    public Color tint;
    public float contrast, saturation;
    /// <summary>How much the image darkens towards its corners; 0 for not at all.</summary>
    public float vignette;

    public static readonly PostSettings PLAIN = new() { exposure = 1, tint = Color.white, contrast = 1, saturation = 1, vignette = 0.5f };

    static readonly int s_exposure = ShaderProperties.IdOf("_Exposure"), s_tint = ShaderProperties.IdOf("_Tint"),
        s_contrast = ShaderProperties.IdOf("_Contrast"), s_saturation = ShaderProperties.IdOf("_Saturation"),
        s_vignette = ShaderProperties.IdOf("_Vignette");

    public static PostSettings Lerp(in PostSettings a, in PostSettings b, float t) => new()
    {
        exposure = Maths.Lerp(a.exposure, b.exposure, t), tint = Color.Lerp(a.tint, b.tint, t),
        contrast = Maths.Lerp(a.contrast, b.contrast, t),
        saturation = Maths.Lerp(a.saturation, b.saturation, t), vignette = Maths.Lerp(a.vignette, b.vignette, t),
    };

    internal readonly void ApplyTo(Material material)
    {
        material.SetFloat(s_exposure, exposure);
        material.SetColor(s_tint, tint);
        material.SetFloat(s_contrast, contrast);
        material.SetFloat(s_saturation, saturation);
        material.SetFloat(s_vignette, vignette);
    }
}

/// <summary>
/// Post-processing settings, which are blended by weight over those of volumes with a lower priority. They apply to all cameras with
/// <see cref="Rendering.Universal.UniversalAdditionalCameraData.renderPostProcessing"/>.
/// </summary>
[Stored]
public sealed partial class Volume : Behaviour
{
    static readonly List<Volume> s_all = [];

    public float weight = 1, priority;
    public PostSettings settings = PostSettings.PLAIN;

    internal static PostSettings Blend()
    {
        PostSettings result = PostSettings.PLAIN;
        foreach (Volume volume in s_all) result = PostSettings.Lerp(result, volume.settings, Maths.Clamp01(volume.weight));
        return result;
    }

    protected override void OnEnable()
    {
        int index = s_all.Count;
        while (index > 0 && s_all[index - 1].priority > priority) index--;
        s_all.Insert(index, this);
    }

    protected override void OnDisable() => s_all.Remove(this);
}
