using System;

namespace Engine;

/// <summary>Takes the mix to somebody's ears.</summary>
interface ISoundOutput
{
    bool isHeard { get; }

    /// <summary>How many bytes it takes now.</summary>
    int FindRoom();

    void Write(ReadOnlySpan<float> samples);
    void Close();
}
