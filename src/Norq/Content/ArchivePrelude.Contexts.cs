using System;
using System.Collections.Generic;

namespace Norq.Archive;

// The results of the update operations.
public sealed partial class ArchivePrelude
{
    public enum UpdateFilesStatus { SUCCESS, TIMEOUT, MISMATCH, EXCEPTION }

    public class CheckManifestsCtx
    {
        public ArchiveManifest? manifest;
    }

    public class CheckFilesCtx
    {
        /// <summary>Whether all files exist and are intact.</summary>
        public bool completeness;
    }

    public class GetRemoteManifestCtx
    {
        public ArchiveManifest? manifest;
        /// <summary>
        /// The last error that occurred while the manifest was written; null if there was none. A later attempt may have succeeded.
        /// </summary>
        public Exception? exception;
    }

    public class GetBrokenFilesCtx
    {
        public List<ArchiveManifestItem> files = [];
        /// <summary>Total size of <see cref="files"/> in bytes.</summary>
        public long size;
        /// <summary>Bytes that earlier, interrupted updates have already downloaded. They aren't included in <see cref="size"/>.</summary>
        public long lastCompleteSize;

        internal void Add(in ArchiveManifestItem item)
        {
            files.Add(item);
            size += item.size;
        }
    }

    public class UpdateFilesCtx
    {
        public UpdateFilesStatus status;
        /// <summary>In the result for a single file: this file. In the result of a whole update: a file that couldn't be updated.</summary>
        public ArchiveManifestItem file;
        /// <summary>Checksum of the received data. Only set if <see cref="status"/> is <see cref="UpdateFilesStatus.MISMATCH"/>.</summary>
        public int checksum;
        /// <summary>Why the file couldn't be written; null if there was no error.</summary>
        public Exception? exception;
    }

    public class GetRemoteFileCtx
    {
        /// <summary>The file's content; null if the download failed.</summary>
        public byte[]? bytes;
        public int checksum;
    }

    public sealed class GetAppRemoteManifestCtx : GetRemoteManifestCtx;
    public sealed class GetAppBrokenFilesCtx : GetBrokenFilesCtx;
    public sealed class UpdateAppFilesCtx : UpdateFilesCtx;
}
