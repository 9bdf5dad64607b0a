namespace Engine;

/// <summary>How long a block of native memory lives.</summary>
public enum Allocator
{
    None,
    /// <summary>
    /// The block is freed at the end of the frame; disposing it earlier does nothing. On background threads, it must be disposed.
    /// </summary>
    Temporary,
    /// <summary>
    /// The block lives until its owner disposes it, which should be soon: for results that are passed to another job or the next frame.
    /// </summary>
    Job,
    /// <summary>The block lives until its owner disposes it.</summary>
    Persistent,
}
