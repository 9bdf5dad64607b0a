namespace Norq.Networking;

/// <summary>
/// Why a connection failed or ended. <see cref="DnsResolveFailed"/> never occurs, because servers are only given by IP address.
/// </summary>
public enum NetworkErrorCode
{
    ConnectFailed = 1,
    ConnectFailed_Timeout = 2,
    Disconnected = 4,
    NotReachable = 5,
    DnsResolveFailed = 6,
}
