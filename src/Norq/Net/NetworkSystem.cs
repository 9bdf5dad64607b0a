using System;
using System.Buffers.Binary;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Net;
using System.Net.NetworkInformation;
using System.Net.Sockets;
using System.Threading;
using System.Threading.Tasks;
using Engine;

namespace Norq.Networking;

/// <summary>
/// One connection to a balance or game server, stepped once a frame on the main thread; it never waits.
/// After connecting, the server sends 4 bytes in plain, the seed; from then on both directions are enciphered.
/// An error ends the connection before it is reported.
/// </summary>
public sealed class NetworkSystem : IDisposable
{
    internal const string TAG = "NETWORK-SYSTEM";
    const float SEED_TIMEOUT = 10;
    /// <summary>What has arrived beyond this time waits for the next frame.</summary>
    static readonly TimeSpan MAX_RECEIVE_TIME = TimeSpan.FromMilliseconds(10);

    /// <summary>Those with a socket. The others are held by their users alone.</summary>
    static readonly List<NetworkSystem> s_open = [];
    static readonly List<NetworkSystem> s_pass = [];
    /// <summary>Whether there is a network; replaceable.</summary>
    internal static Func<bool> reachability = NetworkInterface.GetIsNetworkAvailable;
    /// <summary>Connections made since the last restart; older ones are not stepped any more, even if connected anew.</summary>
    static Generation s_generation = new();

    sealed class Generation
    {
        public int count;
    }

    /// <summary>Whether somebody hears of an error right now, from any connection.</summary>
    static bool s_isTelling;

    enum Step { Refuse, Connect, ReceiveSeed, Run }

    readonly Generation _generation = s_generation;
    readonly FrameWriter _sending = new();
    readonly FrameReader _receiving = new();
    /// <summary>Only while there is a socket.</summary>
    byte[] _received = [];
    int _receivedStart, _receivedEnd;
    NetworkEncoder? _encoder, _decoder;
    Socket? _client;
    Task _connecting = Task.CompletedTask;
    Step _step;
    float _timer, _packetTimer;
    StallTimer _sendStall, _receiveStall;
    internal readonly ConnectionWatch watch = new();
    /// <summary>Why nothing can be sent any more. What the other side has sent before it went is still there to read.</summary>
    SocketException? _sendFault;

    public NetworkSystem() => Log.Warning("", $"NetworkSystem created {Interlocked.Increment(ref _generation.count)}.");

    ~NetworkSystem()
    {
        Interlocked.Decrement(ref _generation.count);
        Log.Warning("", "NetworkSystem destructor called.");
    }

    public Action<NetworkErrorCode>? OnSocketError { get; set; }
    /// <summary>The packet is the receiver's, who releases it.</summary>
    public Action<NetworkPacket>? OnReceivePacket { get; set; }
    /// <summary>Before the cipher exists: what is sent from here leaves with the next frame.</summary>
    public Action? OnConnectSuccess { get; set; }

    public bool IsReachable() => reachability();

    /// <summary>False from the moment when the other side has closed and all that it sent was read.</summary>
    public bool IsConnected() =>
        _client is { Connected: true } client
        && (!client.Poll(0, SelectMode.SelectRead) || client.Receive(stackalloc byte[1], SocketFlags.Peek) > 0);

    /// <summary>To an IPv4 or IPv6 address, within a time in seconds.</summary>
    public void Connect(string addr, int port, float timer = 10)
    {
        Disconnect();
        Log.Info(TAG, $"Connect to {addr}:{port}.");
        bool canReach = IPAddress.TryParse(addr, out IPAddress? address) && IPAddress.IsLoopback(address) || IsReachable();
        if (!canReach)
        {
            Log.Warning(TAG, "Network is NOT reachable!");
            if (!s_isTelling)
            {
                Tell(NetworkErrorCode.NotReachable);
                return;
            }
            // Whoever answers an error by connecting anew would call himself without end: he hears it in the next frame.
        }
        var target = new IPEndPoint(address ?? IPAddress.Parse(addr), port);
        _client = new Socket(target.AddressFamily, SocketType.Stream, ProtocolType.Tcp);
        _connecting = canReach ? _client.ConnectAsync(target) : Task.CompletedTask;
        _received = new byte[64 << 10];
        _step = canReach ? Step.Connect : Step.Refuse;
        _timer = timer;
        _packetTimer = float.PositiveInfinity;
        watch.Begin();
        if (_generation == s_generation) s_open.Add(this);
    }

    /// <summary>Messages that haven't left are dropped. No event.</summary>
    public void Disconnect()
    {
        if (_client != null)
        {
            _client.Dispose();
            _client = null;
            _encoder = _decoder = null;
            s_open.Remove(this);
            Log.Info(TAG, "Disconnect.");
        }
        _sending.Clear();
        _receiving.Clear();
        _received = [];
        _receivedStart = _receivedEnd = 0;
        _sendStall = _receiveStall = default;
        _sendFault = null;
    }

    public void Dispose() => Disconnect();

    /// <summary>In any state; the packet is the connection's from now on.</summary>
    public void Send(NetworkPacket? packet) => _sending.Add(packet);

    /// <summary>Ends the connection as timed out unless a packet comes within this time in seconds.</summary>
    internal void ExpectPacket(float within) => _packetTimer = within;

    /// <summary>Once a frame. Callbacks may open and close connections.</summary>
    public static void AdvanceAll(float deltaTime)
    {
        s_pass.Clear();
        s_pass.AddRange(s_open);
        foreach (NetworkSystem connection in s_pass)
            connection.Advance(deltaTime);
    }

