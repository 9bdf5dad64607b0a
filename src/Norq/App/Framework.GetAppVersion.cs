using System;
using System.Collections;
using Engine;
using Norq.Networking;

namespace Norq;

public partial class Framework
{
    /// <summary>Asks for the newest version of the application and its download address.</summary>
    public sealed class GetAppVersion : BalanceExchange
    {
        const string TAG = "App GetVersion";

        public enum Result { FAILED, SUCCESS, TIMEOUT }

        public GetAppVersion(string ip, int port) : base(TAG, ip, port)
        {
            Start();
            Log.Info(TAG, $"Connect BS with Openudid {ShortDeviceIdentifier()}");
        }

        public Result result { get; private set; }
        public uint minAppVersion { get; private set; }
        public uint curAppVersion { get; private set; }
        public string url { get; private set; } = "";

        protected override void WriteRequest(NetworkPacket packet)
        {
            packet.writeUint16(8);
            packet.writeUint8(1);
            packet.writeString(Platform.Identifier ?? "");
        }

        protected override void ReadReply(NetworkPacket packet)
        {
            packet.readUint16();
            packet.readUint8();
            ushort code = packet.readUint16();
            uint min = packet.readUint32(), current = packet.readUint32();
            url = packet.readString().GetStr();
            minAppVersion = min;
            curAppVersion = current;
            result = code == 1 ? Result.SUCCESS : Result.FAILED;
            Log.Warning(TAG, $"GOT {code} {min} {current} {url}.");
        }

        protected override void Fail(NetworkErrorCode error) =>
            result = error == NetworkErrorCode.ConnectFailed_Timeout ? Result.TIMEOUT : Result.FAILED;
    }

    /// <summary>Asks the server for the newest version of the application.</summary>
    /// <param name="callback">
    /// Receives the newest version, the minor version of the running application, and the download address. Only called if the server
    /// offers a version that isn't older than the running one.
    /// </param>
    public static IEnumerator RunRequestAppVersion(Action<uint, uint, string>? callback)
    {
        int version = Envs.BundleVersion, minorVersion = Envs.AppMinorVersion;
        (string ip, int port) = SplitEndpoint(GetBalanceServer());
        var query = new GetAppVersion(ip, port);
        while (query.MoveNext())
            yield return null;
        if (query.result == GetAppVersion.Result.SUCCESS && query.url.Length > 0 && query.curAppVersion >= version)
        {
            callback?.Invoke(query.curAppVersion, (uint)minorVersion, query.url);
            yield break;
        }
        Log.Warning("", $"GetAppVersion {version} {minorVersion} got {query.result} {query.curAppVersion} {query.url}");
        yield return null;
    }
}
