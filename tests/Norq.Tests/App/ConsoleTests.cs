/*
 * Checks the debug console: commands that override server addresses or the device identifier, and
 * commands that Lua scripts add. Each test starts the game, passes lines to DebugConsole.Run and
 * reads the effect through Framework, Platform or a Lua variable. Overrides last beyond a single
 * command, so the tests reset those that could affect others.
 */
using System.Linq;
using Engine;
using Norq.DevServers;
using Norq.Tests.Platforms;
using Xunit;

namespace Norq.Tests.App;

public class ConsoleTests
{
    [Fact]
    public void Console_commands_override_the_servers() => TestEngine.Run(() =>
    {
        // Stored before the start, so that the game finds an old override for slot 1 and another
        // value that the commands must leave alone.
        Preferences.SetString("!SETTINGS_GS_IP_1", "old");
        Preferences.SetString("!SETTINGS_GS_IP_2", "kept");
        Game.Start();
        (string Line, string Balance, string Game, string Files)[] steps =
        [
            ("bs 10.0.0.1:9000", "10.0.0.1:9000", "", "no"),
            ("gs 10.0.0.2:7000", "10.0.0.1:9000", "10.0.0.2:7000", "no"),
            ("bs 10.0.0.1:0", "default", "10.0.0.2:7000", "no"),
            ("bs 10.0.0.1:9000:1", "default", "10.0.0.2:7000", "no"),
            ("fs 10.0.0.3:8080", "default", "10.0.0.2:7000", "http://10.0.0.3:8080/Android"),
            ("fs 10.0.0", "default", "10.0.0.2:7000", "no"),
            ("fs https://a.b.c.d/", "default", "10.0.0.2:7000", "https://a.b.c.d/Android"),
            ("gs", "default", "", "https://a.b.c.d/Android"),
            ("clear", "default", "", "no"),
        ];
        // Read before the first command, since the standard address isn't fixed in this test. The
        // table shows it as "default".
        string standard = Framework.GetBalanceServer();
        foreach ((string line, string balance, string game, string files) in steps)
        {
            DebugConsole.Run(line);
            string now = Framework.GetBalanceServer();
            string fileServer = Framework.GetOverrideFileServer(out string server) ? server : "no";
            Assert.Equal((line, balance, game, files),
                (line, now == standard ? "default" : now, Framework.GetOverrideGameServer(), fileServer));
        }
        Assert.True(Framework.Instance!.isRestarting);
        DebugConsole.Run("hook_udid device 7");
        Assert.Equal("device 7", Platform.GetDeviceUniverseUniqueIdentifier());
        DebugConsole.Run("hook_udid");
        Assert.NotEqual("device 7", Platform.GetDeviceUniverseUniqueIdentifier());
        Assert.Equal(["", "kept"], new[] { 1, 2 }.Select(slot => Preferences.GetString("!SETTINGS_GS_IP_" + slot)));
        // The commands have requested a restart, which has to finish before the test ends.
        Game.Settle();
    });

    [Fact]
    public void Scripts_can_ask_for_the_newest_version_of_the_application() => TestEngine.Run(() =>
    {
        using var server = new BalanceServer { CurAppVersion = 20000, AppLink = "https://example.com/app" };
        Game.Start();
        DebugConsole.Run($"bs 127.0.0.1:{server.Port}");
        Game.Run("Norq.Framework.RequestAppVersion(function(version, minor, link) newest = version .. ' ' .. link end)");
        // The answer arrives over a real connection, so the test polls. An unset Lua variable is
        // returned as the text "nil".
        Services.WaitFor(() => Game.Run("return newest") != "nil");
        Assert.Equal("20000 https://example.com/app", Game.Run("return newest"));
        DebugConsole.Run("bs");
    });

    [Fact]
    public void Scripts_can_add_console_commands() => TestEngine.Run(() =>
    {
        Game.Start();
        Game.Run("Norq.Framework.AddConsoleCommand3('say', 'say a b c', function(a, b, c) said = a .. '|' .. b .. '|' .. c end)");
        // Repeated spaces separate only once, and the last parameter takes the rest of the line.
        DebugConsole.Run("say  one two three and four");
        Assert.Equal("one|two|three and four", Game.Run("return said"));
        DebugConsole.Run("say one");
        // Missing arguments reach the script as empty strings, not as nil, which could not be
        // concatenated.
        Assert.Equal("one||", Game.Run("return said"));

        Framework.Restart();
        Game.Settle();
        DebugConsole.Run("say again"); // the command belonged to the previous Lua state
        Assert.Equal("nil", Game.Run("return said"));
    });
}
