using System;

namespace Engine;

/// <summary>Plays the mixed sound.</summary>
interface ISoundOutput
{
    bool isHeard { get; }

    /// <summary>How many bytes can be written now.</summary>
    int GetWritableBytes();

    void Write(ReadOnlySpan<float> samples);
    void Close();
}