    /// <summary>For a restart: closes and forgets every connection.</summary>
    public static void DisConnectAll()
    {
        while (s_open.Count > 0)
            s_open[^1].Disconnect();
        s_generation = new Generation();
    }

    internal void Advance(float deltaTime)
    {
        if (_client is not { } client) return;
        NetworkErrorCode? error;
        try
        {
            error = _step switch
            {
                Step.Refuse => NetworkErrorCode.NotReachable,
                Step.Connect => AdvanceConnect(client, deltaTime),
                Step.ReceiveSeed => ReceiveSeed(client, deltaTime),
                _ => Run(client, deltaTime),
            };
        }
        catch (Exception exception)
        {
            Log.Warning("", $"Exception: {exception.Message}.");
            error = NetworkErrorCode.Disconnected;
        }
        if (error == null || client != _client) // a callback has closed it or connected anew
            return;

        Disconnect();
        if (error == NetworkErrorCode.ConnectFailed_Timeout) Log.Warning(TAG, "Connect Failed due to TIMEOUT!");
        try
        {
            Tell(error.Value);
        }
        catch (Exception exception)
        {
            Log.Exception(TAG, exception);
        }
    }

    void Tell(NetworkErrorCode error)
    {
        s_isTelling = true;
        try
        {
            OnSocketError?.Invoke(error);
        }
        finally
        {
            s_isTelling = false;
        }
    }

    NetworkErrorCode? AdvanceConnect(Socket client, float deltaTime)
    {
        if (!_connecting.IsCompleted) return Timeout(ref _timer, deltaTime);
        string flags = $"Connect: {client.Connected}  IsCompleted: {_connecting.IsCompleted}";
        if (!client.Connected)
        {
            Log.Warning(TAG, "Connect Failed ! " + flags);
            return NetworkErrorCode.ConnectFailed;
        }
        Log.Info(TAG, "Connect Success ! " + flags);
        client.Blocking = false;
        client.NoDelay = true;
        watch.NoticeSilence(client);
        _timer = SEED_TIMEOUT;
        _step = Step.ReceiveSeed;
        return null;
    }

    static NetworkErrorCode? Timeout(ref float timer, float deltaTime) =>
        (timer -= deltaTime) <= 0 ? NetworkErrorCode.ConnectFailed_Timeout : null;

    NetworkErrorCode? ReceiveSeed(Socket client, float deltaTime)
    {
        // No more than the seed: what follows is enciphered.
        int count = Receive(client, _received.AsSpan(_receivedEnd, 4 - _receivedEnd));
        if (count == 0) return NetworkErrorCode.Disconnected;
        _receivedEnd += Math.Max(count, 0);
        if (_receivedEnd < 4) return Timeout(ref _timer, deltaTime);

        uint seed = BinaryPrimitives.ReadUInt32BigEndian(_received);
        _receivedEnd = 0;
        Log.Info(TAG, "Got encrypty seed!");
        OnConnectSuccess?.Invoke();
        if (client != _client) return null;
        _encoder = new NetworkEncoder(seed);
        _decoder = new NetworkEncoder(seed);
        _step = Step.Run;
        return null;
    }

    NetworkErrorCode? Run(Socket client, float deltaTime)
    {
        int received = 0;
        long started = Stopwatch.GetTimestamp();
        while (Deliver(client, started))
        {
            int count = Receive(client, _received);
            if (count == 0) return NetworkErrorCode.Disconnected;
            if (count < 0 && _sendFault != null) throw _sendFault;
            if (count < 0) break;
            _decoder!.Encode(_received.AsSpan(0, count));
            _receivedStart = 0;
            _receivedEnd = count;
            received += count;
        }
        if (client != _client) return null;
        if (watch.HasLeftNetwork(client, deltaTime)) throw new IOException("The network that led to the server is gone");
        _receiveStall.Advance(deltaTime, _receiving.IsInside, received);
        int sent = SendQueue(client);
        _sendStall.Advance(deltaTime, !_sending.IsEmpty, sent);
        return Timeout(ref _packetTimer, deltaTime);
    }

    /// <summary>
    /// Hands out every whole packet of what was received; false when a callback left the connection or the frame's time is up.
    /// </summary>
    bool Deliver(Socket client, long started)
    {
        while (_receivedStart < _receivedEnd)
        {
            if (Stopwatch.GetElapsedTime(started) > MAX_RECEIVE_TIME) return false;
            ReadOnlySpan<byte> data = _received.AsSpan(_receivedStart, _receivedEnd - _receivedStart);
            bool isWhole = _receiving.TryRead(ref data, out NetworkPacket? packet);
            _receivedStart = _receivedEnd - data.Length;
            if (!isWhole) continue;
            _packetTimer = float.PositiveInfinity;
            if (OnReceivePacket == null)
                NetworkPacket.Release(packet);
            else
                OnReceivePacket(packet!);
            if (client != _client) return false;
        }
        return true;
    }

    int SendQueue(Socket client)
    {
        int sent = 0;
        while (_sendFault == null && _sending.Next(_encoder!) is { IsEmpty: false } block)
        {
            int count = client.Send(block.Span, SocketFlags.None, out SocketError error);
            if (error is not (SocketError.Success or SocketError.WouldBlock)) _sendFault = new SocketException((int)error);
            if (error != SocketError.Success) break;
            _sending.Sent(count);
            sent += count;
        }
        return sent;
    }

    /// <summary>0 when the other side has closed, -1 when nothing is there.</summary>
    static int Receive(Socket client, Span<byte> into)
    {
        int count = client.Receive(into, SocketFlags.None, out SocketError error);
        return error switch
        {
            SocketError.Success => count,
            SocketError.WouldBlock => -1,
            _ => throw new SocketException((int)error),
        };
    }
}
