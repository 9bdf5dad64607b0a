/*
 * Tests a NetworkSystem over real TCP connections on the loopback address. The server is either an
 * EchoServer or a raw socket from the class's own listener, which a test drives byte by byte.
 * xUnit creates a new instance for each test, so the listener, the connection and the recorded
 * texts and errors start fresh. Messages reach the handlers while the test thread calls Advance,
 * usually through StepUntil. The argument of Advance is the connection's time in seconds, so long
 * timeouts pass in milliseconds. A raw server first sends a four-byte seed, and its later bytes
 * are only understood if an encoder with that seed has enciphered them.
 */
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Runtime.InteropServices;
using System.Threading;
using Norq.DevServers;
using Norq.Networking;
using Xunit;

namespace Norq.Tests;

public sealed class NetworkSystemTests : IDisposable
{
    /// <summary>
    /// Port 0 lets the system choose a free port, which the tests read back from LocalEndpoint.
    /// </summary>
    readonly TcpListener _listener = new(IPAddress.Loopback, 0);
    readonly NetworkSystem _connection = new();
    readonly List<NetworkErrorCode> _errors = [];
    readonly List<string> _texts = [];

    public NetworkSystemTests()
    {
        _listener.Start();
        _connection.OnSocketError = _errors.Add;
        _connection.OnReceivePacket = packet =>
        {
            // The text is taken out before the packet is released, because the packet must not be
            // used after that.
            _texts.Add(packet.readString().GetStr());
            NetworkPacket.Release(packet);
        };
    }

    public void Dispose()
    {
        _connection.Dispose();
        _listener.Dispose();
    }

    /// <summary>
    /// The callers hand the packet to Send and don't release it themselves.
    /// </summary>
    static NetworkPacket Text(string text)
    {
        NetworkPacket packet = NetworkPacket.AllocSender();
        packet.writeString(text);
        return packet;
    }

    /// <summary>
    /// Runs frames until the condition holds, with a pause of a millisecond so that socket data can
    /// arrive. With the default frame of 0 no connection time passes, so only the limit of 10 real
    /// seconds applies. The condition is checked before the first frame, so nothing is advanced if
    /// it already holds.
    /// </summary>
    void StepUntil(Func<bool> condition, float frame = 0)
    {
        for (long started = Stopwatch.GetTimestamp(); !condition(); Thread.Sleep(1))
        {
            Assert.True(Stopwatch.GetElapsedTime(started).TotalSeconds < 10, "The condition was not met in time");
            _connection.Advance(frame);
        }
    }

    /// <summary>Lets the tested client connect to this test's own server. Returns the server's end of the connection.</summary>
    Socket Accept(float timer = 10)
    {
        // Connect returns before the connection is established. Otherwise this thread could not go
        // on to accept it.
        _connection.Connect("127.0.0.1", ((IPEndPoint)_listener.LocalEndpoint).Port, timer);
        Socket server = _listener.AcceptSocket();
        server.ReceiveTimeout = 5000;
        return server;
    }

    /// <summary>
    /// Completes the handshake with seed 9, sent as four bytes with the high byte first. Tests that
    /// send messages over this socket therefore encipher them with new NetworkEncoder(9). It
    /// replaces OnConnectSuccess, and may be called again in the same test to move the client to a
    /// new connection.
    /// </summary>
    Socket AcceptWithSeed()
    {
        Socket server = Accept();
        bool ready = false;
        _connection.OnConnectSuccess = () => ready = true;
        server.Send([0, 0, 0, 9]);
        StepUntil(() => ready);
        return server;
    }

    /// <summary>
    /// Enciphers the given array in place and returns it. Tests that send one stream in several
    /// pieces pass the same encoder again, and a new connection needs a new encoder.
    /// </summary>
    static byte[] Enciphered(NetworkEncoder encoder, params byte[] bytes)
    {
        encoder.Encode(bytes);
        return bytes;
    }

