/*
 * Gives the graphic a material of its own, copied from a default material that the components of
 * this type share. ModifyMaterial, which the UI system calls when the graphic's material is dirty,
 * sets the shader keywords and lets HashSettings write the settings. The late update runs the same
 * HashSettings without a material to get only the hash. If the hash has changed but the keywords
 * haven't, it writes to the existing material; if the keywords have changed too, it marks the
 * graphic as dirty, so that ModifyMaterial builds a new material. Values does both jobs, hashing
 * and writing, so the two can't get out of step.
 */
using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// Draws the graphic on the same object with additional effects: a second texture, a mask, distortion, dissolving, and moving vertices. The
/// late update detects changed settings by their hash.
/// </summary>
[Stored]
public sealed partial class UIUberEffectsModifier : InterfaceBehaviour, IMaterialModifier
{
    const string ShaderName = "Norq/UI/UberEffects";

    /// <summary>
    /// How the graphic is blended with the image behind it. The enum's values mustn't change, because the shader
    /// uses them as blend factors.
    /// </summary>
    public enum BlendMode
    {
        Additive = 1, AlphaBlend = 10,
    }

    /// <summary>
    /// The shader gets the value as a number, 0 to 2 in this order, so reordering the names would
    /// change the look of stored data.
    /// </summary>
    public enum SecondaryBlendMode
    {
        Multiply, Add, Blend,
    }

    public BlendMode blendMode = BlendMode.AlphaBlend;
    public float alphaScale = 1;
    public Color mainColor = Color.white;
    /// <summary>
    /// mainChannel is 1 to use the main texture's colours, and 0 to use only its alpha; main2Channel does the same for the second texture.
    /// The other channel fields are 1 to use their texture's red channel, and 0 to use its alpha.
    /// </summary>
    public float mainChannel = 1, mainContrast = 1, mainRotation;
    public Vector2 mainTiling = Vector2.one, mainOffset, mainFlow;
    public bool useParticleCustom;

    /// <summary>
    /// This flag and those for disturbance, dissolving and vertex offset also switch a shader
    /// keyword, so changing one leads to a new material.
    /// </summary>
    public bool useMainTex2;
    public Texture? main2Texture;
    public Color main2Color = Color.white;
    public float main2Channel, main2Contrast = 1, main2Rotation;
    public Vector2 main2Tiling = Vector2.one, main2Offset, main2Flow;
    public SecondaryBlendMode secondaryBlendMode;
    public float texBlendValue;

    /// <summary>
    /// The mask has no keyword: switching it changes only a number, which the late update writes to
    /// the existing material.
    /// </summary>
    public bool useMask;
    public Texture? maskTexture;
    public float maskChannel = 1, maskPower = 1, maskRotation;
    public Vector2 maskTiling = Vector2.one, maskOffset, maskFlow;
    public bool useMaskParticleCustom;

    public bool useDisturbance;
    public Texture? disturbanceTexture;
    public float disturbanceScaleU = 0.9118451f, disturbanceScaleV, disturbanceRotation;
    public Vector2 disturbanceTiling = Vector2.one, disturbanceOffset, disturbanceFlow;
    public float disturbanceChannel;
    public bool useDisturbanceAdd;

    public bool useDissolve;
    public Texture? dissolveTexture;
    public float dissolveChannel = 1, dissolveRotation;
    public Vector2 dissolveTiling = Vector2.one, dissolveOffset, dissolveFlow;
    public float dissolveIntensity, dissolveSoftness = 1, dissolveWidth = 0.1f;
    public Color dissolveEdgeColor = new(0, 0, 0, 1);
    public bool useParticleDissolve;

    public bool useVertexOffset;
    public Vector3 vertexOffsetAxial;
    public float vertexOffsetScale, vertexTillingU = 1, vertexTillingV = 1, vertexSpeedU, vertexSpeedV;

    /// <summary>
    /// Shared by the components of this type, so settings must go to their copies and not to this
    /// material.
    /// </summary>
    static Material? s_defaultMaterial;

    Material? _material;
    /// <summary>
    /// The start value means that nothing has been written yet. A keyword hash can't be equal to
    /// it, since it is a small positive number.
    /// </summary>
    int _lastKeywordHash = int.MinValue, _lastPropertyHash = int.MinValue;

    /// <summary>Makes the next late update write the settings to the material, even if none has changed.</summary>
    public void SetMaterialDirty() => _lastPropertyHash = int.MinValue;

    /// <summary>
    /// Exactly 0.5 gives 1, and 0.49 gives 0. NaN gives 0 too, because the comparison is false.
    /// </summary>
    public static float ToChannelToggle(float value) => value >= 0.5f ? 1 : 0;

