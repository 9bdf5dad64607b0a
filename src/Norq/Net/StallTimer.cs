using System.IO;

namespace Norq.Networking;

/// <summary>
/// Ends a connection that has stalled for two minutes while transferring a message. The network may still recover from shorter failures.
/// </summary>
struct StallTimer
{
    const float PERIOD = 120;
    const int MIN_BYTES = 256;

    float _time;
    int _bytes;

    public void Advance(float deltaTime, bool isWaiting, int bytes)
    {
        _time += deltaTime;
        _bytes += bytes;
        if (isWaiting && _time < PERIOD) return;
        if (isWaiting && _bytes < MIN_BYTES) throw new IOException("The connection has stalled");
        _time = _bytes = 0;
    }
}
