/*
 * Checks the fog's Lua interface: the bit mask that stores which cells are revealed, the producer
 * that answers visibility questions, and the revealers. Each case runs after LOCALS, which builds
 * a fresh mask called bits, so changes made by one case do not reach the next. The expected text
 * lists the script's return values, joined by bars.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use the fog: 8 x 8 cells of 8 units, of which the first two columns are revealed.</summary>
public class FogApiTests
{
    /// <summary>
    /// The mask takes eight leading bytes and then one bit for each cell. With 64 x 64 units and
    /// cells of 8 there are 64 cells, which need 8 bytes; the two bytes of 255 reveal cells 0 to
    /// 15. Cells are numbered along y first, so index 13 is column 1, row 5, at (8, 40).
    /// </summary>
    const string LOCALS = """
        local N, V2, V3 = Norq, Engine.Vector2, Engine.Vector3
        local Bits, Fog = N.TerrainWarMaskBits, N.TerrainWarMaskProducer
        local world = Engine.Vector2Int(64, 64)
        local bits = Bits(('\0'):rep(8) .. '\255\255' .. ('\0'):rep(6), world, 8)
        """;

    /// <summary>
    /// UnlockPercents stays 0 until it is refreshed: 16 of 64 cells give 0.25, and revealing cell
    /// 63 gives 17 / 64 = 0.265625. The nearest block to (0, 30) is a cell still hidden, at (16,
    /// 32), whose corner is 2 away in y where (16, 24) is 6 away; a filter function gets cell
    /// numbers, so (7, 0) becomes (56, 0). Table entries keep their low byte: 256 becomes 0, and
    /// 3.9 becomes 3, which reveals cells 16 and 17 but not 18. Index 2048 * 2048 is the first one
    /// refused.
    /// </summary>
    [Theory]
    [InlineData("""
        return bits:IsVisible(V2(15.9, 63)), bits:IsVisible(V2(16, 0)),
            bits:IsVisible(V2(-1, 0)), bits:IndexToPos(13).x, bits:IndexToPos(13).y
        """, "true | false | false | 8.0 | 40.0")]
    [InlineData("""
        return bits.UnlockPercents, bits:RefreshUnlockPercents(), bits.UnlockPercents,
            bits:Update(63), bits:Update(63, true), bits.UnlockPercents, bits:IsVisible(V2(60, 60))
        """, "0.0 | nil | 0.25 | nil | nil | 0.265625 | true")]
    [InlineData("""
        return bits:NeighborOrSelfAnyUnlock(Engine.RectInt(24, 0, 8, 8)),
            bits:NeighborOrSelfAnyUnlock(Engine.RectInt(16, 0, 8, 8)),
            bits:NeighborOrSelfAnyUnlock(Engine.RectInt(-80, 0, 8, 8))
        """, "false | true | false")]
    [InlineData("""
        local found, b = bits:TryGetNearestUnlockBlock(V2(0, 30))
        return found, b.x, b.y
        """, "true | 16.0 | 32.0")]
    [InlineData("""
        local found, b = bits:TryGetNearestUnlockBlock(V2(0, 30), function(c) return c.x == 7 and c.y == 0 end)
        return found, b.x, b.y
        """, "true | 56.0 | 0.0")]
    [InlineData("""
        local found, b = bits:TryGetNearestUnlockBlock(V2(0, 30), function() end, nil)
        return found, b.x
        """, "false | 0.0")]
    [InlineData("""
        return E(bits.Update, bits, -1):match('at most %d+ cells'),
            E(bits.Update, bits, 2048 * 2048):match('at most %d+ cells'),
            E(Bits, '1234567', world, 8):match('has 7 bytes'), E(Bits, nil, world, 8) ~= false
        """, "at most 4194304 cells | at most 4194304 cells | has 7 bytes | true")]
    [InlineData("""
        return Bits({0, 0, 0, 0, 0, 0, 0, 0, 256, -1, 3.9}, world, 8):IsVisible(V2(0, 0)),
            Bits({0, 0, 0, 0, 0, 0, 0, 0, 256, -1, 3.9}, world, 8):IsVisible(V2(16, 8)),
            Bits({0, 0, 0, 0, 0, 0, 0, 0, 256, -1, 3.9}, world, 8):IsVisible(V2(16, 16))
        """, "false | true | false")]
    [InlineData("""
        return Fog.IsVisible(V3(0, 0, 0)), Fog.Init(V2(64, 64), bits), Fog.UpdateBits(bits),
            Fog.UpdateBits(nil), Fog.SetRevealFlag(true), Fog.Hightlight(Engine.Rect(0, 0, 1, 1)), Fog.Clear()
        """, "true | nil | nil | nil | nil | nil")]
    [InlineData("""
        return E(Fog.Reveal, V3(0, 0, 0), 'x'),
            E(N.TerrainWarMaskRenderer.CreateRevealer, V3(0, 0, 0), V3(0, 0, 0)):match('Single or Vector2 expected'),
            E(N.TerrainWarMaskRenderer_Revealer, V3(0, 0, 0))
        """,
        "bad argument #2 to 'TerrainWarMaskProducer::Reveal' (Single or Vector2 expected, got x) | "
        + "Single or Vector2 expected | failed to match arguments of constructor Revealer")]
    [InlineData("""
        local r = N.TerrainWarMaskRenderer.CreateRevealer(V3(0, 0, 0), 3)
        r.Radius = 2
        r.Size = V2(1, 2)
        r.Translation = V3(1, 2, 3)
        N.TerrainWarMaskRenderer.RemoveRevealer(r)
        N.TerrainWarMaskRenderer.RemoveRevealer(nil)
        return r.Radius, N.TerrainWarMaskRenderer.Revealer == N.TerrainWarMaskRenderer_Revealer
        """, "nil | true")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(LOCALS, script)));
}
