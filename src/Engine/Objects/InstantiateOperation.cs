using System;
using System.Diagnostics;

namespace Engine;

/// <summary>Makes copies of an object over several frames.</summary>
public sealed class InstantiateOperation<T> : Operation where T : Object
{
    /// <summary>After this time, no more copies are started in a frame. All running operations share it.</summary>
    const int MILLISECONDS_A_FRAME = 2;

    readonly T? _original;
    readonly Transform? _parent;
    readonly Action<SceneObject>? _prepare;
    readonly T?[] _copies;
    int _count;
    bool _isCancelled;

    internal InstantiateOperation(T? original, int count, Transform? parent, Action<SceneObject>? prepare)
    {
        (_original, _parent, _prepare, _copies) = (original, parent, prepare, new T?[count]);
        Start();
    }

    /// <summary>
    /// Empty until all copies are made. If the original or the parent is destroyed before that, the missing copies are null.
    /// </summary>
    public T?[] result => isDone && !_isCancelled ? _copies : [];

    public override float progress => isDone ? 1 : (float)_count / _copies.Length;

    /// <summary>Stops copying and destroys the copies made so far. Has no effect once the operation is done.</summary>
    public void Cancel()
    {
        if (isDone || _isCancelled) return;
        _isCancelled = true;
        foreach (T? copy in _copies) Object.Destroy(copy is Component component && copy != null ? component.sceneObject : copy);
    }

    protected override bool Advance()
    {
        if (_isCancelled) return true;
        while (_count < _copies.Length && s_copyTicks < Stopwatch.Frequency * MILLISECONDS_A_FRAME / 1000)
        {
            long start = Stopwatch.GetTimestamp();
            bool isParentGone = _parent is not null && _parent == null;
            _copies[_count++] = isParentGone ? null : Object.Instantiate(_original, _parent, _prepare);
            s_copyTicks += Stopwatch.GetTimestamp() - start;
        }
        return _count == _copies.Length;
    }
}
