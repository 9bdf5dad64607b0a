namespace Engine.Profiling;

/// <summary>Markers that scripts may put around their work. They have no effect.</summary>
public static class Profiler
{
    public static void BeginSample(string? name, Object? targetObject = null) { }
    public static void EndSample() { }
}
