namespace Engine;

/// <summary>How long a block of native memory lives.</summary>
public enum Allocator
{
    None,
    /// <summary>Until the end of the frame; freeing it earlier does nothing. In background work it lives until it is disposed.</summary>
    Temporary,
    /// <summary>Until its owner disposes it, soon: results on their way from one job or frame to the next.</summary>
    Job,
    /// <summary>Until its owner disposes it.</summary>
    Persistent,
}
