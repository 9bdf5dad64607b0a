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

/// <summary>A connection to one of the game's servers. It is updated once per frame on the main thread, and never blocks.</summary>
public sealed class NetworkSystem : IDisposable
{
    internal const string TAG = "NETWORK-SYSTEM";
    const float SEED_TIMEOUT = 10;
    /// <summary>Time per frame for processing a connection's received packets. The remaining ones wait for the next frame.</summary>
    static readonly TimeSpan MAX_RECEIVE_TIME = TimeSpan.FromMilliseconds(10);

    /// <summary>The connections that are updated in each frame. All of them have a socket.</summary>
    static readonly List<NetworkSystem> s_open = [];
    static readonly List<NetworkSystem> s_updating = [];
    /// <summary>Returns whether there is a network. Tests replace this function.</summary>
    internal static Func<bool> reachability = NetworkInterface.GetIsNetworkAvailable;
    /// <summary>
    /// Marks and counts the connections that were created since the last call of <see cref="DisConnectAll"/>. Older ones are no longer
    /// updated, even if they connect again.
    /// </summary>
    static Generation s_generation = new();

    sealed class Generation
    {
        public int count;
    }

    /// <summary>Whether the error callback of any connection is running.</summary>
    static bool s_isReportingError;

    enum Step { Refuse, Connect, ReceiveSeed, Run }

    readonly Generation _generation = s_generation;
    readonly FrameWriter _sending = new();
    readonly FrameReader _receiving = new();
    /// <summary>Empty while there is no socket.</summary>
    byte[] _received = [];
    int _receivedStart, _receivedEnd;
    NetworkEncoder? _encoder, _decoder;
    Socket? _client;
    Task _connecting = Task.CompletedTask;
    Step _step;
    float _timer, _packetTimer;
    StallTimer _sendStall, _receiveStall;
    internal readonly ConnectionWatch watch = new();
    /// <summary>
    /// The error after which nothing more can be sent. It is only thrown when everything that the server sent has been read.
    /// </summary>
    SocketException? _sendFault;

    public NetworkSystem() => Log.Warning("", $"NetworkSystem created {Interlocked.Increment(ref _generation.count)}.");

    ~NetworkSystem()
    {
        Interlocked.Decrement(ref _generation.count);
        Log.Warning("", "NetworkSystem destructor called.");
    }

    /// <summary>Called after an error, when the connection is already closed.</summary>
    public Action<NetworkErrorCode>? OnSocketError { get; set; }
    /// <summary>Called for each received packet. The callback owns the packet and has to release it.</summary>
    public Action<NetworkPacket>? OnReceivePacket { get; set; }
    /// <summary>
    /// Called before the encryption is set up, so packets that are sent in this callback are transmitted in the next frame.
    /// </summary>
    public Action? OnConnectSuccess { get; set; }

    public bool IsReachable() => reachability();

    /// <summary>
    /// Whether there is a connection. After the server has closed it, this stays true until everything that the server sent has been read.
    /// </summary>
    public bool IsConnected() =>
        _client is { Connected: true } client
        && (!client.Poll(0, SelectMode.SelectRead) || client.Receive(stackalloc byte[1], SocketFlags.Peek) > 0);

    /// <summary>Connects to an IPv4 or IPv6 address.</summary>
    /// <param name="timer">Timeout in seconds.</param>
    public void Connect(string addr, int port, float timer = 10)
    {
        Disconnect();
        Log.Info(TAG, $"Connect to {addr}:{port}.");
        bool canReach = IPAddress.TryParse(addr, out IPAddress? address) && IPAddress.IsLoopback(address) || IsReachable();
        if (!canReach)
        {
            Log.Warning(TAG, "Network is NOT reachable!");
            if (!s_isReportingError)
            {
                ReportError(NetworkErrorCode.NotReachable);
                return;
            }
            // A callback that reconnects after each error would recurse endlessly, so this error is reported in the next update.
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

    /// <summary>Closes the connection without calling a callback. Messages that weren't sent yet are discarded.</summary>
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

    /// <summary>Takes ownership of the packet. Can also be called while connecting: the packet is then sent later.</summary>
    public void Send(NetworkPacket? packet) => _sending.Add(packet);

    /// <summary>Closes the connection with a timeout error unless a packet arrives within this time in seconds.</summary>
    internal void ExpectPacket(float within) => _packetTimer = within;

    /// <summary>Called once per frame. Callbacks may open and close connections.</summary>
    public static void AdvanceAll(float deltaTime)
    {
        s_updating.Clear();
        s_updating.AddRange(s_open);
        foreach (NetworkSystem connection in s_updating)
            connection.Advance(deltaTime);
    }

    /// <summary>Closes all connections, and no longer updates them even if they connect again.</summary>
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
        if (error == null || client != _client) // a callback has closed the connection or connected again
            return;

        Disconnect();
        if (error == NetworkErrorCode.ConnectFailed_Timeout) Log.Warning(TAG, "Connect Failed due to TIMEOUT!");
        try
        {
            ReportError(error.Value);
        }
        catch (Exception exception)
        {
            Log.Exception(TAG, exception);
        }
    }

    void ReportError(NetworkErrorCode error)
    {
        s_isReportingError = true;
        try
        {
            OnSocketError?.Invoke(error);
        }
        finally
        {
            s_isReportingError = false;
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
        watch.EnableKeepAlive(client);
        _timer = SEED_TIMEOUT;
        _step = Step.ReceiveSeed;
        return null;
    }

    static NetworkErrorCode? Timeout(ref float timer, float deltaTime) =>
        (timer -= deltaTime) <= 0 ? NetworkErrorCode.ConnectFailed_Timeout : null;

    NetworkErrorCode? ReceiveSeed(Socket client, float deltaTime)
    {
        // The server first sends the seed for the encryption. Reads no further, because all other data is encrypted.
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
        if (watch.HasLeftNetwork(client, deltaTime)) throw new IOException("This machine has left the network of this connection");
        _receiveStall.Advance(deltaTime, _receiving.IsInside, received);
        int sent = SendQueue(client);
        _sendStall.Advance(deltaTime, !_sending.IsEmpty, sent);
        return Timeout(ref _packetTimer, deltaTime);
    }

    /// <summary>
    /// Passes complete packets to the callback.
    /// Returns false if the callback has closed the connection, or if this frame's time is used up.
    /// </summary>
    bool Deliver(Socket client, long started)
    {
        while (_receivedStart < _receivedEnd)
        {
            if (Stopwatch.GetElapsedTime(started) > MAX_RECEIVE_TIME) return false;
            ReadOnlySpan<byte> data = _received.AsSpan(_receivedStart, _receivedEnd - _receivedStart);
            bool isComplete = _receiving.TryRead(ref data, out NetworkPacket? packet);
            _receivedStart = _receivedEnd - data.Length;
            if (!isComplete) continue;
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

    /// <summary>Returns the number of received bytes: 0 if the server has closed the connection, -1 if no data is available.</summary>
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
