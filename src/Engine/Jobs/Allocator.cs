namespace Engine;

/// <summary>How long a block of native memory lives.</summary>
public enum Allocator
{
    None,
    /// <summary>Until the end of the frame; freeing it earlier does nothing. On background threads, until it is disposed.</summary>
    Temporary,
    /// <summary>Until its owner disposes it, which should be soon: for results that are passed to another job or the next frame.</summary>
    Job,
    /// <summary>Until its owner disposes it.</summary>
    Persistent,
}
