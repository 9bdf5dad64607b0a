namespace Engine;

/// <summary>A component that its use changes. Who gives out its object again, as a pool does, has it made as new before.</summary>
public interface IReusable
{
    /// <summary>It is off, and comes again as on a new copy.</summary>
    /// <param name="template">The same component of what was copied; none for one that was added since.</param>
    /// <param name="copy">All that is given out again. What lies beyond stays as it is.</param>
    void Renew(Component? template, Transform copy);
}
