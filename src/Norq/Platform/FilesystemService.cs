using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>The callbacks of a file operation.</summary>
sealed class FileRequest
{
    public Action<int, int>? progress;
    public Action<string?>? finish;
    public Action<int, string?>? counted;
    public Action<string?, string?>? packChanged;
    public Action<Dictionary<string, object?>>? extracted;
}

/// <summary>
/// Receives the phone's reports about file operations, and calls the callbacks of their requests.
/// A report is a JSON object that contains the request's tag as "instance-id".
/// </summary>
[Stored]
sealed partial class FilesystemService : Component
{
    static readonly Dictionary<string, FileRequest> s_requests = [];

    /// <summary>Registers a request, and returns a new tag that identifies it in the phone's reports.</summary>
    public static string Add(FileRequest request)
    {
        string tag = AndroidUtils.NewTag();
        s_requests.Add(tag, request);
        return tag;
    }

    public static void ForgetPacks()
    {
        foreach ((string tag, FileRequest request) in s_requests.ToArray())
            if (request.packChanged != null) s_requests.Remove(tag);
    }

    public void FilesystemDidMoveFiles(string json) => Advance(json);
    public void FilesystemDidFinishMoveFiles(string json) => Finish(json);
    public void FilesystemPlayAssetDidCopyFiles(string json) => Advance(json);
    public void FilesystemPlayAssetDidFinishCopyFiles(string json) => Finish(json);
    public void FilesystemDidExtractObbFiles(string json) => Advance(json);
    public void FilesystemDidFinishExtractObbFiles(string json) => Finish(json);

    public void FileSystemDidRequestObbFileCount(string json) =>
        Find(json, out Dictionary<string, object?> reply)?.counted?.Invoke(reply.GetIfAvailable<int>("total"), reply.GetIfAvailable<string>("error"));

    public void FileSystemRequestPlayAssetPack(string json) =>
        Find(json, out Dictionary<string, object?> reply)?.packChanged?.Invoke(reply.GetIfAvailable<string>("key"), reply.GetIfAvailable<string>("data"));

    public void FilesystemExtractAssetsNotify(string json) =>
        Find(json, out Dictionary<string, object?> reply, isLast: true)?.extracted?.Invoke(reply);

    static void Advance(string json) =>
        Find(json, out Dictionary<string, object?> reply)?.progress?.Invoke(reply.GetIfAvailable<int>("total"), reply.GetIfAvailable<int>("completed"));

    static void Finish(string json) =>
        Find(json, out Dictionary<string, object?> reply, isLast: true)?.finish?.Invoke(reply.GetIfAvailable<string>("error"));

    static FileRequest? Find(string json, out Dictionary<string, object?> reply, bool isLast = false)
    {
        reply = Json.ReadObject(json);
        string tag = reply.GetIfAvailable<string>("instance-id") ?? "";
        if (!s_requests.TryGetValue(tag, out FileRequest? request)) return null;
        if (isLast) s_requests.Remove(tag);
        return request;
    }
}