    [Fact]
    public void Messages_are_sent_and_received_in_order()
    {
        using var server = new EchoServer();
        _connection.OnConnectSuccess = () => _connection.Send(Text("first"));
        _connection.Connect("127.0.0.1", server.Port);
        StepUntil(() => _texts.Count == 1);
        // 300,000 characters don't fit into a two-byte length, so this message needs the long form
        // of the length prefix.
        string big = new('x', 300_000);
        for (int i = 0; i < 200; i++)
            _connection.Send(Text(i.ToString()));
        _connection.Send(Text(big));
        _connection.Send(Text("last"));
        // One "first", 200 numbers, the big text and "last" make 203 messages. The number 199 is
        // therefore at index 200.
        StepUntil(() => _texts.Count == 203);
        Assert.Equal(("first", "0", "199", big, "last"), (_texts[0], _texts[1], _texts[200], _texts[201], _texts[202]));
        Assert.Empty(_errors);
    }

    [Fact]
    public void A_steady_connection_makes_no_garbage()
    {
        using var server = new EchoServer();
        int sent = 0, arrived = 0;
        _connection.OnReceivePacket = packet =>
        {
            arrived++;
            NetworkPacket.Release(packet);
        };
        _connection.Connect("127.0.0.1", server.Port);
        Assert.Equal(0, Memory.Garbage(() =>
        {
            // The end is counted from the messages sent so far, so the lambda exchanges 1000 new
            // messages whenever it is called. At most 10 are under way at once, which keeps the
            // queues short.
            for (int end = sent + 1000; arrived < end; _connection.Advance(0))
                for (; sent < end && sent - arrived < 10; sent++)
                {
                    NetworkPacket packet = NetworkPacket.AllocSender();
                    packet.writeInt64(sent);
                    _connection.Send(packet);
                }
        }));
    }

    /// <summary>Scripts may keep references to closed connections for a long time.</summary>
    [Fact]
    public void Closed_connections_keep_no_buffers()
    {
        // 8 MiB for 200 connections leaves about 40 KiB for each, so a larger buffer kept by every
        // closed connection would exceed the limit.
        const long LIMIT = 8 << 20;
        List<NetworkSystem> held = [];
        Assert.InRange(Memory.Growth(() =>
        {
            for (int i = 0; i < 200; i++)
            {
                NetworkSystem connection = new();
                connection.Connect("127.0.0.1", ((IPEndPoint)_listener.LocalEndpoint).Port);
                using Socket server = _listener.AcceptSocket();
                connection.Disconnect();
                held.Add(connection);
            }
        }, LIMIT), long.MinValue, LIMIT);
        // Keeps the connections reachable during the measurement. If they could be collected,
        // buffers they still hold would go unnoticed.
        GC.KeepAlive(held);
    }

    [Fact]
    public void The_seed_may_arrive_in_pieces_and_is_not_logged()
    {
        using var log = new LogLines();
        using Socket server = Accept();
        _connection.OnConnectSuccess = () => _connection.Send(Text("a"));
        server.Send([0, 1]);
        // The frames between the two halves let the client read an incomplete seed. They add up to
        // 2 seconds of connection time, well below the timeout for the seed.
        for (int i = 0; i < 20; i++, Thread.Sleep(1))
            _connection.Advance(0.1f);
        server.Send([2, 3]);
        StepUntil(() => server.Available > 0);
        var bytes = new byte[5];
        server.Receive(bytes);
        // Encoding a second time with the same seed deciphers. The result is a message length of
        // 3, then a string length of 1 and the letter "a" (97).
        new NetworkEncoder(0x00010203).Encode(bytes);
        Assert.Equal(new byte[] { 0, 3, 0, 1, 97 }, bytes);
        Assert.Contains("[NETWORK-SYSTEM] Got encrypty seed!", log);
        // 0x00010203 is 66051 in decimal.
        Assert.DoesNotContain(log, line => line.Contains("66051"));
    }

    [Fact]
    public void A_connection_without_a_seed_times_out_after_ten_seconds()
    {
        using Socket server = Accept(timer: 1);
        using var log = new LogLines();
        StepUntil(() => log.Exists(line => line.Contains("Connect Success")));
        // Although Connect was given a timer of 1, nine seconds without a seed cause no error, and
        // the tenth does. Waiting for the log line before this loop took no connection time,
        // because StepUntil advances by 0.
        for (int i = 0; i < 9; i++)
            _connection.Advance(1);
        Assert.Empty(_errors);
        _connection.Advance(1);
        Assert.Equal([NetworkErrorCode.ConnectFailed_Timeout], _errors);
        Assert.Contains("[NETWORK-SYSTEM] Connect Failed due to TIMEOUT!", log);
    }

