/*
 * Relays the loop-point and error events of a VideoPlayer to two delegates that scripts can
 * assign. OnCreate subscribes private handlers to the player, and these read the delegates at each
 * event, so scripts may set or replace them later.
 */
using System;
using Engine;
using Engine.Video;

namespace Norq;

/// <summary>Passes events of the video player on the same object to scripts.</summary>
[Stored]
public sealed partial class VideoPlayerController : Engine.Behaviour
{
    /// <summary>
    /// Null if the object has no video player; nothing is subscribed then.
    /// </summary>
    VideoPlayer? _host;

    public Action<VideoPlayer>? onLoopPointReached { get; set; }
    public Action<VideoPlayer, string>? errorReceived { get; set; }

    protected override void OnCreate()
    {
        _host = GetComponent<VideoPlayer>();
        if (_host is null) return;
        _host.loopPointReached += OnLoopPointReached;
        _host.errorReceived += OnErrorReceived;
    }

    protected override void OnDestroy()
    {
        // Drops the references to the scripts' handlers, even when there was no player to
        // unsubscribe from.
        onLoopPointReached = null;
        errorReceived = null;
        if (_host is null) return;
        _host.loopPointReached -= OnLoopPointReached;
        _host.errorReceived -= OnErrorReceived;
    }

    void OnLoopPointReached(VideoPlayer host) => onLoopPointReached?.Invoke(host);
    void OnErrorReceived(VideoPlayer host, string error) => errorReceived?.Invoke(host, error);
}
