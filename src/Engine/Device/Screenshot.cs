using System.IO;

namespace Engine;

/// <summary>Saves the last drawn frame as a PNG file.</summary>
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