    [Fact]
    public void Without_a_server_or_a_network_the_connection_fails()
    {
        int port = ((IPEndPoint)_listener.LocalEndpoint).Port;
        _listener.Stop();
        _connection.Connect("127.0.0.1", port);
        StepUntil(() => _errors.Count > 0);
        // This attempt and the malformed address below add nothing to the expected errors: no
        // frame runs before the next Connect replaces the attempt, and "example" is refused with
        // an exception, since the host must be an IP address.
        _connection.Connect("127.0.0.1", port, 0);
        Assert.Throws<FormatException>(() => _connection.Connect("example", port));
        Func<bool> before = NetworkSystem.reachability;
        NetworkSystem.reachability = () => false;
        _connection.Connect("192.0.2.1", port);
        // The check is static and shared with other connections, so it has to be put back.
        NetworkSystem.reachability = before;
        Assert.Equal([NetworkErrorCode.ConnectFailed, NetworkErrorCode.NotReachable], _errors);
    }

    /// <summary>
    /// If the handler's call of Connect reported its error immediately, the handler and Connect would call each other endlessly.
    /// </summary>
    [Fact]
    public void An_error_handler_that_reconnects_without_a_network_is_called_a_frame_later()
    {
        Func<bool> before = NetworkSystem.reachability;
        NetworkSystem.reachability = () => false;
        _connection.OnSocketError = error =>
        {
            _errors.Add(error);
            // The limit of 100 ends the recursion if Connect should report nested errors
            // immediately, so that the test fails instead of overflowing the stack.
            if (_errors.Count < 100) _connection.Connect("192.0.2.1", 1);
        };
        _connection.Connect("192.0.2.1", 1);
        // The first error is reported within Connect itself. The one from the handler's own
        // Connect waits for the next Advance.
        Assert.Single(_errors);
        _connection.Advance(0);
        Assert.Equal([NetworkErrorCode.NotReachable, NetworkErrorCode.NotReachable], _errors);
        _connection.Disconnect();
        NetworkSystem.reachability = before;
    }

    [Fact]
    public void A_closed_connection_is_reported_after_its_last_message()
    {
        using Socket server = AcceptWithSeed();
        Assert.True(_connection.IsConnected());
        // A complete message "a" is followed by the start of another, which announces 9 bytes but
        // brings only one. The first must still be delivered, and the rest is dropped.
        server.Send(Enciphered(new NetworkEncoder(9), 0, 3, 0, 1, 97, 0, 9, 0));
        server.Close();
        // No frame has run since the server closed, so the client can't have noticed it yet.
        Assert.True(_connection.IsConnected());
        StepUntil(() => _errors.Count > 0);
        Assert.Equal(["a"], _texts);
        Assert.Equal([NetworkErrorCode.Disconnected], _errors);
        Assert.False(_connection.IsConnected());
    }

    /// <summary>Reading the messages takes several frames, in which the client keeps sending.</summary>
    [Fact]
    public void Messages_sent_before_the_server_closed_are_all_received()
    {
        using Socket server = AcceptWithSeed();
        _connection.OnReceivePacket = packet =>
        {
            _texts.Add(packet.readString().GetStr());
            NetworkPacket.Release(packet);
            // Answering a closed server can make sending fail while received messages are still
            // unread. They must be delivered before the error is reported.
            _connection.Send(Text("heard"));
            Thread.Sleep(4);
        };
        var encoder = new NetworkEncoder(9);
        for (int i = 0; i < 20; i++) server.Send(Enciphered(encoder, 0, 3, 0, 1, (byte)('a' + i)));
        server.Close();
        StepUntil(() => _errors.Count > 0);
        Assert.Equal("abcdefghijklmnopqrst", string.Concat(_texts));
        Assert.Equal([NetworkErrorCode.Disconnected], _errors);
    }

