using System;

namespace Engine;

/// <summary>
/// Thrown if this machine lacks something that the program needs, such as a library. The message is written for the player.
/// </summary>
public sealed class DeviceException : Exception
{
    public DeviceException(string message) : base(message) { }
}
