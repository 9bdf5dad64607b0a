/*
 * Checks bound math, colour, encoding and storage types from Lua by comparing the results of short
 * scripts with expected texts. The theory evaluates each script twice through Eval. The second
 * test walks the Lua registry for named type tables, makes an instance of each type by adding it
 * to an object called Sign or, failing that, by calling it, and skips types that allow neither.
 * For each accessor pair in the instance's metatable it reads the property, writes the value back
 * if there is a setter, and compares the texts; the faults are sorted, as pairs has no fixed
 * order.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts in Lua states to which all declared types are bound.</summary>
public class ScriptApiTests
{
    /// <summary>
    /// Puts aliases in front of the script, so that a case can write V3 for Engine.Vector3. The
    /// five names are matched with the five values by position, so both sides must be changed
    /// together. A script may be a plain list of expressions or a block with its own return.
    /// </summary>
    static string? Eval(string script) =>
        ScriptLines.Values("local N, V2, V3, Q, SO = Norq, Engine.Vector2, Engine.Vector3, Engine.Quaternion, Engine.SceneObject", script);

    /// <summary>
    /// Integer fields drop fractions: 2.9 is stored as 2, and (2, -7) * 2.9 gives (4, -14).
    /// Assigning in Lua shares the value, so m.m23 = 5 shows in n too, but a ref argument isn't
    /// written back: SmoothDamp returns the new velocity as an extra result and v.x stays 0.
    /// Setting x = 5 moves a Rect, while xMin = 5 keeps the right edge and cuts the width from 10
    /// to 5. Bytes in a table wrap at 256, so 353 counts as 97, the letter a, and {353, 98, 99} has
    /// the checksum of 'abc'.
    /// </summary>
    [Theory]
    [InlineData("V3(1, 2.5, -3), Engine.Vector3, V3(), V3(1, 2), Engine.Vector4(1, 2, 3)",
        "(1.00, 2.50, -3.00) | Engine.Vector3 | (0.00, 0.00, 0.00) | (1.00, 2.00, 0.00) | (1.00, 2.00, 3.00, 0.00)")]
    [InlineData("E(V3, 1)", "failed to match arguments of constructor Vector3")]
    [InlineData("V2(1, 2) * V2(3, 4) == V2(3, 8), V2(1, 2) / V2(4, 8), V2(1, 2) / 2, 2 * V2(1, 2)",
        "true | (0.25, 0.25) | (0.50, 1.00) | (2.00, 4.00)")]
    [InlineData("E(function() return true * V3(1, 2, 3) end)",
        "bad argument #1 to 'Vector3::op_Multiply' (Vector3 or Single expected, got true)")]
    [InlineData("E(function() return V2(1, 2) / 'x' end)", "bad argument #2 to 'Vector2::op_Division' (Vector2 or Single expected, got x)")]
    [InlineData("E(function() return V3(1, 2, 3) == V2(1, 2) end)", "Norq.Lua.LuaException: Vector3 expected, got Vector2.")]
    [InlineData("V3.SignedAngle(V3(1,0,0), V3(0,1,0), V3(0,0,-1)), V3(0.00009,0,0):AlmostZero(), V3(0.0001,0,0):AlmostZero()",
        "-90.0 | true | false")]
    [InlineData("V2(1, 2):xz(), V2(1, 2):yz(5), E(V2.xy, V2(1, 2), 1, 2)",
        "(1.00, 0.00, 2.00) | (5.00, 1.00, 2.00) | failed to match arguments of method Vector2Extensions::xy")]
    [InlineData("""
        local v = V3()
        local p, w = V3.SmoothDamp(v, V3(9, 0, 0), v, 1, 5, 0.1)
        return p.x > 0, w.x > 0, v.x
        """, "true | true | 0.0")]
    [InlineData("""
        local v = Engine.Vector2Int(7, -7)
        v.x = 2.9
        return v.x, v[1], v / 0, v * 2.9
        """, "2 | 2.0 | (0, 0) | (4, -14)")]
    [InlineData("""
        local I = Engine.Vector3Int
        local v = I(7, -7)
        v.z = 2.9
        return v / 2, v * I(1, 2, 3), 2 * v - I.one, -v, I.Max(v, I.zero), I.Min(v, I.zero), v == I(7, -7, 2)
        """, "(3, -3, 1) | (7, -14, 6) | (13, -15, 3) | (-7, 7, -2) | (7, 0, 2) | (0, -7, 0) | true")]
    [InlineData("Q().w, Q.identity == Q(0,0,0,-1), Q.Angle(Q.identity, Q(0,0,0,-1)), E(Q, 1, 2, 3)",
        "0.0 | false | 0.0 | failed to match arguments of constructor Quaternion")]
    [InlineData("""
        local a = Q()
        local b = a
        a:SetLookRotation(V3(0, 0, 1))
        local angle, axis = Q.Euler(0, 90, 0):ToAngleAxis()
        return b, math.floor(angle + 0.5), axis
        """, "(0.00000, 0.00000, 0.00000, 1.00000) | 90 | (0.00, 1.00, 0.00)")]
    [InlineData("E(function() return Q() * {1, 2, 3} end)", "Norq.Lua.LuaException: TABLE at index 2 has not been bound as UserData")]
    [InlineData("Engine.Matrix4x4.TRS(V3(1,2,3), Q.identity, V3(2,2,2)):MultiplyPoint3x4(V3(1,1,1))", "(3.00, 4.00, 5.00)")]
    [InlineData("""
        local m = Engine.Matrix4x4()
        local n = m
        m.m23 = 5
        local ok, r = Engine.Matrix4x4.Inverse3DAffine(Engine.Matrix4x4.identity, m)
        return n:GetColumn(3).z, ok, r.isIdentity, n.isIdentity
        """, "5.0 | true | true | false")]
    [InlineData("""
        local b = Engine.Bounds(V3(1,2,3), V3(2,4,6))
        b.max = V3(4,4,6)
        return b.center, b.min, b:Contains(V3(4,1,1)), b:Contains(V3(4.1,1,1))
        """, "(2.00, 2.00, 3.00) | (0.00, 0.00, 0.00) | true | false")]
    [InlineData("""
        local r = Engine.Rect(1,2,3,4)
        local a = table.concat(r, ' ', 1, 4)
        r.xMin = 2
        return a, r.width, r == Engine.Rect(r)
        """, "1.0 4.0 2.0 6.0 | 2.0 | true")]
    [InlineData("E(Engine.Rect().Contains, Engine.Rect(), 5), E(Engine.Rect().Contains, Engine.Rect())",
        "bad argument #1 to 'Rect::Contains' (Vector2 or Vector3 expected, got 5) | failed to match arguments of method Rect::Contains")]
    [InlineData("""
        local a, b = Engine.Rect(0,0,10,10), Engine.Rect(0,0,10,10)
        a.x = 5
        b.xMin = 5
        return a, b, Engine.Rect(3,0,-3,5):Contains(V2(1, 1)), Engine.Rect(3,0,-3,5):Contains(V3(3, 1, 0), true),
            Engine.Rect(0,0,1,1):Overlaps(Engine.Rect(1,0,1,1))
        """,
        "(x:5.00, y:0.00, width:10.00, height:10.00) | (x:5.00, y:0.00, width:5.00, height:10.00) | false | true | false")]
    [InlineData("""
        local r, s = Engine.RectInt(3,0,-3,5), Engine.RectOffset(1,2,3,4)
        return r.xMin, r.xMax, r:Contains(Engine.Vector2Int(2, 0)), s.bottom, E(Engine.RectInt, 1), E(Engine.RectOffset, 1)
        """,
        "0 | 3 | true | 4 | failed to match arguments of constructor RectInt | failed to match arguments of constructor RectOffset")]
    [InlineData("""
        local r, I = Engine.RectInt(1,2,3,4), Engine.Vector2Int
        r.min = I(0, 0)
        local grown, size = tostring(r), r.size
        r.max = I(2, 3)
        return grown, size, r, r.center, r:Overlaps(Engine.RectInt(1,2,1,1)), r:Overlaps(Engine.RectInt(2,2,1,1))
        """,
        "(x:0, y:0, width:4, height:6) | (4, 6) | (x:0, y:0, width:2, height:3) | (1.00, 1.50) | true | false")]
    [InlineData("""
        return Engine.Color(1, 0.5, 0) * 2, E(function() return true * Engine.Color() end),
            E(function() return Engine.Color() == Engine.Vector4() end), E(Engine.Color32)
        """,
        "RGBA(2.000, 1.000, 0.000, 2.000) | bad argument #1 to 'Color::op_Multiply' (Color or Single expected, got true) | "
        + "Norq.Lua.LuaException: Color expected, got Vector4. | "
        + "[string \"metamethod-call\"]:2: attempt to call a nil value (field '__ctor')")]
    [InlineData("""
        local call, n = System.Action_Engine_SceneObject.Invoke, 0
        call(function(o) n = n + select('#', o) end, nil)
        local function again() call(again, nil) end
        return n, E(again):match('C stack overflow')
        """, "1 | C stack overflow")]
    [InlineData("""
        return N.SceneObjectList.Pair, type(N.SceneObjectList_Pair), N.UnitData.Animation == N.UnitData_Animation,
            E(function() Engine.X = 1 end):match('Engine is read%-only%.$')
        """, "nil | table | true | Engine is read-only.")]
    [InlineData("""
        return System.Object == Engine.Object, N.SceneObjectList_Pair.__type - N.SceneObjectList.__type,
            type(Tweener), Engine.Events.EngineEvent_Single == Engine.Events.EngineEvent_System_Single
        """, "false | -1 | table | true")]
    [InlineData("E(N.Lua.LuaFunctionContainer), E(N.Lua.LuaFunctionContainer, print, print)",
        "failed to match arguments of constructor LuaFunctionContainer | failed to match arguments of constructor LuaFunctionContainer")]
    [InlineData("""
        local c, m = N.Utils.Encoding.Crc32.Calculate, N.Utils.Encoding.MD5.Calculate
        return c('abc'), c({353, 98, 99}), c({}), E(c, 12), m(12)
        """,
        "899311407 | 899311407 | 4294967295 | "
        + "bad argument #1 to 'Crc32::Calculate' (Byte[] or String expected, got 12) | C20AD4D76FE97759AA27A0C99BFF6710")]
    [InlineData("""
        local P = N.Utils.PlayerData
        P.Save('k', '')
        local a = P.Load('k', 'x')
        P.Delete('k')
        return a == '', P.Load('k', 'x'), P.Load('k', nil)
        """, "true | x | nil")]
    [InlineData("""
        local P = Engine.Preferences
        P.SetInt('n', 2.9)
        return P.GetInt('n'), P.GetInt('m', 4), P.GetString('m'), E(P.GetFloat)
        """, "2 | 4 |  | failed to match arguments of method Preferences::GetFloat")]
    public void Scripts_get_the_expected_results_in_every_Lua_state(string script, string results)
    {
        // The expected text holds the results in the order in which the script returns them. nil
        // is written out, while an empty text leaves nothing between the bars, as in '4 |  |
        // failed'. Lua's integers and floats look different, so it matters that v.x of a
        // Vector2Int gives 2 but v[1] gives 2.0.
        Assert.Equal(results, Eval(script));
        // The same script must give the same results again, so a case that stores something has to
        // remove or overwrite it: the PlayerData case deletes 'k', and the Preferences case sets
        // 'n' anew and never writes 'm', for which it expects the default 4.
        Assert.Equal(results, Eval(script));
    }

    /// <summary>
    /// Creates an object of each type that scripts can create, reads all its properties, and writes their values back. Only the effect for
    /// texts fails, because the object has no text.
    /// </summary>
    [Fact]
    public void Scripts_can_read_and_write_all_properties() => TestEngine.Run(() =>
        Assert.Equal("Norq.RichTextEffect.Text: System.InvalidOperationException: 'Sign' has no text component", Eval("""
            local faults = {}
            for _, known in pairs(debug.getregistry()) do
                local name = type(known) == 'table' and rawget(known, '__name')
                local _, T = pcall(load('return ' .. tostring(name)) or error)
                local isMade, it = pcall(function() return SO('Sign', {Engine.RectTransform}):AddComponent(T) end)
                if not isMade then isMade, it = pcall(T) end
                for property, accessors in pairs(isMade and debug.getmetatable(it) or {}) do
                    local fault = type(accessors) == 'table' and E(function()
                        local value = it[property]
                        if accessors[2] then it[property] = value end
                        assert(tostring(it[property]) == tostring(value), 'it changes when it is written')
                    end)
                    if fault then faults[#faults + 1] = name .. '.' .. property .. ': ' .. fault end
                end
            end
            table.sort(faults)
            return table.concat(faults, '\n')
            """)));
}
