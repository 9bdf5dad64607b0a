/*
 * Checks the request that a client sends to the balance server at its start, against a local
 * server whose reply code, data and misbehaviour can be set. The requests are enumerators, and
 * Finish drives them by hand: each step is followed by NetworkSystem.AdvanceAll, without which no
 * data would move. Check wraps this for a single request and returns it, so that its result can be
 * read.
 */
using System;
using System.Collections;
using System.Diagnostics;
using System.Threading;
using Engine;
using Norq.DevServers;
using Norq.Networking;
using Xunit;
using Result = Norq.Framework.BalanceServer.Result;

namespace Norq.Tests;

public sealed class BalanceServerTests : IDisposable
{
    readonly BalanceServer _server = new()
    {
        FileServer = "http://127.0.0.1:8080", CurAppVersion = (uint)Envs.BundleVersion, AppLink = "https://example.com/app",
    };

    public void Dispose() => _server.Dispose();

    /// <summary>
    /// The frame argument is the time that passes for the network per step. With 0 only real time
    /// passes, while 0.05 per step lets timeouts expire long before the limit of 10 real seconds.
    /// </summary>
    static void Finish(IEnumerator exchange, float frame = 0)
    {
        for (long started = Stopwatch.GetTimestamp(); exchange.MoveNext(); Thread.Sleep(1))
        {
            Assert.True(Stopwatch.GetElapsedTime(started).TotalSeconds < 10, "The exchange does not end");
            NetworkSystem.AdvanceAll(frame);
        }
    }

    Framework.BalanceServer Check(int minorVersion = 3, float frame = 0)
    {
        var check = new Framework.BalanceServer("127.0.0.1", _server.Port, minorVersion);
        Finish(check, frame);
        return check;
    }

    [Theory]
    [InlineData(0, Result.FAILED), InlineData(1, Result.SUCCESS), InlineData(2, Result.FAILED), InlineData(3, Result.FAILED)]
    [InlineData(4, Result.NEED_UPDATE_APP), InlineData(5, Result.NEED_UPDATE_SVN), InlineData(6, Result.FAILED)]
    public void The_servers_reply_code_determines_the_result(ushort code, Result expected)
    {
        _server.Code = code;
        Framework.BalanceServer check = Check();
        // The file server is reported even when the result is a failure, and the link to the
        // application stays empty even for NEED_UPDATE_APP.
        Assert.Equal((expected, "http://127.0.0.1:8080", ""), (check.result, check.fileserver, check.appstore));
    }

    [Fact]
    public void The_device_identifier_is_sent_to_the_server_but_not_logged()
    {
        string device = Platform.GetDeviceUniverseUniqueIdentifier();
        using var log = new LogLines();
        Check(minorVersion: -1);
        // The minor version -1 arrives as 0.
        Assert.Equal(new BalanceServer.Client(Envs.BundleIdentifier, "Android", (uint)Envs.BundleVersion, 0, device), _server.LastClient);
        Assert.DoesNotContain(log, line => line.Contains(device));
    }

    [Theory]
    [InlineData(Misbehaviour.SendNoSeed, Result.TIMEOUT)]
    [InlineData(Misbehaviour.NeverAnswer, Result.TIMEOUT)]
    [InlineData(Misbehaviour.CloseAtOnce, Result.NETWORK_ERROR)]
    [InlineData(Misbehaviour.CloseAfterSeed, Result.NETWORK_ERROR)]
    [InlineData(Misbehaviour.AnswerHalf, Result.NETWORK_ERROR)]
    public void A_faulty_server_never_blocks_the_start(Misbehaviour misbehaviour, Result expected)
    {
        _server.Misbehaviour = misbehaviour;
        Framework.BalanceServer check = Check(frame: 0.05f);
        // No file server is known, because no complete answer has arrived.
        Assert.Equal((expected, ""), (check.result, check.fileserver));
    }

    [Theory]
    [InlineData("balance.example", 9527), InlineData("127.0.0.1", 99999)]
    public void An_invalid_address_fails_immediately(string ip, int port)
    {
        var check = new Framework.BalanceServer(ip, port, 0);
        // The first is not a numeric address, the second port is above 65535. The enumerator ends
        // in its first step, without any network activity.
        Assert.False(check.MoveNext());
        Assert.Equal(Result.NETWORK_ERROR, check.result);
    }

    [Theory]
    [InlineData(1, 0, true, true), InlineData(1, -1, true, false), InlineData(1, 0, false, false), InlineData(2, 0, true, false)]
    public void The_newest_application_is_reported_unless_it_is_older_or_has_no_link(ushort code, int newer, bool hasLink, bool expected)
    {
        _server.Code = code;
        _server.CurAppVersion = (uint)(Envs.BundleVersion + newer);
        if (!hasLink) _server.AppLink = "";
        // RunRequestAppVersion takes no address, so it is led to the local server through the
        // preferences.
        Preferences.SetString("OVERRIDE_BALANCE_SERVER", "127.0.0.1");
        Preferences.SetInt("OVERRIDE_BALANCE_SERVER_PORT", _server.Port);
        (uint, uint, string)? reported = null;
        Finish(Framework.RunRequestAppVersion((version, minor, link) => reported = (version, minor, link)));
        Preferences.DeleteKey("OVERRIDE_BALANCE_SERVER");
        // The minor version comes from the running application. In the other three cases the
        // callback is not called: an older version, no link, or a code other than 1.
        Assert.Equal(expected ? ((uint)Envs.BundleVersion, (uint)Envs.AppMinorVersion, "https://example.com/app") : null, reported);
        // The port is still overridden, but it only counts together with an address. Without one,
        // the default port 9527 is back.
        Assert.EndsWith(":9527", Framework.GetBalanceServer());
    }
}