    /// <summary>Returns the material that each component of this type copies for itself; null if the shader doesn't exist.</summary>
    public static Material? GetDefaultMaterial()
    {
        if (Shader.Find(ShaderName) is not { } shader) return null;
        // Also replaces the material if the search now returns a different shader object from the
        // one it was made with.
        if (s_defaultMaterial == null || s_defaultMaterial.shader != shader)
            s_defaultMaterial = new Material(shader) { name = "UIUberEffects" };
        return s_defaultMaterial;
    }

    public Material? ModifyMaterial(Material? material)
    {
        // The given material is only handed back if the effects can't be applied; otherwise
        // nothing is copied from it.
        if (!isActiveAndEnabled || GetDefaultMaterial() is not { } defaultMaterial) return material;
        int keywords = ComputeKeywordHash();
        if (_material == null || keywords != _lastKeywordHash)
        {
            Destroy(_material);
            _material = new Material(defaultMaterial) { name = defaultMaterial.name + " (Modifier)" };
        }
        // HashSettings skips disabled effects, so a reused material would keep their old values
        // without this reset. It must come before the keywords and settings, which it would
        // overwrite.
        _material!.CopyPropertiesFromMaterial(defaultMaterial);
        // These four flags must be the same as in ComputeKeywordHash, or the late update wouldn't
        // notice that a keyword has to change.
        _material.SetKeyword("_USEMAINTEX2_ON", useMainTex2);
        _material.SetKeyword("_USEDISTURBANCE_ON", useDisturbance);
        _material.SetKeyword("_USE_DISSOLVE_ON", useDissolve);
        _material.SetKeyword("_USEVERTEXOFFSET_ON", useVertexOffset);
        _lastPropertyHash = HashSettings(_material);
        _lastKeywordHash = keywords;
        return _material;
    }

    protected override void OnEnable() => GetComponent<Graphic>()?.MarkMaterialDirty();
    protected override void OnDisable() => GetComponent<Graphic>()?.MarkMaterialDirty();
    protected override void OnDestroy() => Destroy(_material);

    protected override void OnLateUpdate()
    {
        // Nothing is lost by returning here, because ModifyMaterial writes the current settings
        // when it creates the material.
        if (_material == null) return;
        int properties = HashSettings(null);
        if (properties == _lastPropertyHash) return;
        // _lastKeywordHash stays as it is in the other case, so ModifyMaterial still sees the
        // difference and replaces the material.
        if (ComputeKeywordHash() == _lastKeywordHash) HashSettings(_material);
        else GetComponent<Graphic>()?.MarkMaterialDirty();
        // Stored in both cases, so that the graphic isn't marked again in the next frame for the
        // same change.
        _lastPropertyHash = properties;
    }

    /// <summary>
    /// Gives each of the 16 combinations its own number. With all flags off it is 17 * 31^4 =
    /// 15699857; useDissolve adds 31 to that, and useVertexOffset adds 1. The names are empty
    /// because no material is written to.
    /// </summary>
    internal int ComputeKeywordHash()
    {
        var sum = new Values(null);
        sum.Add("", useMainTex2);
        sum.Add("", useDisturbance);
        sum.Add("", useDissolve);
        sum.Add("", useVertexOffset);
        return sum.hash;
    }

