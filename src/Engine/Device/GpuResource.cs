using System;
using System.Collections.Generic;
using System.Diagnostics;

namespace Engine;

/// <summary>An object on the graphics card that exists until it is disposed. Used only on the main thread.</summary>
public abstract class GpuResource : IDisposable
{
    static readonly List<GpuResource> s_living = [];

    int _index;
#if DEBUG
    readonly StackTrace _creationTrace = new(2, fNeedFileInfo: false);
#endif

    /// <summary>OpenGL's id of the object; 0 once it is disposed.</summary>
    internal uint id { get; private set; }
    public string name { get; }
    public bool isAlive => id != 0;

    protected GpuResource(string name) => this.name = name;

    /// <summary>
    /// Takes ownership of an OpenGL object. Constructors should check their arguments before they call this, because an exception after it
    /// would leak the object.
    /// </summary>
    protected void Own(uint id)
    {
        this.id = id;
        _index = s_living.Count;
        s_living.Add(this);
    }

    public void Dispose()
    {
        if (id == 0) return;
        Free();
        id = 0;
        GpuResource last = s_living[^1];
        s_living[_index] = last;
        last._index = _index;
        s_living.RemoveAt(s_living.Count - 1);
    }

    protected abstract void Free();

    /// <summary>
    /// Number of resources that aren't disposed yet. If it is higher after an operation than before, the operation has leaked resources.
    /// </summary>
    public static int livingCount => s_living.Count;

    /// <summary>
    /// Logs and frees resources that were never disposed. Debug builds also log the method that created them.
    /// Returns whether there were any.
    /// </summary>
    internal static bool ReportLeaks()
    {
        bool leaked = s_living.Count > 0;
        while (s_living.Count > 0)
        {
            GpuResource resource = s_living[^1];
            Log.Error("Device", $"{resource.GetType().Name} '{resource.name}' was never disposed{resource.DescribeCreator()}");
            resource.Dispose();
        }
        return leaked;
    }

    string DescribeCreator()
    {
#if DEBUG
        foreach (StackFrame frame in _creationTrace.GetFrames())
            if (frame.GetMethod() is { DeclaringType: { } type } method && !typeof(GpuResource).IsAssignableFrom(type))
                return $", made by {type.FullName}.{method.Name}";
#endif
        return "";
    }
}
