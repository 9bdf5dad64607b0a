using System.Collections.Generic;
using Engine;

namespace Text;

/// <summary>Draws labels in the world for one frame, for debugging.</summary>
public static class DebugText
{
    /// <summary>Render queue of the labels. It is higher than that of debug lines, so that labels are drawn on top of them.</summary>
    const int AFTER_LINES = 3950;

    static readonly List<Mesh> s_meshes = [];
    static readonly PropertyBlock s_letters = new();
    static RichTextWorld? s_writer;
    static Material? s_material;
    static int s_frame, s_count;

    /// <summary>
    /// Draws text that is centred on the position, faces the camera, and has the same size on the screen at any distance.
    /// </summary>
    /// <param name="size">Font size in pixels.</param>
    public static void Draw(Camera camera, Vector3 position, string text, float size, Color color)
    {
        if (s_frame != Time.frameCount)
        {
            s_frame = Time.frameCount;
            s_count = 0;
        }
        if (s_count == s_meshes.Count) s_meshes.Add(new Mesh { name = "debug text" });
        if (s_writer == null)
        {
            s_writer = new SceneObject("debug text", typeof(RectTransform)).AddComponent<RichTextWorld>();
            s_writer.fontSize = 1;
            s_writer.alignment = TextAnchor.MiddleCenter;
            s_writer.wraps = false;
            s_writer.hasTags = false;
            s_writer.sceneObject.SetActive(false);
        }
        s_writer.text = text;
        s_writer.color = color;
        s_writer.Rebuild();
        Mesh mesh = s_meshes[s_count++];
        RichTextUI.Copy(s_writer.mesh, mesh);
        mesh.RecalculateBounds();
        s_material ??= new Material(TextMaterials.world) { name = "debug text", renderQueue = AFTER_LINES };
        s_letters.SetTexture("_MainTex", GlyphAtlas.instance);
        // Two points that are a pixel apart on the screen give the size of a pixel at this distance.
        Vector3 onScreen = camera.WorldToScreenPoint(position);
        float pixel = (camera.ScreenToWorldPoint(onScreen + Vector3.up) - camera.ScreenToWorldPoint(onScreen)).magnitude;
        Graphics.DrawMesh(mesh, Matrix4x4.TRS(position, camera.transform.rotation, Vector3.one * (size * pixel)), s_material,
            camera: camera, properties: s_letters, shadows: ShadowCastingMode.Off);
    }
}