    /// <summary>
    /// Returns a hash of the settings, and writes them to a material if one is given. Skips the settings of disabled effects.
    /// </summary>
    int HashSettings(Material? writeTo)
    {
        // Changes the fields even if only the hash is wanted. While an animation moves a channel
        // from 0.1 to 0.4, the hash thus stays the same and nothing is written.
        NormalizeChannelValues();
        var all = new Values(writeTo);
        all.Add("_Dst1", (int)blendMode);
        all.Add("_AlphaScale", alphaScale);
        all.Add("_MainColor", mainColor);
        all.Add("_MainTexRGB", mainChannel);
        all.Add("_MaintexPower", mainContrast);
        all.Add("_MainTexRotator", mainRotation);
        all.Add("_MainTex_ST", mainTiling, mainOffset);
        all.Add("_MainTexU1", "_MainTexV1", mainFlow);
        all.Add("_UseParticleCustom", useParticleCustom);
        all.Add("_UseMainTex2", useMainTex2);
        // The flag is hashed outside the block, so switching the effect changes the hash. Edits
        // made while it is off don't, but they reach the material once it is switched on. The
        // other effects below work in the same way.
        if (useMainTex2)
        {
            all.Add("_MainTex2", main2Texture);
            all.Add("_Main2Color", main2Color);
            all.Add("_MainTex2RGB", main2Channel);
            all.Add("_MainTex2Power", main2Contrast);
            all.Add("_MainTex2Rotator", main2Rotation);
            all.Add("_MainTex2_ST", main2Tiling, main2Offset);
            all.Add("_MainTex2SpeedU", "_MainTex2SpeedV", main2Flow);
            all.Add("_UseTexBlend", (int)secondaryBlendMode);
            all.Add("_TexBlendValue", texBlendValue);
        }
        all.Add("_UseMask01", useMask);
        if (useMask)
        {
            all.Add("_Mask1", maskTexture);
            all.Add("_Mask1RGB", maskChannel);
            all.Add("_Mask1Power", maskPower);
            all.Add("_MaskRotator1", maskRotation);
            all.Add("_Mask1_ST", maskTiling, maskOffset);
            all.Add("_MaskSpeedU1", "_MaskSpeedV1", maskFlow);
            all.Add("_UseMaskParticleCustom", useMaskParticleCustom);
        }
        all.Add("_UseDisturbance", useDisturbance);
        if (useDisturbance)
        {
            all.Add("_DisturbanceTex1", disturbanceTexture);
            all.Add("_DisturbanceScaleU", disturbanceScaleU);
            all.Add("_DisturbanceScaleV", disturbanceScaleV);
            all.Add("_DisturbanceTex1Rotator", disturbanceRotation);
            all.Add("_DisturbanceTex1_ST", disturbanceTiling, disturbanceOffset);
            all.Add("_DisturbanceTex1U", "_DisturbanceTex1V", disturbanceFlow);
            all.Add("_DisturbanceTex1RGB", disturbanceChannel);
            all.Add("_UseDisturbanceADD", useDisturbanceAdd);
        }
        all.Add("_UseDissolve", useDissolve);
        if (useDissolve)
        {
            all.Add("_DissolveTex1", dissolveTexture);
            all.Add("_DissolveTex1RGB", dissolveChannel);
            all.Add("_DissolveRotator", dissolveRotation);
            all.Add("_DissolveTex1_ST", dissolveTiling, dissolveOffset);
            all.Add("_DissolveTex_U", "_DissolveTex_V", dissolveFlow);
            all.Add("_DissolveIntensityCustom1z1", dissolveIntensity);
            all.Add("_SoftaDissolve1", dissolveSoftness);
            all.Add("_DissolveWidth", dissolveWidth);
            all.Add("_DissolveWidthColor", dissolveEdgeColor);
            all.Add("_UseParticleDissolve", useParticleDissolve);
        }
        all.Add("_UseVertexOffset", useVertexOffset);
        if (useVertexOffset)
        {
            all.Add("_VertexOffsetAxial", vertexOffsetAxial.xyzw(0));
            all.Add("_VertexOffsetScale", vertexOffsetScale);
            all.Add("_VertexOffsetTillingU", vertexTillingU);
            all.Add("_VertexOffsetTillingV", vertexTillingV);
            all.Add("_VertexOffsetSpeedU", vertexSpeedU);
            all.Add("_VertexOffsetSpeedV", vertexSpeedV);
        }
        return all.hash;
    }

    /// <summary>Sets all channels to 0 or 1, because animations may set them to values in between.</summary>
    void NormalizeChannelValues()
    {
        mainChannel = ToChannelToggle(mainChannel);
        main2Channel = ToChannelToggle(main2Channel);
        maskChannel = ToChannelToggle(maskChannel);
        disturbanceChannel = ToChannelToggle(disturbanceChannel);
        dissolveChannel = ToChannelToggle(dissolveChannel);
    }

    /// <summary>
    /// Adds each value to the hash and, if there is a material, writes it there too. The hash
    /// builds up in the struct itself, so passing the struct by value would leave the caller's hash
    /// unchanged.
    /// </summary>
    ref struct Values(Material? material)
    {
        public int hash = 17;

        public void Add(string name, bool value)
        {
            AddToHash(value ? 1 : 0);
            material?.SetFloat(name, value ? 1 : 0);
        }

        public void Add(string name, float value)
        {
            // Uses the exact bits, so even the smallest change of a setting is noticed, without a
            // tolerance.
            AddToHash(BitConverter.SingleToInt32Bits(value));
            material?.SetFloat(name, value);
        }

        public void Add(string name, Vector4 value)
        {
            AddToHash(value.GetHashCode());
            material?.SetVector(name, value);
        }

        public void Add(string name, Color value)
        {
            AddToHash(value.GetHashCode());
            material?.SetColor(name, value);
        }

        /// <summary>
        /// Packs both into one vector: tiling (2, 3) and offset (0.5, 0) become (2, 3, 0.5, 0).
        /// </summary>
        public void Add(string name, Vector2 tiling, Vector2 offset) => Add(name, new Vector4(tiling.x, tiling.y, offset.x, offset.y));

        public void Add(string nameU, string nameV, Vector2 flow)
        {
            Add(nameU, flow.x);
            Add(nameV, flow.y);
        }

        /// <summary>If the texture is null, the shader uses white.</summary>
        public void Add(string name, Texture? value)
        {
            // The texture counts by its identity, so changing its pixels doesn't cause a write.
            AddToHash(value == null ? 0 : value.instanceId);
            material?.SetTexture(name, value);
        }

        /// <summary>
        /// The multiplication makes the order count: starting from 17, adding 1 and then 0 gives
        /// 16368, but 0 and then 1 gives 16338.
        /// </summary>
        void AddToHash(int value) => hash = hash * 31 + value;
    }
}
