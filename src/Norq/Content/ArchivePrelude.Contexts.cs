using System;
using System.Collections.Generic;

namespace Norq.Archive;

// What comes of each step.
public sealed partial class ArchivePrelude
{
    public enum UpdateFilesStatus { SUCCESS, TIMEOUT, MISMATCH, EXCEPTION }

    public class CheckManifestsCtx
    {
        public ArchiveManifest? manifest;
    }

    public class CheckFilesCtx
    {
        /// <summary>All files are there and intact.</summary>
        public bool completeness;
    }

    public class GetRemoteManifestCtx
    {
        public ArchiveManifest? manifest;
        /// <summary>Why it couldn't be written.</summary>
        public Exception? exception;
    }

    public class GetBrokenFilesCtx
    {
        public List<ArchiveManifestItem> files = [];
        /// <summary>Of these files.</summary>
        public long size;
        /// <summary>What earlier runs have downloaded already.</summary>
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
        /// <summary>The file that failed.</summary>
        public ArchiveManifestItem file;
        /// <summary>Of what came in its place.</summary>
        public int checksum;
        /// <summary>Why it couldn't be written.</summary>
        public Exception? exception;
    }

    public class GetRemoteFileCtx
    {
        /// <summary>None when no attempt succeeded.</summary>
        public byte[]? bytes;
        public int checksum;
    }

    public sealed class GetAppRemoteManifestCtx : GetRemoteManifestCtx;
    public sealed class GetAppBrokenFilesCtx : GetBrokenFilesCtx;
    public sealed class UpdateAppFilesCtx : UpdateFilesCtx;
}
