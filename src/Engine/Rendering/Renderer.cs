using System;

namespace Engine;

public enum ShadowCastingMode { Off, On, TwoSided, OnlyShadow }

/// <summary>
/// A component that is drawn.
/// A kind of its own says where it is (<see cref="GetLocalBounds"/>) and hands over a mesh (<see cref="GetMesh"/>); materials, culling,
/// shadows and order are the same for all. Kinds that override OnEnable or OnDisable call the base.
/// </summary>
[Stored]
public abstract partial class Renderer : Component, IStoredHooks, IReusable
{
    [Stored] Material?[] _materials = [];
    [Stored] int _sortingOrder;
    [Stored] uint _renderingLayerMask = 1;

    public ShadowCastingMode shadowCastingMode = ShadowCastingMode.On;
    public bool receiveShadows = true;

    static readonly int s_mainTexture = ShaderProperties.IdOf("_MainTex");

    /// <summary>Textures that come with the kind of renderer.</summary>
    ShaderProperties? _brought;
    ShaderProperties? _properties;
    Bounds _worldBounds;
    uint _seenStamp;
    bool _hasGivenBounds;

    static int s_lastAge;
    int _age;

    /// <summary>Place in the list of what can be drawn.</summary>
    internal int place = -1;

    public bool enabled { get => isEnabledSelf; set => isEnabledSelf = value; }

    /// <summary>Higher numbers are drawn later, and so above.</summary>
    public int sortingOrder { get => _sortingOrder; set => _sortingOrder = value; }

    /// <summary>What decals and lights ask for, a bit for each.</summary>
    public uint renderingLayerMask { get => _renderingLayerMask; set => _renderingLayerMask = value; }

    /// <summary>The box around it in the world. A given one stays.</summary>
    public Bounds bounds
    {
        get
        {
            uint stamp = transform.changeStamp;
            if (_hasGivenBounds || stamp == _seenStamp && !hasNewBounds) return _worldBounds;
            _seenStamp = stamp;
            Bounds local = GetLocalBounds();
            return _worldBounds = isInWorldSpace ? local : GeometryUtils.TransformBounds(owner.rawTransform.LocalToWorld, local);
        }
        set
        {
            _worldBounds = value;
            _hasGivenBounds = true;
        }
    }

    /// <summary>The first material as others share it.</summary>
    public Material? sharedMaterial
    {
        get => Materials.Length > 0 && _materials[0] != null ? _materials[0] : null;
        set
        {
            if (_materials.Length == 0) _materials = [value];
            else _materials[0] = value;
        }
    }

    /// <summary>Getting copies the list, not the materials.</summary>
    public Material?[] sharedMaterials
    {
        get => [.. Materials];
        set => _materials = [.. value ?? throw new ArgumentNullException(nameof(value))];
    }

    /// <summary>The first material as this renderer's own: reading it makes a copy. Others may get that, too, and keep it.</summary>
    public Material? material
    {
        get => Materials.Length > 0 ? MakeOwn(0) : null;
        set => sharedMaterial = value;
    }

    public Material?[] materials
    {
        get
        {
            for (int i = 0; i < Materials.Length; i++) MakeOwn(i);
            return sharedMaterials;
        }
        set => sharedMaterials = value;
    }

    /// <summary>In all its materials, without a list for each frame of a fade. The colour that a clip has left over them stays.</summary>
    internal void SetAlpha(float alpha)
    {
        Vector4? paint = _properties?.TryGet(Material.s_color, out PropertyValue left) == true ? left.value : null;
        for (int i = 0; i < Materials.Length; i++)
            if (MakeOwn(i) is { } own) own.color = own.color with { a = alpha };
        if (paint is { } color) SetProperty(Material.s_color, color with { w = alpha });
    }

    /// <summary>The place of a material, or of the copy that this renderer has made of it; -1 for none.</summary>
    public int FindMaterial(Material? material) => Array.FindIndex(_materials, one =>
        ReferenceEquals(one, material) || material is not null && one?.original == material.number);

    /// <summary>Of its first material, or what a clip has left over that.</summary>
    internal Color effectiveColor => sharedMaterial is null ? Color.white : GetProperty(Material.s_color).value;

    /// <summary>Values that this renderer has in place of its materials'. They are copied; null takes them away.</summary>
    public void SetPropertyBlock(PropertyBlock? block)
    {
        if (block == null || block.isEmpty) _properties = null;
        else (_properties ??= new ShaderProperties()).CopyFrom(block.values);
        for (int i = 0; i < _brought?.count; i++)
            (_properties ??= new ShaderProperties()).Set(_brought.IdAt(i), (Texture?)_brought.At(i).content);
    }

    /// <summary>One of those values, for what changes every frame.</summary>
    internal void SetProperty(int id, float value) => (_properties ??= new ShaderProperties()).Set(id, value);

    internal void SetProperty(int id, Texture? value) => (_properties ??= new ShaderProperties()).Set(id, value);

    /// <summary>What the material knows as a colour stays one.</summary>
    internal void SetProperty(int id, Vector4 value)
    {
        _properties ??= new ShaderProperties();
        if (GetProperty(id).kind == PropertyKind.Color) _properties.Set(id, (Color)value);
        else _properties.Set(id, value);
    }

    /// <summary>What its materials have is seen again, whatever a clip has left over it.</summary>
    internal void ClearProperty(int id) => _properties?.RemoveNumbers(id);

    /// <summary>Its own, or else its first material's.</summary>
    internal PropertyValue GetProperty(int id) =>
        _properties is not null && _properties.TryGet(id, out PropertyValue own) ? own : sharedMaterial?.GetValue(id) ?? default;

