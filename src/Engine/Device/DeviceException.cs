using System;

namespace Engine;

/// <summary>
/// Thrown if this machine lacks something that the program needs, such as a driver or a library.
/// The message tells the player the reason or what to do about it.
/// </summary>
public sealed class DeviceException : Exception
{
    public DeviceException(string message) : base(message) { }
}
