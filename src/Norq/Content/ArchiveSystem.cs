using System;
using System.Collections;
using System.IO;
using System.Linq;
using System.Text;
using Engine;
using Norq.Utils;

namespace Norq.Archive;

/// <summary>Tags the handle of a request for an asset.</summary>
public struct Addressable;
/// <summary>Tags the handle of a content file, for scripts that keep their own.</summary>
public struct Archive;

/// <summary>
/// The game's content: files by name, and assets and scenes by the names under which the release lists them.
/// Whoever asks for an asset gets a handle and gives it back with <see cref="Unload(Handle{Addressable})"/>;
/// bundles are shared between requests and unloaded when memory gets scarce.
/// </summary>
public sealed partial class ArchiveSystem : IGlobalSystem
{
    const string TAG = "ArchiveSystem";

    readonly record struct AddressableRequest(int archive, string name);

    readonly HandleEntries<Addressable, AddressableRequest> _requests = new();
    ArchiveManifest _manifest = new();
    ArchiveAddressableManifest _addressableManifest = new();

    public static ArchiveSystem Instance { get; private set; } = null!;

    public void OnInitialize()
    {
        SetCacheLimits(PresetFor(SystemInfo.systemMemorySize), CACHE_SHARE);
        Instance = this;
    }

    public IEnumerator OnReset()
    {
        yield return Clear();
    }

    /// <summary>Takes the content in force. Before that no asset can be found.</summary>
    public IEnumerator Initialize(ArchiveManifest manifest)
    {
        yield return Clear();
        _manifest = manifest;
        _bundles = new ContentBundleArchive[manifest.items.Length];
        string name = ArchiveManifest.ARCHIVE_ADDRESSABLE_MANIFEST_NAME;
        _addressableManifest =
            ArchiveUtils.Deserialize<ArchiveAddressableManifest>(Fetch(name), ArchiveManifest.GetPassword(name)) ?? new();
    }

    /// <summary>Whether a content file, or one of the lists that the game keeps beside them, lies under this hash.</summary>
    internal bool IsContent(ulong hash) => _manifest.Contains(hash) || Array.Exists(
        [
            ArchiveManifest.ARCHIVE_MANIFEST_NAME, ArchiveManifest.ARCHIVE_ADDRESSABLE_MANIFEST_NAME,
            ArchiveManifest.ARCHIVE_DATABASE_NAME, ArchiveManifest.APP_MANIFEST_NAME, ArchiveManifest.APP_UPDATER_NAME,
        ],
        name => ArchiveManifest.GetHashValue(name) == hash);

    /// <summary>The bytes of a content file. One that isn't there is an error that names it.</summary>
    public byte[] Fetch(string name)
    {
        string path = ArchiveManifest.GetValidPathFromHashValue(ArchiveManifest.GetHashValue(name));
        return File.Exists(path) ? File.ReadAllBytes(path) : throw new FileNotFoundException($"There is no content file \"{name}\"", path);
    }

    public string FetchToStr(string name) => Encoding.UTF8.GetString(Fetch(name));

    public bool Contains(string address) => _addressableManifest.Contains(address);

    public string[] GetAddressabelsStartsWith(string prefix) =>
        _addressableManifest.Addressables.Where(name => name.StartsWith(prefix, StringComparison.InvariantCulture)).ToArray();

    /// <summary>Content files, in the order of the manifest.</summary>
    public string[] GetArchivesStartsWith(string prefix) =>
        _manifest.items.Select(item => item.name).Where(name => name.StartsWith(prefix, StringComparison.InvariantCulture)).ToArray();

    /// <summary>The bundle is loaded when the call returns. An address that isn't listed gives the invalid handle.</summary>
    public Handle<Addressable> Load(string address) => Request(address, isAsync: false);

    public WaitForLoad LoadAsync(string address) => Wait(Request(address, isAsync: true));

    public Handle<Addressable> AliaseLoad(string aliase) => TryResolve(aliase, out string address) ? Load(address) : default;
    public WaitForLoad AliaseLoadAsync(string aliase) => TryResolve(aliase, out string address) ? LoadAsync(address) : Wait(default);

    /// <summary>Ends a request. One that has ended is left alone.</summary>
    public void Unload(Handle<Addressable> request)
    {
        if (!_requests.TryGet(request, out AddressableRequest asked)) return;
        _requests.Remove(request);
        Leave(asked.archive);
        TryMakeRoom(0);
    }

    public void Unload(WaitForLoad request) => Unload(request.Handle);

    /// <summary>For an owner that may have no request, and has none afterwards.</summary>
    internal static void Release(ref Handle<Addressable> request)
    {
        if (request.IsValid()) Instance.Unload(request);
        request.Invalidate();
    }

    /// <summary>None when the request has ended, its bundle isn't loaded yet, or it has no such asset of that type.</summary>
    public Object? Get(Handle<Addressable> request, Type type)
    {
        if (!TryGetAddressable(request, out int index, out ArchiveAddressableManifestItem item)) return null;
        Object? asset = _bundles[index].ContentBundle?.LoadAsset(item.address, type);
        if (asset is SceneObject template) _templates.TryAdd(template, index);
        return asset;
    }

    public T? Get<T>(Handle<Addressable> request) where T : Object => Get(request, typeof(T)) as T;

    /// <summary>How far a request is: false when it is over, with an error if it failed.</summary>
    public bool RequestMoveNext(Handle<Addressable> request, out float progress, out string? error)
    {
        progress = 0;
        error = null;
        if (!_requests.TryGet(request, out AddressableRequest asked))
        {
            error = "The owner of this ContentBundle does NOT alive anymore.";
            return false;
        }
        if (!IsSettled(asked.archive, ref error)) return true;
        if (error != null) return false;

        ReadOnlySpan<int> dependencies = DependenciesOf(asked.archive);
        progress = 1f / (dependencies.Length + 2);
        for (int i = 0; i < dependencies.Length; i++)
        {
            if (!IsSettled(dependencies[i], ref error)) return true;
            if (error != null) return false;
            progress = (i + 1f) / (dependencies.Length + 2);
        }
        progress = 1;
        return false;
    }

    Handle<Addressable> Request(string address, bool isAsync)
    {
        if (!_addressableManifest.TryGetItem(address, out ArchiveAddressableManifestItem item))
        {
            Log.Warning(TAG, $"Invalid address {address}.");
            return default;
        }
        if (!_manifest.TryGetIndex(item.archive, out int index)) return default;
        Handle<Addressable> request = _requests.Add(new AddressableRequest(index, address));
        TryIncreaseRc(index, user: true, isAsync);
        TryMakeRoom(0);
        return request;
    }

    WaitForLoad Wait(Handle<Addressable> request) => request.IsValid() ? new WaitForLoad(this, request) : new WaitForLoad(null, default);

    bool TryResolve(string alias, out string address)
    {
        if (_addressableManifest.TryGetName(alias, out address!)) return true;
        Log.Warning(TAG, $"Invalid aliase {alias}.");
        return false;
    }

    bool TryGetAddressable(Handle<Addressable> request, out int index, out ArchiveAddressableManifestItem item)
    {
        index = 0;
        item = default;
        if (!_requests.TryGet(request, out AddressableRequest asked) || !_addressableManifest.TryGetItem(asked.name, out item))
            return false;
        index = asked.archive;
        return true;
    }
}
