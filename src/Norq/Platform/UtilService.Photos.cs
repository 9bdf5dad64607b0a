using System;
using System.Collections;
using System.IO;
using Engine;

namespace Norq.PlatformServices;

// Adds images to the player's photo album. They are first saved in the game's data folder; the phone's native code then copies them.
sealed partial class UtilService
{
    public void SavePhoto(string? description, string? path) => _plugin?.Call("SavePhoto", description, path);

    public void TakeScreenshotToAlbum(string? description, string? name) => StartRoutine(Capture(description, PathOf(name + ".png")));

    IEnumerator Capture(string? description, string path)
    {
        yield return Wait.EndOfFrame;
        try
        {
            Screenshot.Write(path);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            Log.Error("UtilService", $"The screenshot can't be written: {error.Message}");
            NotifyOnSaveScreenshot(""); // the caller waits for a reply, even after an error
            yield break;
        }
        yield return Wait.EndOfFrame;
        SavePhoto(description, path);
    }

    public void SaveRenderTextureToAlbum(RenderTexture target, string? description, string? fileName)
    {
        string path = PathOf(fileName);
        GpuTarget previous = GraphicsDevice.target;
        var plain = new RenderTexture(target.width, target.height, 0);
        try
        {
            Graphics.Blit(target, plain);
            var pixels = new byte[plain.width * plain.height * 4];
            plain.Read<byte>(pixels);
            Files.WriteAtomically(path, ImageCodec.EncodePng(pixels, plain.width, plain.height));
        }
        finally
        {
            GraphicsDevice.SetTarget(previous);
            Object.Destroy(plain);
        }
        SavePhoto(description, path);
    }

    /// <summary>
    /// Returns the path for an image in the game's data folder. Removes folders from the name, because they could lead out of this folder.
    /// </summary>
    static string PathOf(string? name)
    {
        string file = Path.GetFileName((name ?? "").Replace('\\', '/'));
        if (file is "" or "." or "..") throw new ArgumentException($"\"{name}\" is not a file name.");
        return Path.Combine(Platform.persistentDataPath, file);
    }
}
