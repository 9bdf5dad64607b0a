using System;
using Engine;

namespace Norq;

/// <summary>Averages the frame rate over the last frames. Until there are enough frames, the missing ones count as 0.</summary>
[Stored]
public sealed partial class FPSCounter : Behaviour
{
    public int frameRange = 60;

    int _lastRenderedFrameCount = -1;
    int[] _fpsBuffer = [];
    int _fpsBufferIndex;
    float _averageFPS;

    public float GetAverageFPS() => _averageFPS;

    protected override void OnUpdate()
    {
        if (_lastRenderedFrameCount == Time.frameCount || Time.unscaledDeltaTime <= 0) return;
        _lastRenderedFrameCount = Time.frameCount;
        frameRange = Math.Max(1, frameRange);
        if (_fpsBuffer.Length != frameRange)
        {
            _fpsBuffer = new int[frameRange];
            _fpsBufferIndex = 0;
        }
        _fpsBuffer[_fpsBufferIndex] = (int)MathF.Round(1 / Time.unscaledDeltaTime);
        _fpsBufferIndex = (_fpsBufferIndex + 1) % frameRange;
        long sum = 0;
        foreach (int fps in _fpsBuffer) sum += fps;
        _averageFPS = (float)sum / frameRange;
    }
}
