using System;

namespace Engine;

public enum ShadowCastingMode { Off, On, TwoSided, OnlyShadow }

/// <summary>
/// Base class of components that draw a mesh. Handles materials, culling, shadows and sorting.
/// Derived classes implement <see cref="GetLocalBounds"/> and <see cref="GetMesh"/>.
/// If they override OnEnable or OnDisable, they must call the base method.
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

    /// <summary>Textures that the derived class sets, such as a sprite's.</summary>
    ShaderProperties? _ownTextures;
    ShaderProperties? _properties;
    Bounds _worldBounds;
    uint _seenStamp;
    bool _hasGivenBounds;

    static int s_lastAge;
    int _age;

    /// <summary>Index in <see cref="RenderList"/>; -1 while it isn't in the list.</summary>
    internal int listIndex = -1;

    public bool enabled { get => isEnabledSelf; set => isEnabledSelf = value; }

    /// <summary>Among transparent objects, those with higher numbers are drawn later, on top of the others.</summary>
    public int sortingOrder { get => _sortingOrder; set => _sortingOrder = value; }

    /// <summary>The renderer's rendering layers, a bit for each. Decals use them to select the surfaces that they cover.</summary>
    public uint renderingLayerMask { get => _renderingLayerMask; set => _renderingLayerMask = value; }

    /// <summary>World-space bounds. Once set, they no longer follow the transform or the mesh.</summary>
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

    /// <summary>The first material, which other renderers may also use.</summary>
    public Material? sharedMaterial
    {
        get => Materials.Length > 0 && _materials[0] != null ? _materials[0] : null;
        set
        {
            if (_materials.Length == 0) _materials = [value];
            else _materials[0] = value;
        }
    }

    /// <summary>Reading copies the list, but not the materials.</summary>
    public Material?[] sharedMaterials
    {
        get => [.. Materials];
        set => _materials = [.. value ?? throw new ArgumentNullException(nameof(value))];
    }

    /// <summary>
    /// The first material as this renderer's own copy, so that changes don't affect other renderers.
    /// The first read replaces the material with this copy.
    /// </summary>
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

    /// <summary>
    /// Sets the alpha of all materials, and of a colour that overrides theirs, such as one from an animation clip.
    /// Unlike reading <see cref="materials"/>, this allocates no array.
    /// </summary>
    internal void SetAlpha(float alpha)
    {
        Vector4? animated = _properties?.TryGet(Material.s_color, out PropertyValue left) == true ? left.value : null;
        for (int i = 0; i < Materials.Length; i++)
            if (MakeOwn(i) is { } own) own.color = own.color with { a = alpha };
        if (animated is { } color) SetProperty(Material.s_color, color with { w = alpha });
    }

    /// <summary>Returns the index of a material, or of the copy that this renderer has made of it; -1 if there is none.</summary>
    public int FindMaterial(Material? material) => Array.FindIndex(_materials, one =>
        ReferenceEquals(one, material) || material is not null && one?.original == material.number);

    /// <summary>
    /// The first material's colour, or the colour that overrides it for this renderer, such as one from an animation clip.
    /// White without a material.
    /// </summary>
    internal Color effectiveColor => sharedMaterial is null ? Color.white : GetProperty(Material.s_color).value;

    /// <summary>Sets values that override those of the materials. The block is copied; null removes the values.</summary>
    public void SetPropertyBlock(PropertyBlock? block)
    {
        if (block == null || block.isEmpty) _properties = null;
        else (_properties ??= new ShaderProperties()).CopyFrom(block.values);
        for (int i = 0; i < _ownTextures?.count; i++)
            (_properties ??= new ShaderProperties()).Set(_ownTextures.IdAt(i), (Texture?)_ownTextures.At(i).content);
    }

    /// <summary>Sets a single value that overrides those of the materials.</summary>
    internal void SetProperty(int id, float value) => (_properties ??= new ShaderProperties()).Set(id, value);

    internal void SetProperty(int id, Texture? value) => (_properties ??= new ShaderProperties()).Set(id, value);

    /// <summary>Sets a vector, or a colour if the property's current value is a colour.</summary>
    internal void SetProperty(int id, Vector4 value)
    {
        _properties ??= new ShaderProperties();
        if (GetProperty(id).kind == PropertyKind.Color) _properties.Set(id, (Color)value);
        else _properties.Set(id, value);
    }

    /// <summary>Removes a number, vector or colour that overrides those of the materials, such as one from an animation clip.</summary>
    internal void ClearProperty(int id) => _properties?.RemoveNumbers(id);

    /// <summary>Returns this renderer's own value or, if there is none, the value of its first material.</summary>
    internal PropertyValue GetProperty(int id) =>
        _properties is not null && _properties.TryGet(id, out PropertyValue own) ? own : sharedMaterial?.GetValue(id) ?? default;

    /// <summary>
    /// Sets the main texture. Called by derived classes such as the sprite renderer.
    /// This texture has priority over those of materials and property blocks.
    /// </summary>
    protected void SetMainTexture(Texture? texture) => SetOwnTexture(s_mainTexture, texture);

    private protected void SetOwnTexture(int id, Texture? texture)
    {
        // Setting the same texture again must not replace a video that is currently shown in its place.
        if (_ownTextures?.TryGet(id, out PropertyValue last) == true && ReferenceEquals(last.content, texture)) return;
        (_ownTextures ??= new ShaderProperties()).Set(id, texture);
        (_properties ??= new ShaderProperties()).Set(id, texture);
    }

    /// <summary>Replaces destroyed textures, such as that of a removed video, with the textures that the derived class has set.</summary>
    void RestoreOwnTextures()
    {
        for (int i = 0; i < _ownTextures?.count; i++)
            if (_properties!.At(_properties.Find(_ownTextures.IdAt(i))).content is Texture { isDestroyed: true })
                _properties.Set(_ownTextures.IdAt(i), (Texture?)_ownTextures.At(i).content);
    }

    public void GetPropertyBlock(PropertyBlock block)
    {
        if (_properties == null) block.Clear();
        else block.values.CopyFrom(_properties);
    }

    public bool HasPropertyBlock() => _properties != null;

    /// <summary>
    /// Returns the bounds in local space, or in world space if <see cref="isInWorldSpace"/> is true.
    /// Called when the bounds are read and may have changed.
    /// </summary>
    protected abstract Bounds GetLocalBounds();

    /// <summary>
    /// Returns the mesh to draw for a camera; null draws nothing.
    /// Submesh i gets material i. If there are fewer materials, the other submeshes get the last one.
    /// </summary>
    protected internal abstract Mesh? GetMesh(Camera camera);

    /// <summary>Whether the bounds are in world space, and the mesh is drawn without this object's transform.</summary>
    protected internal virtual bool isInWorldSpace => false;

    internal int layer => owner.layer;

    /// <summary>Bone matrices for the mesh that <see cref="GetMesh"/> returns; null if it isn't skinned.</summary>
    private protected virtual BoneMatrices? boneMatrices => null;
    private protected virtual bool isText => false;
    /// <summary>
    /// Whether materials beyond the number of submeshes draw the last submesh again, on top. False for text and particles, whose quads
    /// would then be visible as boxes.
    /// </summary>
    private protected virtual bool drawsExtraMaterials => true;

    internal void AddTo(DrawQueue queue, Camera camera, float distance)
    {
        Mesh? mesh = GetMesh(camera);
        if (mesh == null || mesh.vertexCount == 0) return;
        RestoreOwnTextures();
        BoneMatrices? bones = boneMatrices;
        Matrix4x4 toWorld = isInWorldSpace ? Matrix4x4.identity : owner.rawTransform.LocalToWorld;
        // With a scale of 0 along one axis, a flat mesh would have no normals and be black, so it gets an invisibly small thickness.
        if (toWorld.determinant == 0) toWorld = owner.rawTransform.LocalToWorldWithThickness(1e-9f);
        bool isMirrored = bones?.isMirrored ?? toWorld.determinant < 0;
        int parts = mesh.subMeshCount, count = drawsExtraMaterials ? Math.Max(parts, _materials.Length) : parts;
        for (int i = 0; i < count && _materials.Length > 0; i++)
        {
            Material? material = _materials[Math.Min(i, _materials.Length - 1)];
            if (material == null) continue;
            // Extra materials must be drawn last. Opaque objects are sorted by material, so this requires a higher sorting order.
            int layer = material.renderQueue <= Queues.LAST_OPAQUE ? Math.Max(i - parts + 1, 0) : 0;
            ref DrawItem item = ref queue.Add(material, _sortingOrder + layer, distance, isMirrored);
            item.mesh = mesh;
            item.subMesh = Math.Min(i, parts - 1);
            item.age = _age;
            item.own = _properties;
            item.bones = bones;
            item.objectToWorld = toWorld;
            item.layers = _renderingLayerMask;
            item.layer = (byte)owner.layer;
            item.isText = isText;
            item.keywords = (bones != null ? PipelineKeyword.Skinned : 0) | (receiveShadows ? 0 : PipelineKeyword.Unshadowed);
        }
    }

    /// <summary>Whether the renderer and at least one of its materials receive shadows.</summary>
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

    /// <summary>Returns the point that counts as the renderer's position when objects are sorted by their distance to the camera.</summary>
    internal virtual Vector3 GetSortingPoint(in Bounds bounds) => bounds.center;

    protected void MarkBoundsChanged() => _seenStamp = 0;

    /// <summary>
    /// Whether the bounds must be calculated again. Checked when they are read, for classes whose bounds depend on something that
    /// can't call <see cref="MarkBoundsChanged"/>.
    /// </summary>
    protected virtual bool hasNewBounds => false;

    /// <summary>The default material, for renderers that have no materials when they are enabled. Null for no default.</summary>
    protected virtual Material? standardMaterial => null;

    Material?[] Materials => _age == 0 ? TakeStandard() : _materials;

    Material?[] TakeStandard()
    {
        if (_materials.Length == 0 && standardMaterial is { } standard) _materials = [standard];
        return _materials;
    }

    /// <summary>A reused object counts as new, so it is drawn on top of older ones in the same place.</summary>
    void IReusable.Reset(Component? template, Transform copy) => _age = 0;

    protected override void OnEnable()
    {
        TakeStandard();
        if (_age == 0) _age = ++s_lastAge;
        RenderList.Add(this);
    }

    protected override void OnDisable() => RenderList.Remove(this);

    /// <summary>A copied renderer needs its own copies of the materials that the original made for itself.</summary>
    void IStoredHooks.AfterLoad()
    {
        for (int i = 0; i < _materials.Length; i++)
            if (_materials[i] is { owner: not null } other && MakeOwn(i) is { } own) own.original = other.original;
    }

    Material? MakeOwn(int index)
    {
        Material? material = _materials[index];
        if (material == null) return null;
        if (ReferenceEquals(material.owner, this)) return material;
        return _materials[index] = new Material(material) { owner = this, original = material.number };
    }
}
