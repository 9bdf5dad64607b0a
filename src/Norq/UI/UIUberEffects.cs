/*
 * Replaces the graphic's material with one that this component owns and fills with its effect
 * settings. Enabling or disabling the component marks the graphic's material as dirty, so that the
 * UI system calls ModifyMaterial, which creates the material once and sets its keywords and
 * properties. After that, the late update compares the public fields with two snapshots, _keywords
 * and _applied, and writes to the same material only if they differ. Keywords are set from the
 * fields themselves, but properties from _applied, so a changed field reaches the shader only
 * after a late update has copied it there.
 */
using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// Adds effects to the graphic on the same object: a mask, a dissolve effect, and a glitch effect. Changed settings are written to the
/// material in the next late update.
/// </summary>
[Stored]
public sealed partial class UIUberEffects : InterfaceBehaviour, IMaterialModifier
{
    public enum GlitchMode
    {
        NONE, RG, DIR,
    }

    const string SHADER = "Hidden/UI/UberEffects";

    /// <summary>Size of the graphic's sprite in pixels.</summary>
    public Vector2 SpriteTexelSize = new(256, 256);
    public Texture2D? Mask;
    /// <summary>The scale in x and y, the offset in z and w.</summary>
    public Vector4 MaskScaleOffset = new(1, 1, 0, 0);
    public bool UseMask, UseDissolve;
    /// <summary>At 1, the graphic has dissolved completely.</summary>
    public float Dissolve = 0.5f;
    public Color DissolveColor = Color.white;
    public float DissolveWidth = 0.5f, DissolveSoftness = 0.5f;
    public GlitchMode UseGlitch;
    public float GlitchAmplitude = 0.05f, GlitchColorScatter = 0.025f, GlitchDir;
    /// <summary>If this is null, the shader is found by its name.</summary>
    public Shader? shader;

    /// <summary>The settings that were last written to the material, or will be when it is created.</summary>
    struct Applied
    {
        public Vector2 spriteTexelSize;
        public Texture2D? mask;
        public Vector4 maskScaleOffset;
        public Color dissolveColor;
        public float dissolve, dissolveWidth, dissolveSoftness, glitchAmplitude, glitchColorScatter, glitchDir;

        /// <summary>
        /// Compares the mask by reference, so new pixels in the same texture don't count as a
        /// change. A setting added to the struct must be compared here too, or a change to it alone
        /// is never written.
        /// </summary>
        public readonly bool Equals(in Applied other) =>
            ReferenceEquals(mask, other.mask) && maskScaleOffset == other.maskScaleOffset
            && spriteTexelSize == other.spriteTexelSize && dissolveColor == other.dissolveColor
            && IsSame(dissolve, other.dissolve)
            && IsSame(dissolveWidth, other.dissolveWidth) && IsSame(dissolveSoftness, other.dissolveSoftness)
            && IsSame(glitchAmplitude, other.glitchAmplitude)
            && IsSame(glitchColorScatter, other.glitchColorScatter) && IsSame(glitchDir, other.glitchDir);

        /// <summary>
        /// The tolerance grows with the larger value: at 0.5 it is about 5e-7, so 0.5 and 0.501
        /// differ. The lower limit is needed because the comparison is strict: without it, two
        /// zeros would count as different.
        /// </summary>
        static bool IsSame(float a, float b) =>
            MathF.Abs(b - a) < MathF.Max(1e-6f * MathF.Max(MathF.Abs(a), MathF.Abs(b)), 8 * float.Epsilon);
    }

    Material? _material;
    /// <summary>
    /// Apart from the sprite size this starts with zeros, so with the default settings the first
    /// late update finds a difference, such as 0 against 0.5 for the dissolve value.
    /// </summary>
    Applied _applied = new() { spriteTexelSize = new Vector2(256, 256) };
    (bool mask, bool dissolve, GlitchMode glitch) _keywords;

    public Material? ModifyMaterial(Material? material)
    {
        if (!isActiveAndEnabled || material == null || !TryFindShader()) return material;
        if (_material == null) _material = new Material(shader) { name = material!.name + " OVERRIDE" };
        // Copying overwrites what was written to the material before, so the keywords and settings
        // must be set afterwards.
        if (material!.shader == _material!.shader) _material.CopyPropertiesFromMaterial(material);
        SetKeywords();
        SetProperties();
        return _material;
    }

