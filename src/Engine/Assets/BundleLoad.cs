using System;
using System.Collections.Generic;
using System.Threading.Tasks;

namespace Engine;

/// <summary>A bundle on its way: read and built in the background, linked a little in each frame, and its pictures with it.</summary>
public sealed class BundleLoad : Operation
{
    /// <summary>Those still in the background, in order of start.</summary>
    static readonly List<BundleLoad> s_building = [];

    readonly Task<Bundle> _task;
    Bundle? _bundle;
    /// <summary>What was in the background when this one had been built: it may bring what the bundle points to.</summary>
    BundleLoad[] _others = [];
    bool _isTaken;

    internal BundleLoad(Func<Bundle> build)
    {
        _task = Background.Run(_ => build());
        s_building.Add(this);
        Start();
    }

    public override float progress => isDone ? 1 : _bundle != null ? 0.9f : 0;

    /// <summary>Why there will be no bundle.</summary>
    public Exception? failure { get; private set; }

    /// <summary>The bundle. Taken early, it is waited for; a load that failed throws its failure.</summary>
    public Bundle Take()
    {
        ((IAsyncResult)_task).AsyncWaitHandle.WaitOne();
        TakeOver();
        _isTaken = true;
        return _bundle ?? throw failure!;
    }

    /// <summary>
    /// Nobody wants it for now, so it isn't linked: what it points to may go before it is asked for again.
    /// False when it may be linked already, and must be taken and unloaded.
    /// </summary>
    public bool Forget() => _isTaken = _bundle == null && !isDone;

    protected override bool Advance()
    {
        if (!_task.IsCompleted) return false;
        TakeOver();
        if (_bundle == null || _isTaken) return true;
        if (!_bundle.HasAllBundles([]) && Array.Exists(_others, s_building.Contains)) return false;
        return _bundle.Link(Bundle.linkingEnd) && _bundle.Upload(Bundle.linkingEnd);
    }

    /// <summary>Makes a bundle that has been built known to the others.</summary>
    void TakeOver()
    {
        if (!s_building.Remove(this)) return;
        _others = [.. s_building];
        try
        {
            _bundle = Bundle.Register(_task.GetAwaiter().GetResult());
        }
        catch (Exception exception)
        {
            failure = exception;
        }
    }

    internal new static void Reset() => s_building.Clear();
}
