using System;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>What is called while a piece of file work goes on, and when it ends.</summary>
sealed class FileRequest
{
    public Action<int, int>? progress;
    public Action<string?>? finish;
    public Action<int, string?>? counted;
    public Action<string?, string?>? packChanged;
    public Action<Dictionary<string, object?>>? extracted;
}

/// <summary>
/// Hears how file work goes on that <see cref="AndroidUtils"/> asked for.
/// Each message is a JSON object that names its request in "instance-id"; one whose request isn't known, or is over, is passed over.
/// </summary>
[Stored]
sealed partial class FilesystemService : Component
{
    static readonly Dictionary<string, FileRequest> s_requests = [];

    /// <summary>Gives the tag to send along.</summary>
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
