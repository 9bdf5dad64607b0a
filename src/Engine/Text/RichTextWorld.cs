using Engine;
using Engine.UI;

namespace Text;

/// <summary>
/// Displays text in the world, without a canvas.
/// Its font size is in the object's local units, and its rectangle is in the object's xy plane.
/// </summary>
[Stored, Requires(typeof(TextRenderer))]
public sealed partial class RichTextWorld : RichText
{
    public override Material? standardMaterial => TextMaterials.world;

    protected override void Fill(VertexList vertices)
    {
        if (LayOut()) new TextMesh(this, vertices, pixels: 0, roughPixels: 0).Fill();
    }
}

/// <summary>
/// Draws the <see cref="RichTextWorld"/> of the same object. The mesh is only built when it or its bounds are needed.
/// </summary>
[Stored]
public sealed partial class TextRenderer : Renderer
{
    readonly Mesh _mesh = new() { name = "text" };
    RichTextWorld? _text;
    (int, int) _version;

    private protected override bool isText => true;
    private protected override bool drawsExtraMaterials => false;

    protected override bool hasNewBounds =>
        _text is null || _text.hasStaleMesh || _text.hasStaleMaterial || _version != RichText.fontsVersion;

    protected override Bounds GetLocalBounds()
    {
        Build();
        return _mesh.bounds;
    }

    protected internal override Mesh? GetMesh(Camera camera)
    {
        Build();
        return _text is { isActiveAndEnabled: true } ? _mesh : null;
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        Destroy(_mesh);
    }

    void Build()
    {
        if (!hasNewBounds) return;
        _text ??= GetComponent<RichTextWorld>();
        if (_text is null) return;
        _version = RichText.fontsVersion;
        _text.Rebuild();
        RichTextUI.Copy(_text.mesh, _mesh);
        _mesh.RecalculateBounds();
        SetMainTexture(GlyphAtlas.instance);
        for (int i = 0; i < _text.spriteTextures.Count; i++) SetOwnTexture(CanvasPass.moreTextures[i], _text.spriteTextures[i]);
        sharedMaterial = _text.materialForRendering;
    }
}
