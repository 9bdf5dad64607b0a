using System;
using System.Collections;
using Engine;
using Norq.Networking;

namespace Norq;

/// <summary>
/// A request to the balance server and its reply, over a connection of its own. Routines can wait for it by yielding it. If the connection
/// fails immediately, it has already ended when the constructor returns.
/// </summary>
public abstract class BalanceExchange : IEnumerator
{
    const float TIMEOUT = 10;

    readonly NetworkSystem _master = new();
    readonly string _tag;
    bool _finished;

    protected BalanceExchange(string tag, string ip, int port)
    {
        _tag = tag;
        this.ip = ip;
        this.port = port;
    }

    public string ip { get; }
    public int port { get; }

    object? IEnumerator.Current => null;
    public bool MoveNext() => !_finished;
    public void Reset() { }

    protected abstract void WriteRequest(NetworkPacket packet);
    /// <summary>If the reply is too short, throws before it changes any property.</summary>
    protected abstract void ReadReply(NetworkPacket packet);
    protected abstract void Fail(NetworkErrorCode error);

    protected void Start()
    {
        Log.Info(_tag, $"connect to {ip} {port}");
        _master.OnSocketError = OnError;
        _master.OnConnectSuccess = OnConnected;
        try
        {
            _master.Connect(ip, port, TIMEOUT);
        }
        // Addresses set by developers can be invalid. Treated as a failed connection, so that the start-up doesn't get stuck.
        catch (Exception error) when (error is FormatException or ArgumentOutOfRangeException)
        {
            Log.Error(_tag, $"\"{ip}:{port}\": {error.Message}");
            OnError(NetworkErrorCode.ConnectFailed);
        }
    }

    void OnConnected()
    {
        _master.OnReceivePacket = OnReply;
        NetworkPacket packet = NetworkPacket.AllocSender();
        WriteRequest(packet);
        _master.Send(packet);
        _master.ExpectPacket(TIMEOUT);
    }

    void OnReply(NetworkPacket packet)
    {
        try
        {
            ReadReply(packet);
        }
        finally
        {
            NetworkPacket.Release(packet);
        }
        Finish();
    }

    void OnError(NetworkErrorCode error)
    {
        Fail(error);
        Finish();
        Log.Info(_tag, $"Failed to connect to {ip}:{port}, due to NETWORK_ERROR[{error}].");
    }

    void Finish()
    {
        _master.OnSocketError = null;
        _master.OnConnectSuccess = null;
        _master.OnReceivePacket = null;
        _master.Disconnect();
        _finished = true;
    }

    /// <summary>
    /// Returns the beginning of the device's identifier for logs. They must not contain all of it, because keys are derived from it.
    /// </summary>
    internal static string ShortDeviceIdentifier()
    {
        string identifier = Platform.GetDeviceUniverseUniqueIdentifier();
        return identifier[..Math.Min(4, identifier.Length / 4)] + "...";
    }
}
