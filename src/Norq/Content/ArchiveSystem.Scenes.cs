using System.IO;
using Engine;
using Norq.Utils;

namespace Norq.Archive;

// Scenes are requested like assets. The request's handle is then used to load the scene.
public sealed partial class ArchiveSystem
{
    /// <param name="additive">Whether to keep the loaded scenes instead of replacing them.</param>
    public WaitForSceneLoad LoadSceneAsync(Handle<Addressable> request, bool additive) =>
        new(SceneName(request) is { } name ? Scene.LoadAsync(name, additive) : null);

    public WaitForSceneLoad UnloadSceneAsync(Handle<Addressable> request) =>
        new(FindScene(request) is { isLoaded: true } scene ? Scene.UnloadAsync(scene) : null);

    public SceneObject[]? GetSceneRoots(Handle<Addressable> request) =>
        FindScene(request) is { isValid: true } scene ? scene.GetRootObjects() : null;

    public bool SetActiveScene(Handle<Addressable> request)
    {
        Scene scene = FindScene(request);
        if (scene.isLoaded) Scene.active = scene;
        return scene.isLoaded;
    }

    Scene FindScene(Handle<Addressable> request) => SceneName(request) is { } name ? Scene.Find(name) : default;

    string? SceneName(Handle<Addressable> request) =>
        TryGetAddressable(request, out _, out ArchiveAddressableManifestItem item) ? Path.GetFileNameWithoutExtension(item.address) : null;
}
