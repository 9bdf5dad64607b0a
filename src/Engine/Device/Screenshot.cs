using System.IO;

namespace Engine;

/// <summary>The last drawn frame as a picture file.</summary>
public static class Screenshot
{
    public static void Write(string path)
    {
        GpuTarget screen = GraphicsDevice.screen;
        var pixels = new byte[screen.width * screen.height * 4];
        screen.colors[0].Read<byte>(pixels);
        Files.WriteAtomically(Path.GetFullPath(path), ImageCodec.EncodePng(pixels, screen.width, screen.height));
    }
}
