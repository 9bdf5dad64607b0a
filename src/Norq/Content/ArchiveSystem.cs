using System;
using System.Collections;
using System.IO;
using System.Linq;
using System.Text;
using Engine;
using Norq.Utils;

namespace Norq.Archive;

/// <summary>Type tag for the handle of a requested asset.</summary>
public struct Addressable;
/// <summary>Type tag for handles of content files. Only scripts use it.</summary>
public struct Archive;

/// <summary>
/// Provides the game's files, assets and scenes by name. Requests for assets return handles, which must be released with
/// <see cref="Unload(Handle{Addressable})"/>.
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

    /// <summary>Replaces the current content with the content of the manifest. Before the first call, no asset can be found.</summary>
    public IEnumerator Initialize(ArchiveManifest manifest)
    {
        yield return Clear();
        _manifest = manifest;
        _bundles = new ContentBundleArchive[manifest.items.Length];
        string name = ArchiveManifest.ARCHIVE_ADDRESSABLE_MANIFEST_NAME;
        _addressableManifest =
            ArchiveUtils.Deserialize<ArchiveAddressableManifest>(Fetch(name), ArchiveManifest.GetPassword(name)) ?? new();
    }

    /// <summary>Whether this is the name hash of a game file: a content file, a manifest, the database or the updater.</summary>
    internal bool IsContent(ulong hash) => _manifest.Contains(hash) || Array.Exists(
        [
            ArchiveManifest.ARCHIVE_MANIFEST_NAME, ArchiveManifest.ARCHIVE_ADDRESSABLE_MANIFEST_NAME,
            ArchiveManifest.ARCHIVE_DATABASE_NAME, ArchiveManifest.APP_MANIFEST_NAME, ArchiveManifest.APP_UPDATER_NAME,
        ],
        name => ArchiveManifest.GetHashValue(name) == hash);

    /// <summary>Returns the bytes of a content file. Throws if there is no such file.</summary>
    public byte[] Fetch(string name)
    {
        string path = ArchiveManifest.GetValidPathFromHashValue(ArchiveManifest.GetHashValue(name));
        return File.Exists(path) ? Files.Read(path) : throw new FileNotFoundException($"There is no content file \"{name}\"", path);
    }

    public string FetchToStr(string name) => Encoding.UTF8.GetString(Fetch(name));

    public bool Contains(string address) => _addressableManifest.Contains(address);

    public string[] GetAddressabelsStartsWith(string prefix) =>
        _addressableManifest.Addressables.Where(name => name.StartsWith(prefix, StringComparison.InvariantCulture)).ToArray();

    /// <summary>Returns the names of content files in the order of the manifest.</summary>
    public string[] GetArchivesStartsWith(string prefix) =>
        _manifest.items.Select(item => item.name).Where(name => name.StartsWith(prefix, StringComparison.InvariantCulture)).ToArray();

    /// <summary>Requests an asset, and waits until its bundle is loaded. Returns an invalid handle if there is no such asset.</summary>
    public Handle<Addressable> Load(string address) => Request(address, isAsync: false);

    public WaitForLoad LoadAsync(string address) => Wait(Request(address, isAsync: true));

    public Handle<Addressable> AliaseLoad(string aliase) => TryResolve(aliase, out string address) ? Load(address) : default;
    public WaitForLoad AliaseLoadAsync(string aliase) => TryResolve(aliase, out string address) ? LoadAsync(address) : Wait(default);

    /// <summary>Ends a request. Does nothing if it has already ended.</summary>
    public void Unload(Handle<Addressable> request)
    {
        if (!_requests.TryGet(request, out AddressableRequest entry)) return;
        _requests.Remove(request);
        ReleaseRequest(entry.archive);
        TryMakeRoom(0);
    }

    public void Unload(WaitForLoad request) => Unload(request.Handle);

    /// <summary>Ends the request, if there is one, and invalidates the handle.</summary>
    internal static void Release(ref Handle<Addressable> request)
    {
        if (request.IsValid()) Instance.Unload(request);
        request.Invalidate();
    }

    /// <summary>Returns null if the request has ended, its bundle isn't loaded, or the bundle has no such asset of that type.</summary>
    public Object? Get(Handle<Addressable> request, Type type)
    {
        if (!TryGetAddressable(request, out int index, out ArchiveAddressableManifestItem item)) return null;
        Object? asset = _bundles[index].ContentBundle?.LoadAsset(item.address, type);
        if (asset is SceneObject template) _templates.TryAdd(template, index);
        return asset;
    }

    public T? Get<T>(Handle<Addressable> request) where T : Object => Get(request, typeof(T)) as T;

    /// <summary>Returns whether the request is still loading. If it failed, returns false and sets the error.</summary>
    public bool RequestMoveNext(Handle<Addressable> request, out float progress, out string? error)
    {
        progress = 0;
        error = null;
        if (!_requests.TryGet(request, out AddressableRequest entry))
        {
            error = "The owner of this ContentBundle does NOT alive anymore.";
            return false;
        }
        if (!IsSettled(entry.archive, ref error)) return true;
        if (error != null) return false;

        ReadOnlySpan<int> dependencies = DependenciesOf(entry.archive);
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
        if (!_requests.TryGet(request, out AddressableRequest entry) || !_addressableManifest.TryGetItem(entry.name, out item))
            return false;
        index = entry.archive;
        return true;
    }
}
