using System;
using Xunit;

namespace Engine.Tests;

/// <summary>Creates objects with known colours, and reads pixels of the frame.</summary>
static class TestScene
{
    public static readonly Color32 RED = new(200, 40, 30, 255), GREEN = new(20, 180, 60, 255);
    public static readonly Color32 BLUE = new(30, 60, 220, 255), SKY = new(50, 60, 70, 255);

    /// <summary>
    /// Adds an orthographic camera at z = -10 that looks along z. It shows a height of two units, with the origin in the centre.
    /// </summary>
    public static Camera AddCamera(string name = "camera")
    {
        var camera = (Camera)new SceneObject(name).AddComponent(typeof(Camera));
        camera.orthographic = true;
        camera.orthographicSize = 1;
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = SKY;
        camera.transform.position = new Vector3(0, 0, -10);
        return camera;
    }

    public static MeshRenderer AddCube(Vector3 position, Material material, float size = 1)
    {
        var cube = new SceneObject("cube", typeof(MeshFilter), typeof(MeshRenderer));
        cube.transform.position = position;
        cube.transform.localScale = new Vector3(size, size, size);
        cube.GetComponent<MeshFilter>()!.mesh = StandardMeshes.cube;
        MeshRenderer renderer = cube.GetComponent<MeshRenderer>()!;
        renderer.sharedMaterial = material;
        return renderer;
    }

    public static Material Unlit(Color color) => new(Shader.Find("Engine/Unlit")) { color = color };

    /// <summary>Returns the pixel at a position in the scene, as the camera of <see cref="AddCamera"/> shows it.</summary>
    public static Color32 At(float x, float y) =>
        TestEngine.Pixel((int)(TestEngine.WIDTH / 2 + x * TestEngine.HEIGHT / 2), (int)((y + 1) * TestEngine.HEIGHT / 2));

    public static void AssertNear(Color32 expected, Color32 found, int tolerance = 2)
    {
        bool isNear = Math.Abs(expected.r - found.r) <= tolerance
            && Math.Abs(expected.g - found.g) <= tolerance
            && Math.Abs(expected.b - found.b) <= tolerance;
        Assert.True(isNear, $"{found} instead of {expected}");
    }
}
