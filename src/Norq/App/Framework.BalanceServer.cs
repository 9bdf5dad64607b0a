using System;
using Engine;
using Norq.Networking;

namespace Norq;

public partial class Framework
{
    /// <summary>Asks whether the content and the application are up to date, and where the file server is.</summary>
    public sealed class BalanceServer : BalanceExchange
    {
        const string TAG = "StateConnectToCheckVersion";

        public enum Result { FAILED, SUCCESS, NEED_UPDATE_SVN, NEED_UPDATE_APP, NETWORK_ERROR, TIMEOUT }

        readonly int _minorVersion;

        public BalanceServer(string ip, int port, int minorVersion) : base(TAG, ip, port)
        {
            _minorVersion = minorVersion;
            Start();
            Log.Info(TAG, $"Connect BS with Openudid {ShortDeviceIdentifier()} and svn version {minorVersion}");
        }

        public Result result { get; private set; }
        public string fileserver { get; private set; } = "";
        public string appstore { get; private set; } = "";

        protected override void WriteRequest(NetworkPacket packet)
        {
            uint bundleVersion = (uint)Envs.BundleVersion, minorVersion = (uint)Math.Max(_minorVersion, 0);
            packet.writeUint16(4);
            packet.writeUint8(1);
            packet.writeString(Envs.BundleIdentifier);
            packet.writeString(Platform.Identifier ?? "");
            packet.writeUint32(bundleVersion);
            packet.writeUint32(minorVersion);
            packet.writeString(Platform.GetDeviceUniverseUniqueIdentifier());
            Log.Warning(TAG, $"Login BalanceServer: \nBundleIdentifier: {Envs.BundleIdentifier}\n" +
                $"Platform: {Platform.Identifier}\nBundleVersion: {bundleVersion}\n" +
                $"BundleMinorVersion: {minorVersion}\nDeviceUnverseUniqueIdentifier: {ShortDeviceIdentifier()}\n");
        }

        protected override void ReadReply(NetworkPacket packet)
        {
            packet.readUint16();
            packet.readUint8();
            ushort code = packet.readUint16();
            Log.Warning(TAG, $"LOGIN BALANCE SERVER GOT {code}.");
            string files = packet.readString().GetStr(), store = packet.readString().GetStr();
            if (GetOverrideFileServer(out string instead))
            {
                Log.Warning("", $"override file server from {files} to {instead}");
                files = instead;
            }
            fileserver = files;
            appstore = store;
            result = code switch { 1 => Result.SUCCESS, 4 => Result.NEED_UPDATE_APP, 5 => Result.NEED_UPDATE_SVN, _ => Result.FAILED };
        }

        protected override void Fail(NetworkErrorCode error) =>
            result = error == NetworkErrorCode.ConnectFailed_Timeout ? Result.TIMEOUT : Result.NETWORK_ERROR;
    }
}
