/*
 * Checks how scripts reach the audio listener through the bindings: each script runs in a new Lua
 * state, and its values, joined as text, are compared with the expected line.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use the audio listener.</summary>
public class SoundApiTests
{
    const string HELPERS = """
        local L = Engine.AudioListener
        """;

    /// <summary>
    /// GetOutputData returns nothing and leaves the script's table as it was, so 5 and 8 remain.
    /// pause follows Lua truth: 1 reads back as true, nil as false. A result of false from E means
    /// that the call succeeded.
    /// </summary>
    [Theory]
    [InlineData("""
        local t = {5, 6, 7, 8}
        local n = select('#', L.GetOutputData(t, 0))
        return n, t[1], t[4], E(L.GetOutputData, nil, 0) ~= false, E(L.GetOutputData, t, 2):match('the channels 0 to 1')
        """, "0 | 5 | 8 | true | the channels 0 to 1")]
    [InlineData("""
        L.volume = 0.25
        L.pause = 1
        local p = L.pause
        L.pause = nil
        return L.volume, p, L.pause
        """, "0.25 | true | false")]
    [InlineData("""
        local l = Engine.SceneObject('ear'):AddComponent(L)
        l.velocityUpdateMode = 2
        return l.velocityUpdateMode, l.enabled
        """, "2 | true")]
    [InlineData("""
        local t = {}
        for i = 1, 64 do t[i] = 0 end
        return E(L.GetSpectrumData, t, 0, 5), E(L.GetSpectrumData, {0, 0}, 0, 5):match('power of two')
        """, "false | power of two")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(HELPERS, script)));
}
