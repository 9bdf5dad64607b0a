/// <summary>What listeners of a numbered event receive.</summary>
public sealed class TweenEvent(int id, object? data)
{
    public int id { get; } = id;
    public object? data { get; } = data;
}
