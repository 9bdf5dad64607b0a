/*
 * Creates the shared canvas material on first use, then reuses it.
 */
namespace Engine.UI;

static class CanvasMaterials
{
    static Material? s_standard;

    public static Material standard => s_standard ??= new Material(Shader.Find("Engine/Canvas")) { name = "Engine/Canvas" };
}
