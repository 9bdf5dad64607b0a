using System;
using System.IO;
using Engine;
using Norq.Utils;

namespace Norq.Archive;

// Scenes are asked for like assets, and then opened by the request for them.
public sealed partial class ArchiveSystem
{
    /// <param name="additive">Beside the open scenes, not in their place.</param>
    public WaitForSceneLoad LoadSceneAsync(Handle<Addressable> request, bool additive) =>
        new(SceneName(request, out Bundle? bundle) is not { } name ? null
            : bundle?.LoadSceneAsync(name, additive) ?? throw new ArgumentException($"The scene \"{name}\" isn't loaded yet"));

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

    Scene FindScene(Handle<Addressable> request) =>
        SceneName(request, out Bundle? bundle) is { } name && bundle is not null ? bundle.FindOpenScene(name) : default;

    /// <param name="bundle">Null until it is loaded.</param>
    string? SceneName(Handle<Addressable> request, out Bundle? bundle)
    {
        bool isKnown = TryGetAddressable(request, out int index, out ArchiveAddressableManifestItem item);
        bundle = isKnown ? _bundles[index].ContentBundle : null;
        return isKnown ? Path.GetFileNameWithoutExtension(item.address) : null;
    }
}
