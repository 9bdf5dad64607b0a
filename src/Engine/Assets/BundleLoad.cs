using System;
using System.Collections.Generic;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// Loads a bundle: reads and builds it in the background, then links it and uploads its textures, for a few milliseconds per frame.
/// </summary>
public sealed class BundleLoad : Operation
{
    /// <summary>Loads whose bundles aren't registered yet, in the order of their start.</summary>
    static readonly List<BundleLoad> s_building = [];

    readonly Task<Bundle> _task;
    Bundle? _bundle;
    /// <summary>
    /// Other loads that hadn't registered their bundles yet when this load registered its own. Linking may have to wait for them, because
    /// this load's bundle may refer to theirs.
    /// </summary>
    BundleLoad[] _others = [];
    bool _isTaken;

    internal BundleLoad(Func<Bundle> build)
    {
        _task = Background.Run(_ => build());
        s_building.Add(this);
        Start();
    }

    public override float progress => isDone ? 1 : _bundle != null ? 0.9f : 0;

    /// <summary>The error if the bundle couldn't be loaded, else null.</summary>
    public Exception? failure { get; private set; }

    /// <summary>Returns the bundle, waiting for it if necessary. Throws <see cref="failure"/> if it couldn't be loaded.</summary>
    public Bundle Take()
    {
        ((IAsyncResult)_task).AsyncWaitHandle.WaitOne();
        TakeOver();
        _isTaken = true;
        return _bundle ?? throw failure!;
    }

    /// <summary>
    /// Called when the bundle is no longer needed. The load then ends without linking the bundle to others, because these may be unloaded,
    /// too. Returns false if it is too late for this. The caller must still call <see cref="Take"/> and unload the bundle: immediately if
    /// this returns false, otherwise when the load is done.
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

    /// <summary>Registers a bundle that has been built, so that others can refer to it.</summary>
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
