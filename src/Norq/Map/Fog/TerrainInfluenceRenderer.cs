using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Draws areas of influence in colour on the ground. This component must be on the same object as a camera.</summary>
[Stored]
public sealed partial class TerrainInfluenceRenderer : Engine.Behaviour
{
    const int MAX_BATCH_SIZE = 128;

    static readonly int s_matrix = Shader.PropertyToID("_ObjectToInfluenceTex"), s_color = Shader.PropertyToID("_Color");
    static readonly int s_inverse = Shader.PropertyToID("_CameraInverseMVP"), s_eye = Shader.PropertyToID("_CameraPosition");
    static readonly int s_texture = Shader.PropertyToID("_InfluenceTex"), s_params = Shader.PropertyToID("_InfluenceTexParams");
    static readonly int s_blur = Shader.PropertyToID("_BlurFactor");
    static readonly HashSet<TerrainInfluenceRevealer> s_revealers = [];

    readonly Matrix4x4[] _matrices = new Matrix4x4[MAX_BATCH_SIZE], _identities = new Matrix4x4[MAX_BATCH_SIZE];
    readonly Vector4[] _colors = new Vector4[MAX_BATCH_SIZE];
    readonly PropertyBlock _block = new();
    TerrainRendererData? _data;
    RenderTexture? _influenceTex;
    Mesh? _drawMesh;

    public static TerrainInfluenceRevealer CreateRevealer()
    {
        var revealer = new TerrainInfluenceRevealer();
        s_revealers.Add(revealer);
        return revealer;
    }

    public static void RemoveRevealer(TerrainInfluenceRevealer? revealer)
    {
        if (revealer is not null) s_revealers.Remove(revealer);
    }

    /// <summary>Removes all revealers. Called when the map is removed, because they would otherwise also appear on the next map.</summary>
    internal static void ClearRevealers() => s_revealers.Clear();

    public void Init(TerrainRendererData data)
    {
        Clear();
        Array.Fill(_identities, Matrix4x4.identity);
        _drawMesh = GroundPages.MakeQuad(-1);
        _data = data;
        int side = data.influenceTextureSize;
        _influenceTex = new RenderTexture(side, side, 0, RenderTextureFormat.RGB565) { name = "InfluenceTex" };
        RenderPipeline.Use(TerrainInfluenceRendererFeature.instance);
    }

    public void Clear()
    {
        Object.Destroy(_influenceTex);
        Object.Destroy(_drawMesh);
        _data = null;
        _influenceTex = null;
        _drawMesh = null;
    }

    /// <summary>
    /// Returns the matrix for drawing a rectangle of the ground into the influence texture.
    /// The mesh to draw is a quad from (-1, -1) to (1, 1).
    /// </summary>
    /// <param name="visibleRect">The part of the ground that the texture covers.</param>
    public static Matrix4x4 GetObjectToInfluenceTexMatrix(Rect rect, Rect visibleRect)
    {
        Matrix4x4 matrix = default;
        matrix.m00 = rect.width / visibleRect.width;
        matrix.m11 = rect.height / visibleRect.height;
        matrix.m03 = 2 * (rect.center.x - visibleRect.x) / visibleRect.width - 1;
        matrix.m13 = 2 * (rect.center.y - visibleRect.y) / visibleRect.height - 1;
        matrix.m23 = -1;
        matrix.m33 = 1;
        return matrix;
    }

    /// <summary>Draws the influence on top of the frame. Draws nothing while the horizon is in view.</summary>
    internal void Render(RenderContext context)
    {
        if (_data?.influence is not { } influence || _data.drawInfluence is not { } disc || influence == null || disc == null) return;
        Camera camera = context.camera;
        if (!camera.TryGetVisibleRect(0, out Rect visible) || FindDiscs(context.position, visible) is not (> 0 and int count)) return;

        disc.SetFloat(s_blur, _data.influenceBlurFactor);
        Graphics.SetTarget(_influenceTex);
        Graphics.Clear(Color.clear);
        _block.Clear();
        _block.SetMatrixArray(s_matrix, _matrices.AsSpan(0, count));
        _block.SetVectorArray(s_color, _colors.AsSpan(0, count));
        Graphics.DrawMeshesNow(_drawMesh!, 0, disc, 0, _identities.AsSpan(0, count), _block);

        influence.SetMatrix(s_inverse, (camera.projectionMatrix * camera.worldToCameraMatrix).inverse);
        influence.SetVector(s_eye, new Vector4(context.position.x, context.position.y, context.position.z, 0));
        influence.SetTexture(s_texture, _influenceTex);
        influence.SetVector(s_params, new Vector4(visible.x, visible.y, visible.width, visible.height));
        Graphics.Blit(null, context.cameraTarget, influence);
    }

    protected override void OnDestroy() => Clear();

    /// <summary>Collects the discs in view, but no more than fit into one draw call. Returns their number.</summary>
    int FindDiscs(Vector3 cameraPosition, Rect visible)
    {
        int count = 0;
        foreach (TerrainInfluenceRevealer revealer in s_revealers)
        {
            Vector3 at = revealer.translation;
            // Moves a disc that is below the ground to the point where the camera would see it through the ground.
            if (at.y < 0) at = GeometryUtils.IntersectXZPlane(new Ray(cameraPosition, at - cameraPosition), 0);
            float radius = revealer.radius * _data!.influenceRadiusScalar;
            var rect = new Rect(at.x - radius, at.z - radius, 2 * radius, 2 * radius);
            if (!rect.Overlaps(visible)) continue;
            _matrices[count] = GetObjectToInfluenceTexMatrix(rect, visible);
            _colors[count] = ColorOf(revealer.channel);
            if (++count == MAX_BATCH_SIZE) break;
        }
        return count;
    }

    static Vector4 ColorOf(int channel) =>
        channel switch { 1 => new(0, 1, 0, 1), 2 => new(0, 0, 1, 1), 3 => new(1, 0, 0, 1), _ => Vector4.one };
}

/// <summary>Shows an area of influence as a coloured disc on the ground. Set the fields to move or change the disc.</summary>
public sealed class TerrainInfluenceRevealer
{
    public Vector3 translation;
    public float radius;
    /// <summary>Colour of the disc in the influence texture: 1 is green, 2 blue, 3 red, any other value white.</summary>
    public int channel;
}

/// <summary>Draws coloured areas of influence for cameras with a <see cref="TerrainInfluenceRenderer"/> on their object.</summary>
public sealed class TerrainInfluenceRendererFeature : RenderFeature
{
    internal static readonly TerrainInfluenceRendererFeature instance = new();

    readonly InfluencePass _pass = new();

    public override void AddPasses(RenderContext context)
    {
        if (context.camera.GetComponent<TerrainInfluenceRenderer>() is not null) context.AddPass(_pass);
    }

    sealed class InfluencePass : RenderPass
    {
        public InfluencePass() => renderPassEvent = RenderEvents.AFTER_POST_PROCESSING;

        public override void Execute(RenderContext context) => context.camera.GetComponent<TerrainInfluenceRenderer>()?.Render(context);
    }
}
