using System.IO;

namespace Norq.Networking;

/// <summary>
/// Ends a connection whose other side all but stands still in the middle of a message, or takes nothing of what is sent.
/// The slowest network is many times as fast, and one that is gone for a minute may come back.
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
        if (isWaiting && _bytes < MIN_BYTES) throw new IOException("The server stands still");
        _time = _bytes = 0;
    }
}
