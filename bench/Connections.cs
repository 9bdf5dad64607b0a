/*
 * Measures the round trip of many blocks through NetworkSystem and an EchoServer, against bare TCP
 * sockets that do the same. Open connects both pairs once, and all invocations reuse them. Both
 * benchmarks keep a limited number of blocks in transit and send more only as earlier ones come
 * back.
 */
using System.Net;
using System.Net.Sockets;
using System.Threading.Tasks;
using BenchmarkDotNet.Attributes;
using Norq.DevServers;
using Norq.Networking;

namespace Norq.Bench;

/// <summary>
/// Sending 100,000 blocks of 1 KiB to a server on this machine and back. The baseline sends the same blocks without encryption and packet
/// headers.
/// </summary>
public class Connections
{
    const int COUNT = 100_000, SIZE = 1024;
    /// <summary>Maximum number of blocks in transit. With more, a full buffer could make a sender wait.</summary>
    const int AHEAD = 64;

    readonly NetworkSystem _connection = new();
    /// <summary>
    /// The buffer for receiving holds 64 KiB, as much as AHEAD blocks, so one call can take a full
    /// window.
    /// </summary>
    readonly byte[] _block = new byte[SIZE], _received = new byte[64 << 10];
    /// <summary>
    /// Port 0 lets the system choose a free port, which is known only after Start.
    /// </summary>
    readonly TcpListener _listener = new(IPAddress.Loopback, 0);
    EchoServer? _echo;
    Socket? _bare;
    int _arrived;

    [GlobalSetup]
    public void Open()
    {
        _listener.Start();
        _bare = new Socket(SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        _bare.Connect(_listener.LocalEndpoint);
        Socket server = _listener.AcceptSocket();
        server.NoDelay = true;
        // EchoBlocks blocks its thread until the connection closes, so it asks for a thread
        // outside the pool.
        Task.Factory.StartNew(() => EchoBlocks(server), TaskCreationOptions.LongRunning);

        _echo = new EchoServer();
        bool ready = false;
        _connection.OnConnectSuccess = () => ready = true;
        _connection.OnReceivePacket = packet =>
        {
            _arrived++;
            NetworkPacket.Release(packet);
        };
        _connection.Connect("127.0.0.1", _echo.Port);
        while (!ready)
            NetworkSystem.AdvanceAll(0);
    }

    [GlobalCleanup]
    public void Close()
    {
        _connection.Dispose();
        _echo!.Dispose();
        _bare!.Dispose();
        _listener.Dispose();
    }

    static void EchoBlocks(Socket server)
    {
        var block = new byte[SIZE];
        // Receive may return part of a block, so only the received bytes are sent back. It returns
        // 0 when the other side has closed, which ends the loop.
        for (int count; (count = server.Receive(block)) > 0;)
            server.Send(block, count, SocketFlags.None);
    }

    [Benchmark(Baseline = true)]
    public void BareSockets()
    {
        long received = 0;
        for (int sent = 0; received < (long)COUNT * SIZE;)
        {
            // Counts bytes, because TCP doesn't keep the borders of blocks. After 64 blocks,
            // 65,536 bytes are in transit and sending stops. When 1,500 have come back, two more
            // blocks are sent.
            for (; sent < COUNT && sent * (long)SIZE - received < AHEAD * SIZE; sent++)
                _bare!.Send(_block);
            received += _bare!.Receive(_received);
        }
    }

    [Benchmark]
    public void Encrypted()
    {
        _arrived = 0;
        // AdvanceAll runs after each round of sending and lets OnReceivePacket raise _arrived,
        // which both opens the window and ends the loop.
        for (int sent = 0; _arrived < COUNT; NetworkSystem.AdvanceAll(0))
        {
            for (; sent < COUNT && sent - _arrived < AHEAD; sent++)
            {
                NetworkPacket packet = NetworkPacket.AllocSender();
                packet.WriteBytes(_block);
                _connection.Send(packet);
            }
        }
    }
}
