namespace Engine;

/// <summary>How long a block of native memory lives.</summary>
public enum Allocator
{
    None,
    /// <summary>
    /// The block is freed automatically at the end of the frame.
    /// But threads that run no jobs, such as those of <see cref="Background"/>, must dispose it.
    /// </summary>
    Temporary,
    /// <summary>
    /// For data that is needed briefly, such as results that are passed to another job or the next frame. The block lives until its owner
    /// disposes it.
    /// </summary>
    Job,
    /// <summary>The block lives until its owner disposes it.</summary>
    Persistent,
}
