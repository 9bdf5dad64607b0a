using System.Collections;
using System.Collections.Generic;
using Engine;

namespace Norq.Archive;

public sealed partial class ArchiveSystem
{
    /// <summary>
    /// A scene that is being loaded or unloaded. Its owner calls <see cref="MoveNext"/> once per frame until it returns false, which is one
    /// frame after the operation is complete.
    /// </summary>
    public struct WaitForSceneLoad : IEnumerable<float>, IEnumerator<float>
    {
        readonly Operation? _ao;
        int _finishFrame;

        internal WaitForSceneLoad(Operation? operation) => _ao = operation;

        /// <summary>The progress of loading or unloading, from 0 to 1.</summary>
        public float Current { get; private set; }
        readonly object IEnumerator.Current => Current;

        public bool MoveNext()
        {
            if (_ao == null) return false;
            Current = _ao.isDone ? 1 : _ao.progress;
            if (!_ao.isDone) return true;
            if (_finishFrame > 0) return false;
            _finishFrame = Time.frameCount;
            return true;
        }

        public readonly WaitForSceneLoad GetEnumerator() => this with { Current = 0 };
        readonly IEnumerator<float> IEnumerable<float>.GetEnumerator() => GetEnumerator();
        readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

        public readonly void Reset() { }
        public readonly void Dispose() { }
    }
}
