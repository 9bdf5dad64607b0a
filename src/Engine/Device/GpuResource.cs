using System;
using System.Collections.Generic;
using System.Diagnostics;

namespace Engine;

/// <summary>Something that lives on the graphics card until it is disposed. All of them are used on the main thread only.</summary>
public abstract class GpuResource : IDisposable
{
    static readonly List<GpuResource> s_living = [];

    int _place;
#if DEBUG
    readonly StackTrace _maker = new(2, fNeedFileInfo: false);
#endif

    /// <summary>The graphics library's number for it.</summary>
    internal uint id { get; private set; }
    public string name { get; }
    public bool isAlive => id != 0;

    protected GpuResource(string name) => this.name = name;

    /// <summary>From here on it must be disposed. Arguments are checked before.</summary>
    protected void Own(uint id)
    {
        this.id = id;
        _place = s_living.Count;
        s_living.Add(this);
    }

    public void Dispose()
    {
        if (id == 0) return;
        Free();
        id = 0;
        GpuResource last = s_living[^1];
        s_living[_place] = last;
        last._place = _place;
        s_living.RemoveAt(s_living.Count - 1);
    }

    protected abstract void Free();

    /// <summary>How many there are: the same number before and after a piece of work means that it cleans up.</summary>
    public static int livingCount => s_living.Count;

    /// <summary>Names what was never disposed, in Debug builds with the method that made it, and frees it.</summary>
    internal static bool ReportLeaks()
    {
        bool leaked = s_living.Count > 0;
        while (s_living.Count > 0)
        {
            GpuResource resource = s_living[^1];
            Log.Error("Device", $"{resource.GetType().Name} '{resource.name}' was never disposed{resource.Maker()}");
            resource.Dispose();
        }
        return leaked;
    }

    string Maker()
    {
#if DEBUG
        foreach (StackFrame frame in _maker.GetFrames())
            if (frame.GetMethod() is { DeclaringType: { } type } method && !typeof(GpuResource).IsAssignableFrom(type))
                return $", made by {type.FullName}.{method.Name}";
#endif
        return "";
    }
}