    [Fact]
    public void A_handler_may_reconnect_and_an_exception_in_it_disconnects()
    {
        using Socket first = AcceptWithSeed();
        using var echo = new EchoServer();
        int calls = 0;
        _connection.OnReceivePacket = packet =>
        {
            NetworkPacket.Release(packet);
            calls++;
            _connection.OnConnectSuccess = () => _connection.Send(Text("again"));
            _connection.Connect("127.0.0.1", echo.Port);
            // The handler is replaced after Connect, so the echo of "again" arrives here. The
            // exception that follows belongs to the old connection and must not end the new one.
            _connection.OnReceivePacket = again => _texts.Add(again.readString().GetStr());
            throw new InvalidOperationException("after that");
        };
        // Six zero bytes are three empty messages, so two more are waiting when the handler for
        // the first one reconnects.
        first.Send(Enciphered(new NetworkEncoder(9), 0, 0, 0, 0, 0, 0));
        StepUntil(() => _texts.Count > 0);
        Assert.Equal((1, 0), (calls, _errors.Count));

        _connection.OnReceivePacket = _ => throw new InvalidOperationException("broken script");
        using var log = new LogLines();
        _connection.Send(Text("b"));
        StepUntil(() => _errors.Count > 0);
        Assert.Contains("Exception: broken script.", log);
        Assert.Equal([NetworkErrorCode.Disconnected], _errors);
    }

    [Fact]
    public void A_large_length_allocates_nothing_and_an_impossible_one_disconnects()
    {
        using Socket server = AcceptWithSeed();
        var encoder = new NetworkEncoder(9);
        long before = GC.GetAllocatedBytesForCurrentThread();
        // A length of 0xFFFF means that the real length follows in four bytes, high byte first: 3,
        // 0, 0, 0 is 3 * 2^24.
        server.Send(Enciphered(encoder, 0xFF, 0xFF, 3, 0, 0, 0, 1, 2, 3)); // announces 48 MiB, but only 3 bytes follow
        for (int i = 0; i < 20; i++, Thread.Sleep(1))
            _connection.Advance(0);
        // The count covers this thread, which is the one that runs Advance.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 1 << 20);
        Assert.Empty(_errors);

        using Socket next = AcceptWithSeed();
        next.Send(Enciphered(new NetworkEncoder(9), 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF));
        StepUntil(() => _errors.Count > 0);
        Assert.Equal([NetworkErrorCode.Disconnected], _errors);
    }

    [Fact]
    public void Random_data_disconnects_and_never_blocks_a_frame()
    {
        var random = new Random(5);
        var noise = new byte[200_000];
        for (int round = 0; round < 10; round++)
        {
            _errors.Clear();
            _connection.OnReceivePacket = NetworkPacket.Release;
            using Socket server = AcceptWithSeed();
            random.NextBytes(noise);
            // Sends from another thread because Send may block until the client reads, and the
            // client only reads while this thread runs frames.
            new Thread(() =>
            {
                try
                {
                    server.Send(noise);
                    server.Close();
                }
                catch (SocketException)
                {
                    // The client has already closed the connection.
                }
            }).Start();
            StepUntil(() => _errors.Count > 0);
            Assert.Equal([NetworkErrorCode.Disconnected], _errors);
        }
    }

    [Fact]
    public void A_server_that_sends_too_slowly_or_never_reads_is_disconnected()
    {
        using Socket server = AcceptWithSeed();
        var encoder = new NetworkEncoder(9);
        server.Send(Enciphered(encoder, 0, 200));
        // At one byte per second, the 200 announced bytes can't be complete within 130 seconds.
        // Only the check for stalled messages can end this loop with an error.
        for (int second = 0; second < 130 && _errors.Count == 0; second++, Thread.Sleep(2))
        {
            server.Send(Enciphered(encoder, 0));
            _connection.Advance(1);
        }
        Assert.Equal([NetworkErrorCode.Disconnected], _errors);

        using Socket notReading = AcceptWithSeed();
        // 30 MB are meant to exceed what the socket buffers take, so that unsent data remains with
        // the client.
        for (int i = 0; i < 300; i++)
            _connection.Send(Text(new string('x', 100_000)));
        long started = Stopwatch.GetTimestamp();
        for (int second = 0; second < 250 && _errors.Count == 1; second++, Thread.Sleep(2)) // moving bytes takes real time
            _connection.Advance(1);
        Assert.Equal(2, _errors.Count);
        // Up to 250 frames must pass within 5 real seconds, which shows that no frame waits for
        // the blocked socket.
        Assert.InRange(Stopwatch.GetElapsedTime(started).TotalSeconds, 0, 5);
    }

    /// <summary>
    /// Linux's numbers for the socket level and for the options that attach and detach a packet
    /// filter. .NET has no names for these options, so they are set as raw ones.
    /// </summary>
    const int SOCKET = 1, ATTACH_FILTER = 26, DETACH_FILTER = 27;

