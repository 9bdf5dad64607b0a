namespace Norq.Networking;

/// <summary>Why a connection ended. Addresses are never looked up by name, so the last one never comes.</summary>
public enum NetworkErrorCode
{
    ConnectFailed = 1,
    ConnectFailed_Timeout = 2,
    Disconnected = 4,
    NotReachable = 5,
    DnsResolveFailed = 6,
}