    /// <summary>For kinds that bring their own picture: it takes the place of the material's, under all property blocks.</summary>
    protected void SetMainTexture(Texture? texture) => Bring(s_mainTexture, texture);

    private protected void Bring(int id, Texture? texture)
    {
        // What it has brought before may lie under a film by now.
        if (_brought?.TryGet(id, out PropertyValue last) == true && ReferenceEquals(last.content, texture)) return;
        (_brought ??= new ShaderProperties()).Set(id, texture);
        (_properties ??= new ShaderProperties()).Set(id, texture);
    }

    /// <summary>What it has brought is seen again when the film over it is gone.</summary>
    void Uncover()
    {
        for (int i = 0; i < _brought?.count; i++)
            if (_properties!.At(_properties.Find(_brought.IdAt(i))).content is Texture { isDestroyed: true })
                _properties.Set(_brought.IdAt(i), (Texture?)_brought.At(i).content);
    }

    public void GetPropertyBlock(PropertyBlock block)
    {
        if (_properties == null) block.Clear();
        else block.values.CopyFrom(_properties);
    }

    public bool HasPropertyBlock() => _properties != null;

    /// <summary>The box around it in its own space, asked for after it moved or called <see cref="MarkBoundsChanged"/>.</summary>
    protected abstract Bounds GetLocalBounds();

    /// <summary>
    /// What to draw for a camera that sees it: part i with material i, the last material for all further parts.
    /// Further materials lie over the last part. Null is nothing.
    /// </summary>
    protected internal abstract Mesh? GetMesh(Camera camera);

    /// <summary>Whether bounds and mesh stand in the world already, whatever the transform says.</summary>
    protected internal virtual bool isInWorldSpace => false;

    internal int layer => owner.layer;

    /// <summary>Where the bones of what <see cref="GetMesh"/> gives stand, for skinned meshes.</summary>
    private protected virtual BoneMatrices? bonePlaces => null;
    private protected virtual bool isText => false;
    /// <summary>Whether further materials lie over it. Letters and sparks would become boxes.</summary>
    private protected virtual bool hasLayers => true;

    internal void AddTo(DrawQueue queue, Camera camera, float distance)
    {
        Mesh? mesh = GetMesh(camera);
        if (mesh == null || mesh.vertexCount == 0) return;
        Uncover();
        BoneMatrices? bones = bonePlaces;
        Matrix4x4 place = isInWorldSpace ? Matrix4x4.identity : owner.rawTransform.LocalToWorld;
        // A card would face nowhere, and be black. An empty bar, which has no width, stays too thin to be seen.
        if (place.determinant == 0) place = owner.rawTransform.FindSheet(1e-9f);
        bool isMirrored = bones?.isMirrored ?? place.determinant < 0;
        int parts = mesh.subMeshCount, count = hasLayers ? Math.Max(parts, _materials.Length) : parts;
        for (int i = 0; i < count && _materials.Length > 0; i++)
        {
            Material? material = _materials[Math.Min(i, _materials.Length - 1)];
            if (material == null) continue;
            // Where solid surfaces lie in one place, the last one drawn is seen. Others keep their order.
            int layer = material.renderQueue <= Queues.LAST_OPAQUE ? Math.Max(i - parts + 1, 0) : 0;
            ref DrawItem item = ref queue.Add(material, _sortingOrder + layer, distance, isMirrored);
            item.mesh = mesh;
            item.subMesh = Math.Min(i, parts - 1);
            item.age = _age;
            item.own = _properties;
            item.bones = bones;
            item.place = place;
            item.layers = _renderingLayerMask;
            item.layer = (byte)owner.layer;
            item.isText = isText;
            item.keywords = (bones != null ? PipelineKeyword.Skinned : 0) | (receiveShadows ? 0 : PipelineKeyword.Unshadowed);
        }
    }

    /// <summary>Whether shadows fall on it.</summary>
    internal bool hasShadows
    {
        get
        {
            if (receiveShadows)
                foreach (Material? material in _materials)
                    if (material != null && material.hasShadows) return true;
            return false;
        }
    }

    /// <summary>The place that tells how far away it is, among transparent things.</summary>
    internal virtual Vector3 GetMiddle(in Bounds bounds) => bounds.center;

    protected void MarkBoundsChanged() => _seenStamp = 0;

    /// <summary>For kinds whose bounds follow something that can't call <see cref="MarkBoundsChanged"/>; asked for each camera.</summary>
    protected virtual bool hasNewBounds => false;

    /// <summary>What a renderer without any material gets when it is first on, or asked for it before; null for none.</summary>
    protected virtual Material? standardMaterial => null;

    Material?[] Materials => _age == 0 ? TakeStandard() : _materials;

    Material?[] TakeStandard()
    {
        if (_materials.Length == 0 && standardMaterial is { } standard) _materials = [standard];
        return _materials;
    }

    /// <summary>It lies on those that were there before.</summary>
    void IReusable.Renew(Component? template, Transform copy) => _age = 0;

    protected override void OnEnable()
    {
        TakeStandard();
        if (_age == 0) _age = ++s_lastAge;
        RenderList.Add(this);
    }

    protected override void OnDisable() => RenderList.Remove(this);

    /// <summary>What the original has for itself changes with that alone, so a copy needs its own.</summary>
    void IStoredHooks.AfterLoad()
    {
        for (int i = 0; i < _materials.Length; i++)
            if (_materials[i] is { owner: not null } other && MakeOwn(i) is { } own) own.original = other.original;
    }

    Material? MakeOwn(int place)
    {
        Material? material = _materials[place];
        if (material == null) return null;
        if (ReferenceEquals(material.owner, this)) return material;
        return _materials[place] = new Material(material) { owner = this, original = material.number };
    }
}
