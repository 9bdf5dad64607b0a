namespace Engine.Profiling;

/// <summary>Markers that scripts may put around their work. They do nothing: frames are measured with external tools.</summary>
public static class Profiler
{
    public static void BeginSample(string? name, Object? targetObject = null) { }
    public static void EndSample() { }
}
