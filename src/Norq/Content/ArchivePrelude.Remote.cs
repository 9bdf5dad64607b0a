using System;
using System.Collections.Generic;
using System.IO;
using System.Security.Cryptography;
using System.Threading.Tasks;
using Engine;
using Norq.Networking;

namespace Norq.Archive;

// Downloads of single files.
public sealed partial class ArchivePrelude
{
    /// <summary>
    /// Extension of the signature that is stored next to a signed file, as created by "openssl dgst -sha256 -sign" with an ECDSA key.
    /// </summary>
    const string SIGNATURE = ".sig";

    /// <param name="uri">May contain slashes or backslashes.</param>
    /// <param name="sizeLimit">In bytes. Longer files are refused.</param>
    public Runnable<GetRemoteFileCtx> GetRemoteFile(string uri, int retryTimes, int sizeLimit = NetworkPacket.MAX_SIZE)
    {
        var ctx = new GetRemoteFileCtx();
        return new(ctx, RunGetRemoteFile(uri, retryTimes, sizeLimit, ctx), false);
    }

    /// <summary>Downloads the server's manifest and stores it.</summary>
    public Runnable<GetRemoteManifestCtx> GetRemoteManifest(string fileserver)
    {
        var ctx = new GetRemoteManifestCtx();
        return new(ctx, RunGetRemoteManifest(fileserver, ctx), false);
    }

    IEnumerator<Status> RunGetRemoteFile(string uri, int retryTimes, int sizeLimit, GetRemoteFileCtx ctx)
    {
        using var file = new RemoteFile(this, uri.Replace('\\', '/'), new ArchiveManifestItem { size = sizeLimit });
        Task loading = Task.Run(() => file.Load(retryTimes, ctx));
        while (!loading.IsCompleted)
        {
            RunCallbacks();
            yield return new Status(0, 0.9f * file.progress);
        }
        RunCallbacks();
        loading.GetAwaiter().GetResult();
    }

    IEnumerator<Status> RunGetRemoteManifest(string fileserver, GetRemoteManifestCtx ctx)
    {
        string uri = ArchiveManifest.GetRemotePathFromHashValue(fileserver, s_manifestName);
        Log.Info(TAG, $"RunGetRemoteManifest {uri}...");
        return RunGetManifest(uri, s_manifestName, ArchiveManifest.GetExternPathFromHashValue(s_manifestName), "", ctx);
    }

    /// <param name="path">Where the manifest is stored.</param>
    /// <param name="kind">Inserted before "manifest" in log messages, such as "app "; can be empty.</param>
    IEnumerator<Status> RunGetManifest(string uri, ulong name, string path, string kind, GetRemoteManifestCtx ctx)
    {
        using Runnable<GetRemoteFileCtx> file = GetRemoteFile(uri, MAX_REQUEST_RETRY_TIMES);
        using Runnable<GetRemoteFileCtx> signature = GetRemoteFile(uri + SIGNATURE, MAX_REQUEST_RETRY_TIMES);
        while (file.MoveNext()) yield return new Status(name, file.Current.progress);
        if (file.Ctx.bytes == null) yield break;
        if (contentKey != null)
        {
            while (signature.MoveNext()) yield return new Status(name, file.Current.progress);
            if (!IsSigned(uri, file.Ctx.bytes, signature.Ctx.bytes)) yield break;
        }

        byte[] password = ArchiveManifest.GetPasswordFromHashValue(name);
        if (ArchiveUtils.Deserialize<ArchiveManifest>(file.Ctx.bytes, password) is not { } manifest) yield break;
        for (int attempt = 0; attempt < MAX_WRITE_RETRY_TIMES && ctx.manifest == null; attempt++)
            try
            {
                Store(path, ArchiveUtils.Serialize(manifest, password));
                Log.Info(TAG, $"Get remote {kind}manifest with MinorVersion: {manifest.minorVersion}");
                ctx.manifest = manifest;
            }
            catch (Exception error)
            {
                Log.Warning(TAG, $"Failed to write {kind}manifest.\n{error}");
                ctx.exception = error;
            }
    }

    /// <summary>Writes a file. If there is a folder at its path, deletes that first.</summary>
    static void Store(string path, byte[] bytes)
    {
        if (Directory.Exists(path)) Directory.Delete(path, recursive: true);
        Files.WriteAtomically(path, bytes);
    }

    /// <summary>
    /// Whether content may be downloaded from this address. Content includes scripts, so HTTPS is required, except for this machine and a
    /// developer's file server.
    /// </summary>
    static bool IsSafe(string uri) =>
        Uri.TryCreate(uri, UriKind.Absolute, out Uri? parsed) && (parsed.Scheme == "https" || parsed.Scheme == "http" &&
            (parsed.IsLoopback || Framework.GetOverrideFileServer(out string developer) && uri.StartsWith(developer + "/", StringComparison.Ordinal)));

    /// <summary>
    /// Public key for checking the publisher's signatures: the Base64 text of a PEM file. If null, manifests are accepted unchecked, and
    /// updaters for the application are refused.
    /// </summary>
    static string? contentKey => Settings.Get("contentKey");

    static bool IsSigned(string name, byte[] bytes, byte[]? signature)
    {
        using var key = ECDsa.Create();
        if (contentKey != null) key.ImportSubjectPublicKeyInfo(Convert.FromBase64String(contentKey), out _);
        bool isSigned = contentKey != null && signature != null
            && key.VerifyData(bytes, signature, HashAlgorithmName.SHA256, DSASignatureFormat.Rfc3279DerSequence);
        if (!isSigned) Log.Error(TAG, $"Refused {name}: its signature is missing or wrong.");
        return isSigned;
    }
}
