/*
 * Checks the Lua view of map objects such as wonders, forts, decals, block renderers, terrain and
 * navigation. The test method sets up entities, lets ScriptLines.Values run LOCALS with the script
 * of the row, and compares the joined result text. No terrain is loaded, and some rows depend on
 * that: calls that need one raise a null reference error, while size and altitude read as zero.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use objects on a map.</summary>
public class MapObjectApiTests
{
    /// <summary>
    /// The parameter T of C hides the outer T, which stands for Norq.TerrainEditor, inside that
    /// function; callers still pass types such as T.TerrainFort.
    /// </summary>
    const string LOCALS = """
        local N, V2, V3, SO, T = Norq, Engine.Vector2, Engine.Vector3, Engine.SceneObject, Norq.TerrainEditor
        local function C(T) return SO('x'):AddComponent(T) end
        """;

    /// <summary>
    /// An id of -1 wraps to 4294967295 and 3.9 is cut to 3, while the number 12 becomes the text
    /// key "12". A guns table with an element of the wrong type is refused and leaves the earlier
    /// list with Count 1. In the navigation row the same argument is #2 in one message and index 3
    /// in the other, because the second counts the object before the colon as index 1. The 129th
    /// block gets Index 128, as indexes start at 0.
    /// </summary>
    [Theory]
    [InlineData("""
        local w, v = C(T.TerrainWonder), C(T.TerrainWonder)
        w.guns = {C(T.TerrainTowerGun)}
        v.guns = w.guns
        return rawequal(v.guns, w.guns),
            E(function() w.guns = {w} end):match('TerrainTowerGun expected, got TerrainWonder.'), w.guns.Count
        """, "true | TerrainTowerGun expected, got TerrainWonder. | 1")]
    [InlineData("""
        local k = C(T.TerrainObjectKey)
        k.id = -1
        local id = k.id
        k.id, k.key = 3.9, 12
        local key = k.key
        k.key = nil
        return id, k.id, key, k.key
        """, "4294967295 | 3 | 12 | nil")]
    [InlineData("""
        local f, part = C(T.TerrainFort), SO('part')
        f.guns, f.rallyTroopPoints = {}, nil
        local w = C(T.TerrainWonderGate)
        w.mainPart = part
        return f.guns.Count, f.rallyTroopPoints, w.mainPart.name
        """, "0 | nil | part")]
    [InlineData("""
        local t = C(N.TerrainDecalText)
        t:SetText('ab')
        t:SetText(nil)
        return C(N.GuideLineText):Refresh(nil) ~= nil
        """, "true")]
    [InlineData("""
        return C(T.TerrainWonderWall):FadeIn(), C(T.TerrainWonderBuffTower):ChangeColor(Engine.Color(1, 0, 0, 1)),
            E(T.TerrainLevelOfDetails.Reset, nil) ~= false, T.TerrainLevelOfDetails.Reset(SO('x')) == nil
        """, "nil | nil | true | true")]
    [InlineData("""
        local t = N.Framework.Terrain
        return E(t.TryTakeUserdata, t, T.TerrainTower, V2(0, 0), 1):match('NullReference'),
            E(t.CreateObstacle, t, V3(0, 0, 0), 1):match('NullReference'), E(t.Init, t, nil):match('NullReference'),
            t:GetSize().x, t:GetAltitude(V2(1, 1)), tostring(t:Pick(nil, V3(0, 0, 0)))
        """, "NullReference | NullReference | NullReference | 0.0 | 0.0 | (0.00, 0.00, 0.00)")]
    [InlineData("""
        local n = N.Framework.Nav
        return n:HasObstacle(V2(-1, -1)), E(n.HasObstacle, n, V2(0, 0), 'x'),
            E(n.HasObstacle, n, V2(0, 0), {}):match('TABLE at index 3 has not been bound as UserData')
        """,
        "true | bad argument #2 to 'NavigationSystem::HasObstacle' (Vector2 or Single expected, got x) | "
        + "TABLE at index 3 has not been bound as UserData")]
    [InlineData("""
        local r, h = C(N.TerrainBlockRenderer)
        r:Initialize(Engine.Vector2Int(4,4), 0.25)
        for i = 1, 129 do h = r:CreateBlock(Engine.Vector2Int(0,0), Engine.Vector2Int(1,1), true) end
        return h.Index, h.Version
        """, "128 | 1")]
    [InlineData("""
        return E(function() C(N.TerrainConstructableBlocks):Initialize(nil, 0) end) ~= false,
            C(N.TerrainConstructableBlocks):Pick(nil, V3(0, 0, 0)),
            E(C(N.TerrainConstructableBlocks).GetAltitude, C(N.TerrainConstructableBlocks), 1)
        """, "true | nil | failed to match arguments of method TerrainConstructableBlocks::GetAltitude")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
    {
        // Runs before any script, since the rows go on to use framework systems and block handles
        // with an Index and a Version.
        Framework.InitializeEntities();
        // LOCALS are passed separately from the script, so Values is what joins the two into one
        // chunk.
        Assert.Equal(results, ScriptLines.Values(LOCALS, script));
    });
}
