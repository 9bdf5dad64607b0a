using System;
using System.Collections.Generic;
using System.Threading.Tasks;

namespace Engine;

/// <summary>A bundle on its way: read and built in the background, linked a little in each frame.</summary>
public sealed class BundleLoad
{
    static int s_lastNumber;

    readonly Task<Bundle> _building;
    readonly int _number = ++s_lastNumber;
    int _lastBefore;
    Bundle? _bundle;

    internal BundleLoad(Task<Bundle> building) => _building = building;

    /// <summary>Also when it failed.</summary>
    public bool isDone { get; private set; }

    /// <summary>From 0 to 1.</summary>
    public float progress => isDone ? 1 : _bundle != null ? 0.9f : 0;

    /// <summary>Why there will be no bundle.</summary>
    public Exception? failure { get; private set; }

    /// <summary>The bundle. Taken early, it is waited for; a load that failed throws its failure.</summary>
    public Bundle Take()
    {
        if (_bundle == null && failure == null)
        {
            ((IAsyncResult)_building).AsyncWaitHandle.WaitOne();
            TakeOver();
        }
        isDone = true;
        return _bundle ?? throw failure!;
    }

    internal bool isBuilding => !_building.IsCompleted;

    /// <summary>Makes a bundle that is built known to the others.</summary>
    internal void TakeOver()
    {
        if (_bundle != null || isDone || isBuilding) return;
        _lastBefore = s_lastNumber;
        try
        {
            _bundle = Bundle.Register(_building.GetAwaiter().GetResult());
        }
        catch (Exception exception)
        {
            failure = exception;
            isDone = true;
        }
    }

    /// <summary>False when the time is up.</summary>
    internal bool Continue(long end, List<BundleLoad> loads)
    {
        if (isDone || _bundle == null || !_bundle.HasAllBundles([]) && MayStillCome(loads)) return true;
        return isDone = _bundle.Link(end);
    }

    /// <summary>Whether a load that began before this one was built is still in the background: it may bring what this one points to.</summary>
    bool MayStillCome(List<BundleLoad> loads)
    {
        foreach (BundleLoad load in loads)
            if (load.isBuilding && load._number <= _lastBefore) return true;
        return false;
    }
}
