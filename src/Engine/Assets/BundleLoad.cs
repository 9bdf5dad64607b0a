using System;
using System.Collections.Generic;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// Loads a bundle: reads and builds it in the background, then links it and uploads its textures, for a few milliseconds per frame.
/// </summary>
public sealed class BundleLoad : Operation
{
    /// <summary>All load operations that haven't registered their bundles yet, in the order in which they were started.</summary>
    static readonly List<BundleLoad> s_building = [];

    readonly Task<Bundle> _task;
    Bundle? _bundle;
    /// <summary>
    /// Other loads that hadn't registered their bundles when this load did. Linking waits for them if a needed bundle is missing.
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
    /// Skips the linking of a bundle that is no longer needed. Returns false if the linking may already have started.
    /// In both cases, the caller must still <see cref="Take"/> the bundle and unload it.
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

    /// <summary>Gets the bundle from the background task and registers it, so that other bundles can refer to its objects.</summary>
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
