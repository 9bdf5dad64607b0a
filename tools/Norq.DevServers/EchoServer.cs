/*
 * Sends the seed first, then copies each packet into a new one and returns it, until the client
 * closes the connection.
 */
using System;
using System.Threading.Tasks;
using Norq.Networking;

namespace Norq.DevServers;

/// <summary>Stands in for a game server: sends every message back.</summary>
public sealed class EchoServer(int port = 0) : GameServer(port)
{
    protected override async Task Serve(GamePeer peer)
    {
        await peer.SendSeed((uint)Random.Shared.NextInt64()).ConfigureAwait(false);
        while (await peer.Receive().ConfigureAwait(false) is { } first)
        {
            // Answers all packets that have already arrived before the single flush, so a burst is
            // sent together.
            for (NetworkPacket? packet = first; packet != null; packet = peer.TryReceive())
            {
                NetworkPacket answer = NetworkPacket.AllocSender();
                answer.WriteBytes(packet.Data.AsSpan(0, packet.Size));
                // The answer holds its own copy of the bytes by now.
                NetworkPacket.Release(packet);
                peer.Send(answer);
            }
            await peer.Flush().ConfigureAwait(false);
        }
    }
}