    /// <summary>Drops everything that is sent to the server from now on. Neither side is notified.</summary>
    static unsafe void CutOff(Socket server)
    {
        ulong dropAll = 6; // the filter's only instruction: accept 0 bytes of each packet
        // The option expects a structure with the number of instructions and a pointer to them,
        // which has the layout of two nints on a 64-bit system. The kernel copies the filter
        // during the call, so a pointer to a local variable is enough.
        server.SetRawSocketOption(SOCKET, ATTACH_FILTER, MemoryMarshal.AsBytes<nint>([1, (nint)(&dropAll)]));
    }

    /// <summary>
    /// With true, unacknowledged data is under way when the server vanishes. With false the
    /// connection is idle, and the silence itself must be noticed.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_server_that_vanishes_silently_is_detected(bool sends)
    {
        // The frames of StepUntil add no connection time, so this limit runs in real seconds and
        // must stay below the 10 that StepUntil allows.
        _connection.watch.silenceLimit = 4;
        using Socket server = AcceptWithSeed();
        _connection.Advance(0);
        CutOff(server);
        if (sends) _connection.Send(Text("Are you there?"));
        StepUntil(() => _errors.Count > 0);
        Assert.Equal([NetworkErrorCode.Disconnected], _errors);
    }

    [Fact]
    public void A_quiet_connection_survives_an_outage_shorter_than_the_limit()
    {
        _connection.watch.silenceLimit = 8;
        using Socket server = AcceptWithSeed();
        CutOff(server);
        Thread.Sleep(6500);
        server.SetRawSocketOption(SOCKET, DETACH_FILTER, new byte[4]);
        // The two pauses make 9 seconds, more than the limit of 8. The connection only survives if
        // a sign of life arrives after the filter is gone, although the test neither sends nor
        // runs frames meanwhile.
        Thread.Sleep(2500);
        _connection.Advance(0);
        Assert.Empty(_errors);
    }

    [Fact]
    public void A_connection_ends_when_the_device_switches_to_another_network()
    {
        using Socket server = AcceptWithSeed();
        bool hasMoved = false;
        _connection.watch.hasMoved = (_, _) => hasMoved;
        // Announces an address change and then runs frames of 2 seconds. A move that lasts 2
        // frames (4 seconds) must not end the connection, but one that lasts 4 frames (8 seconds)
        // must.
        void Change(bool moved, int frames)
        {
            hasMoved = moved;
            ConnectionWatch.OnAddressChanged();
            for (int i = 0; i < frames; i++)
                _connection.Advance(2);
        }
        Change(moved: false, frames: 4); // an address of another network was added or removed
        Change(moved: true, frames: 2); // the network is back, but doesn't have all of its addresses yet
        Change(moved: false, frames: 4);
        Assert.Empty(_errors);
        Change(moved: true, frames: 4);
        Assert.Equal([NetworkErrorCode.Disconnected], _errors);
    }

    /// <summary>
    /// In the first case the server is still reached from the connection's own address. In the
    /// second it is reached from a different one, so the old network counts as left.
    /// </summary>
    [Theory]
    [InlineData("127.0.0.1", "127.0.0.1", false)]
    [InlineData("192.0.2.1", "127.0.0.1", true)]
    [InlineData("192.0.2.1", "255.255.255.255", false)] // no other network reaches this server, so the lost one may still come back
    public void A_network_counts_as_left_when_another_one_reaches_the_server(string own, string server, bool hasMoved) =>
        Assert.Equal(hasMoved, AddressChanges.HasMoved(IPAddress.Parse(own), new IPEndPoint(IPAddress.Parse(server), 7000)));

    [Fact]
    public void Occasional_small_messages_do_not_count_as_a_stall()
    {
        using var server = new EchoServer();
        _connection.Connect("127.0.0.1", server.Port);
        for (int second = 1; second <= 100; second++)
        {
            // The first message is sent before any frame has run, so the connection has to keep it
            // until the seed has arrived.
            _connection.Send(Text("ping"));
            StepUntil(() => _texts.Count == second);
            // The echo has already arrived when the second passes. Over 100 such seconds, the few
            // bytes exchanged must not add up to a stall.
            _connection.Advance(1);
        }
        Assert.Empty(_errors);
    }
}
