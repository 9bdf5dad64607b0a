using System;
using System.Collections;
using System.Collections.Generic;
using Norq.Utils;

namespace Norq.Archive;

public sealed partial class ArchiveSystem
{
    /// <summary>
    /// A pending request for an asset. Its owner calls <see cref="MoveNext"/> once per frame until it returns false, and then gets the
    /// asset or reads the error.
    /// </summary>
    public struct WaitForLoad : IEnumerable<float>, IEnumerator<float>
    {
        public const string NOT_ALIVE_ERROR = "[ArchiveSystem] The owner of this ContentBundle does NOT alive anymore.";

        readonly ArchiveSystem? _master;
        readonly Handle<Addressable> _request;
        bool _finished;

        internal WaitForLoad(ArchiveSystem? master, Handle<Addressable> request)
        {
            _master = master;
            _request = request;
            Error = master == null ? NOT_ALIVE_ERROR : null;
        }

        /// <summary>False if there is no asset at the requested address.</summary>
        public readonly bool IsCreated => _master != null;
        /// <summary>
        /// Whether loading has ended, with or without success. Reading this also updates <see cref="Current"/> and <see cref="Error"/>.
        /// </summary>
        public bool IsDone => !MoveNext();
        public readonly Handle<Addressable> Handle => _request;
        public string? Error { get; private set; }
        /// <summary>The progress of the request, from 0 to 1.</summary>
        public float Current { get; private set; }
        readonly object IEnumerator.Current => Current;

        public bool MoveNext()
        {
            if (_master == null || Error != null || _finished) return false;
            bool isLoading = _master.RequestMoveNext(_request, out float progress, out string? error);
            Current = progress;
            Error = error;
            _finished = !isLoading;
            return isLoading;
        }

        public readonly Object? Get(Type type) => Master.Get(_request, type);
        public readonly T? Get<T>() where T : Object => Master.Get<T>(_request);
        public readonly void Unload() => Master.Unload(_request);

        /// <summary>Returns a new enumerator for the same request.</summary>
        public readonly WaitForLoad GetEnumerator() => new(_master, _request) { Error = null };
        readonly IEnumerator<float> IEnumerable<float>.GetEnumerator() => GetEnumerator();
        readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

        public readonly void Reset() { }
        public readonly void Dispose() { }

        readonly ArchiveSystem Master => _master ?? throw new InvalidOperationException(NOT_ALIVE_ERROR);
    }
}
