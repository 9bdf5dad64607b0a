using System;
using System.Threading.Tasks;
using Norq.Networking;

namespace Norq.DevServers;

/// <summary>A fault that the server simulates.</summary>
public enum Misbehaviour { None, SendNoSeed, CloseAtOnce, CloseAfterSeed, NeverAnswer, AnswerHalf }

/// <summary>Tells clients whether their application and content are up to date, and where the file server is.</summary>
public sealed class BalanceServer(int port = 0) : GameServer(port)
{
    /// <summary>
    /// The result for clients: 1 = up to date, 4 = needs a new application, 5 = needs new content. Other values are errors.
    /// </summary>
    public ushort Code { get; set; } = 1;
    /// <summary>
    /// Returns the version of the content on the file server. Clients with an older version get the result 5 instead of 1.
    /// </summary>
    public Func<int> MinorVersion { get; set; } = static () => 0;
    public string FileServer { get; set; } = "";
    public string AppStore { get; set; } = "";
    public uint MinAppVersion { get; set; }
    public uint CurAppVersion { get; set; }
    public string AppLink { get; set; } = "";
    public Misbehaviour Misbehaviour { get; set; }

    /// <summary>The client that most recently asked whether its content is up to date.</summary>
    public Client LastClient { get; private set; }

    public readonly record struct Client(string Bundle, string Platform, uint Version, uint MinorVersion, string Device);

    protected override async Task Serve(GamePeer peer)
    {
        if (Misbehaviour == Misbehaviour.CloseAtOnce) return;
        if (Misbehaviour != Misbehaviour.SendNoSeed) await peer.SendSeed((uint)Random.Shared.NextInt64()).ConfigureAwait(false);
        if (Misbehaviour == Misbehaviour.CloseAfterSeed) return;
        while (await peer.Receive().ConfigureAwait(false) is { } request)
        {
            if (Misbehaviour is not Misbehaviour.NeverAnswer and not Misbehaviour.SendNoSeed) peer.Send(Answer(request));
            NetworkPacket.Release(request);
            await peer.Flush().ConfigureAwait(false);
        }
    }

    NetworkPacket Answer(NetworkPacket request)
    {
        ushort question = request.readUint16();
        request.readUint8();
        NetworkPacket answer = NetworkPacket.AllocSender();
        answer.writeUint16(question);
        answer.writeUint8(1);
        if (question == 4)
            LastClient = new Client(
                request.readString().GetStr(), request.readString().GetStr(),
                request.readUint32(), request.readUint32(), request.readString().GetStr());
        answer.writeUint16(question == 4 && Code == 1 && LastClient.MinorVersion < MinorVersion() ? (ushort)5 : Code);
        if (Misbehaviour == Misbehaviour.AnswerHalf) return answer;
        if (question == 4)
        {
            answer.writeString(FileServer);
            answer.writeString(AppStore);
        }
        else
        {
            answer.writeUint32(MinAppVersion);
            answer.writeUint32(CurAppVersion);
            answer.writeString(AppLink);
        }
        return answer;
    }
}
