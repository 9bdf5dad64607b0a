namespace Engine;

/// <summary>Hands the bones of a skinned mesh to its shader.</summary>
static class BoneBlock
{
    public const int MAX_BONES = 256;
    const int BYTES = MAX_BONES * 64, STREAM = 1 << 20;

    static GpuBuffer? s_stream;

    /// <param name="bones">Always as long as the shader's block, however many are in use.</param>
    public static void Bind(Matrix4x4[] bones)
    {
        s_stream ??= new GpuBuffer("bones", STREAM, streamed: true);
        GraphicsDevice.SetBlock(GpuProgram.BlockSlot("Bones"), s_stream, s_stream.Append<Matrix4x4>(bones, GraphicsDevice.blockAlignment), BYTES);
    }

    public static void Release()
    {
        s_stream?.Dispose();
        s_stream = null;
    }
}
