namespace Engine;

/// <summary>Materials of the engine's own steps.</summary>
static class StandardMaterials
{
    static Material? s_copy, s_finish, s_sky, s_tinted;

    public static Material copy => s_copy ??= Make("Engine/Copy");
    public static Material finish => s_finish ??= Make("Engine/Finish");
    public static Material sky => s_sky ??= Make("Engine/Sky");

    /// <summary>A picture or plain white, times the vertices' colours: for sprites, lines and particles.</summary>
    public static Material tinted => s_tinted ??= Make("Engine/UnlitTransparent");

    static Material Make(string shader) => new(Shader.Find(shader)) { name = shader };
}
