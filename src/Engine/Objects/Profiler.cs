namespace Engine.Profiling;

/// <summary>Marks that scripts may leave around work. They record nothing: the frame is measured from outside.</summary>
public static class Profiler
{
    public static void BeginSample(string? name, Object? targetObject = null) { }
    public static void EndSample() { }
}
