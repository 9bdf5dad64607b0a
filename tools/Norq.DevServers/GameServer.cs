using System.Net.Sockets;
using System.Threading.Tasks;

namespace Norq.DevServers;

/// <summary>Base of servers that speak the game's protocol.</summary>
public abstract class GameServer(int port) : LoopbackServer(port)
{
    protected abstract Task Serve(GamePeer peer);

    protected override async Task Serve(Socket socket)
    {
        using var peer = new GamePeer(socket);
        await Serve(peer).ConfigureAwait(false);
    }
}
