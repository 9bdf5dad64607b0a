using System;

namespace Engine;

/// <summary>This machine can't run the program. The message is one plain sentence that says what to do about it.</summary>
public sealed class DeviceException : Exception
{
    public DeviceException(string message) : base(message) { }
}
