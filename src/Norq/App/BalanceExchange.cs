using System;
using System.Collections;
using Engine;
using Norq.Networking;

namespace Norq;

/// <summary>
/// Sends a request to the balance server and receives the reply.
/// Routines can yield this object to wait for the end of the exchange.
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
    /// <summary>Reads the whole reply before it sets any property, because reading throws an exception if the reply is too short.</summary>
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
        // Developers can set invalid addresses. These count as failed connections, so that the start-up doesn't get stuck.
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
    /// Returns the beginning of the device's identifier. Logs must not contain the whole identifier, because keys are derived from it.
    /// </summary>
    internal static string ShortDeviceIdentifier()
    {
        string identifier = Platform.GetDeviceUniverseUniqueIdentifier();
        return identifier[..Math.Min(4, identifier.Length / 4)] + "...";
    }
}
