using System;
using Engine;
using Engine.Video;

namespace Norq;

/// <summary>Tells scripts of the film beside it.</summary>
[Stored]
public sealed partial class VideoPlayerController : Engine.Behaviour
{
    public Action<VideoPlayer>? onLoopPointReached { get; set; }
    public Action<VideoPlayer, string>? errorReceived { get; set; }
}