    protected override void OnEnable() => SetMaterialDirty();
    /// <summary>
    /// When the graphic asks for its material again, the component is no longer enabled, so
    /// ModifyMaterial hands back the one it was given.
    /// </summary>
    protected override void OnDisable() => SetMaterialDirty();
    protected override void OnDestroy() => Destroy(_material);

    void SetMaterialDirty()
    {
        // Replaces a size that was set by hand. Without an image or a sprite, the size stays as it
        // is.
        if (GetComponent<Image>()?.sprite is { } sprite) SpriteTexelSize = sprite.rect.size;
        GetComponent<Graphic>()?.MarkMaterialDirty();
    }

    bool TryFindShader()
    {
        // The result is kept in the field, so only a failed search is repeated, with a warning, in
        // the next call.
        if (shader == null) shader = Shader.Find(SHADER);
        if (shader != null) return true;
        Log.Warning("UI", $"can not find shader {SHADER}");
        return false;
    }

    protected override void OnLateUpdate()
    {
        // Keywords aren't part of Applied, so a switched effect is noticed only here. The method
        // goes on afterwards, because properties may have changed in the same frame.
        if (_material != null && _keywords != (UseMask, UseDissolve, UseGlitch))
        {
            _keywords = (UseMask, UseDissolve, UseGlitch);
            SetKeywords();
        }
        var wanted = new Applied
        {
            spriteTexelSize = SpriteTexelSize, mask = Mask, maskScaleOffset = MaskScaleOffset, dissolveColor = DissolveColor,
            dissolve = Dissolve, dissolveWidth = DissolveWidth, dissolveSoftness = DissolveSoftness,
            glitchAmplitude = GlitchAmplitude, glitchColorScatter = GlitchColorScatter, glitchDir = GlitchDir,
        };
        if (wanted.Equals(_applied)) return;
        _applied = wanted;
        if (_material != null) SetProperties(); // a new material gets the settings when it is created
    }

    void SetKeywords()
    {
        Switch("UI_UBER_EFFECTS_MASK", UseMask);
        Switch("UI_UBER_EFFECTS_DISSOLVE", UseDissolve);
        // For a defined mode, one of these three is on and the others are switched off, which also
        // clears the previous mode.
        _material!.SetKeyword("UI_UBER_EFFECTS_GLITCH_NONE", UseGlitch == GlitchMode.NONE);
        _material.SetKeyword("UI_UBER_EFFECTS_GLITCH_RG", UseGlitch == GlitchMode.RG);
        _material.SetKeyword("UI_UBER_EFFECTS_GLITCH_DIR", UseGlitch == GlitchMode.DIR);
        _material.SetFloat("UI_UBER_EFFECTS_GLITCH", (int)UseGlitch);

        void Switch(string name, bool isOn)
        {
            _material!.SetKeyword(name, isOn);
            _material.SetFloat(name, isOn ? 1 : 0);
        }
    }

    void SetProperties()
    {
        Vector4 scaleOffset = _applied.maskScaleOffset;
        _material!.SetVector("_MainTex_SpriteTexelSize", new Vector4(_applied.spriteTexelSize.x, _applied.spriteTexelSize.y, 1, 1));
        _material.SetTexture("_UberTex", _applied.mask);
        _material.SetTextureScale("_UberTex", new Vector2(scaleOffset.x, scaleOffset.y));
        _material.SetTextureOffset("_UberTex", new Vector2(scaleOffset.z, scaleOffset.w));
        _material.SetFloat("_UberDissolve", _applied.dissolve);
        _material.SetColor("_UberDissolveColor", _applied.dissolveColor);
        _material.SetFloat("_UberDissolveWidth", _applied.dissolveWidth);
        _material.SetFloat("_UberDissolveSoftness", _applied.dissolveSoftness);
        _material.SetFloat("_UberGlitchAmplitude", _applied.glitchAmplitude);
        _material.SetFloat("_UberGlitchColorScatter", _applied.glitchColorScatter);
        _material.SetFloat("_UberGlitchDir", _applied.glitchDir);
    }
}
