/*
 * Checks the tween library as scripts see it: easing functions, tween settings, overload choice,
 * events and callbacks. The theory passes HELPERS and a script to ScriptLines.Values and compares
 * the joined results, mostly without letting time pass; a script that needs progress sets it on
 * the tween itself. The last test needs real frames and a Lua state that ends before its tweens
 * do, so it creates its own context and moves time on with TestEngine.Frame.
 */
using Engine;
using Norq.Lua;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use tweens, their settings, callbacks and events.</summary>
public class TweenApiTests
{
    /// <summary>
    /// D starts a tween of a number from 0 to 1 over 2 seconds, and many expected values follow
    /// from that: with 1 second passed the value is 0.5. near allows a difference below 1e-5, for
    /// results that single precision can't give exactly. T is the Tweener type in these scripts.
    /// </summary>
    const string HELPERS = """
        local V2, V3, SO, T = Engine.Vector2, Engine.Vector3, Engine.SceneObject, Tweener
        local function D() return T.value(0, 1, 2) end
        local function near(a, b) return math.abs(a - b) < 1e-5 end
        """;

    /// <summary>
    /// setId packs two numbers into one: 5 * 65536 + 3 = 327683, and 32768 as the upper half
    /// overflows into the sign, which gives -2147483645. setLoopPingPong doubles its count, as 3
    /// becomes 6, but keeps -1. setTime keeps the share already done: 1 of 2 seconds becomes 2 of
    /// 4. clerp takes the short way round the circle, so halfway from 350 to 10 is 360. A counter
    /// of -1 wraps to 4294967295, and toggle = 0 gives true because 0 is true in Lua. A listener
    /// added twice runs once, so the event adds 1 + 10 = 11.
    /// </summary>
    [Theory]
    [InlineData("T.clerp(350, 10, 0.5), T.clerp(10, 350, 0.5), T.closestRot(350, 10), near(T.spring(0, 1, 0.5), 1.051016)",
        "360.0 | 0.0 | 370.0 | true")]
    [InlineData("""
        return T.easeInOutQuad(0, 10, 0.25), T.easeOutBounce(0, 1, 0.5),
            near(T.easeInBack(0, 1, 0.5), -0.0876975), T.easeInBack(0, 1, 0.5) == T.easeInBack(0, 1, 0.5, 1),
            T.easeInElastic(0, 1, 0.5, 1) == T.easeInElastic(0, 1, 0.5, 1, 0.3),
            T.easeInOutQuadOpt(V3(1, 1, 1), V3(2, 4, 8), 0.5).z, E(T.easeInOutQuadOpt, 'a', 1, 0.5)
        """,
        "1.25 | 0.765625 | true | true | true | 5.0 | bad argument #1 to 'Tweener::easeInOutQuadOpt' (Single or Vector3 expected, got a)")]
    [InlineData("""
        return T.throwErrors, near(T.tau, 2 * math.pi), T.dtEstimated, T.EVENTS_MAX, T.maxSearch, T.maxSimulataneousTweens,
            T.tweensRunning, T.punch ~= nil, T.d, E(function() T.maxSearch = 3 end) ~= false, T.tweenEmpty ~= nil
        """, "true | true | -1.0 | 10 | -1 | 400 | 0 | true | nil | true | true")]
    [InlineData("""
        local d = D()
        d:setId(3, 5)
        local a = d.id
        d:setId(3, 32768)
        return a, d.id, d.uniqueId, E(function() d.id = 1 end) ~= false
        """, "327683 | -2147483645 | -2147483645 | true")]
    [InlineData("""
        local d = D()
        d.loopType = 99
        d.type = -3
        d.counter = -1
        d.toggle = 0
        d.loopCount = 2.9
        d.trans = nil
        d.from = V3(1, 2, 3)
        return d.loopType, d.type, d.counter, d.toggle, d.loopCount, d.trans, d.from.z, d.dt
        """, "99 | -3 | 4294967295 | true | 2 | nil | 3.0 | nil")]
    [InlineData("""
        local d = D()
        d.sprites = {}
        local a = d.sprites.Count
        return a, E(function() d.sprites = {5} end) ~= false, d.sprites.Count,
            (function() d.sprites = nil; return d.sprites end)()
        """, "0 | true | 0 | nil")]
    [InlineData("""
        local d, e, f = D(), D(), function() end
        d.easeInternal = f
        d.initInternal = f
        d.easeMethod = function() return V3(7, 8, 9) end
        e.easeMethod = d.easeMethod
        return type(d.easeMethod), d.easeInternal == d.initInternal, e.easeMethod == d.easeMethod,
            E(function() e.easeMethod = d.easeInternal end) ~= false
        """, "userdata | true | true | true")]
    [InlineData("""
        local seen
        local d = D():setEase(nil):setOnUpdate(function(v) seen = v end):setPassed(1)
        d:updateNow()
        return seen
        """, "0.5")]
    [InlineData("""
        local d = D()
        d.passed = 1
        return d:setLoopPingPong(3).loopCount, d:setTime(4).passed,
            d:setLoopOnce():setRepeat(2).loopType, rawequal(d:pause():resume(), d)
        """, "6 | 2.0 | 36 | true")]
    [InlineData("(function() local d = D(); d.directionLast = -1; return d:resume().direction end)()", "-1.0")]
    [InlineData("""
        local d = D()
        local a = d:setLoopClamp(4).loopType
        return a, d.loopCount, d:setLoopPingPong(-1).loopCount, d:setScale().type,
            d:setScale(2).scale, d:setFollow().type, E(d.setScale, d, 1, 2), E(d.setEase, d, 'x'),
            E(d.setEase, d), E(d.setFrom, d, nil), d:setTo(nil).toTrans, d:setRect(nil) == d
        """,
        "35 | 4 | -1 | 39 | 2.0 | 50 | failed to match arguments of method TweenDescr::setScale | "
        + "bad argument #1 to 'TweenDescr::setEase' (TweenType or AnimationCurve expected, got x) | "
        + "failed to match arguments of method TweenDescr::setEase | "
        + "bad argument #1 to 'TweenDescr::setFrom' (Vector3 or Single expected, got nil) | nil | true")]
    [InlineData("""
        local d = D()
        return E(d.setOnUpdateColor, d, print, 1), E(d.setOnComplete, d, 'x'),
            E(d.setOnUpdate, d, ''), E(d.setOnUpdate, d, 5, d), E(d.setOnStart, d) ~= false,
            E(d.setOnCompleteParam, d, 5) ~= false, d:setOnStart(nil) == d
        """,
        "failed to match arguments of method TweenDescr::setOnUpdateColor | "
        + "bad argument #1 to 'TweenDescr::setOnComplete' (Action or Action`1 expected, got x) | "
        + "bad argument #1 to 'TweenDescr::setOnUpdate' "
        + "(Action`1 or Action`1 or Action`2 or Action`2 or Action`2 or Action`1 or Action`1 expected, got nil) | "
        + "bad argument #1 to 'TweenDescr::setOnUpdate' (Action`2 or Action`2 or Action`1 or Action`1 expected, got 5) | "
        + "true | true | true")]
    [InlineData("""
        local d, n, s = D(), 0
        d:setOnComplete(function(p)
            n = n + 1
            s = p
        end, d)
        d:callOnCompletes()
        d:callOnCompletes()
        local t = ''
        local f = function(a, b) t = t .. (b == d and 'with' or 'alone') end
        d:setOnUpdate(f, d):setOnUpdate(f)
        return n, s == d, d:updateInternal(), t
        """, "1 | true | false | alonewith")]
    [InlineData("""
        return T.move(nil, V3(), 1), E(T.move, nil, V2(), 1):match('NullReference'),
            E(T.alphaText, nil, 0, 1):match('NullReference'), E(T.alpha, SO('x'), 0.5),
            E(T.delayedCall, 1, 2), T.delayedCall(nil, 1.5, print), E(T.value, SO('x'), 'x', 0, 1, 1)
        """,
        "nil | NullReference | NullReference | failed to match arguments of method Tweener::alpha | "
        + "bad argument #2 to 'Tweener::delayedCall' (Action or Action`1 expected, got 2) | nil | "
        + "bad argument #2 to 'Tweener::value' "
        + "(Action`1 or Action`2 or Action`1 or Action`2 or Action`1 or Action`1 or Action`2 expected, got x)")]
    [InlineData("""
        local o, p = SO('o'), {V3(0, 0, 0), V3(0, 1, 0), V3(1, 1, 0), V3(1, 0, 0)}
        local a = T.add(p, V3(0, 0, 1))
        return a.Count, E(T.move, o, p, 2), T.move(o, a, 2).type,
            T.moveSplineLocal(o, p, 2).type, E(T.rotate, o, 30, 1) ~= false,
            T.followDamp(o.transform, o.transform, 0, 0.3).type, E(T.followBounceOut, o, o, 0)
        """,
        "4 | Norq.Lua.LuaException: TABLE at index 2 has not been bound as UserData | "
        + "6 | 9 | true | 50 | failed to match arguments of method Tweener::followBounceOut")]
    [InlineData("""
        return T.move(nil, nil, 1), T.moveLocal(nil, T.add({V3()}, V3()), 1),
            T.moveSpline(nil, nil, 1), T.moveSplineLocal(nil, nil, 1),
            E(T.moveSplineLocal, SO('x'), {}, 1):match('A path needs at least'), E(T.move, SO('x'), T.add({}, V3()), 1):match('four points')
        """, "nil | nil | nil | nil | A path needs at least | four points")]
    [InlineData("""
        local o = SO('o')
        local d = T.moveX(o, 1, 1)
        local n = T.descriptions(o).Count
        return n, T.descriptions(), T.isTweening(), T.cancel(o, 'x' == 'y'), T.isTweening(o),
            T.descr(d.id), E(T.cancel, nil):match('NullReference'), E(T.cancel, o, 'x'), E(T.pause, 1, 2),
            E(T.cancel, {}):match('TABLE at index 1'), T.options(nil), d.toggle, d.counter
        """,
        "1 | nil | true | nil | false | nil | NullReference | "
        + "bad argument #2 to 'Tweener::cancel' (Boolean or Int32 expected, got x) | "
        + "failed to match arguments of method Tweener::pause | TABLE at index 1 | nil | false | 4294967295")]
    [InlineData("""
        local n, o = 0, SO('o')
        local f, g = function(e) n = n + (e.id == nil and 1 or 100) end, function() n = n + 10 end
        local none = E(T.removeListener, 3):match('NullReference')
        T.dispatchEvent(99)
        T.addListener(7, f)
        T.addListener(7, f)
        T.addListener(o, 7, g)
        T.dispatchEvent(7)
        local a = n
        return none, a, T.removeListener(7, g), T.removeListener(o, 7, g), T.removeListener(7), T.removeListener(7),
            T.removeListener(7, f), E(T.addListener, 10, f) ~= false, E(T.dispatchEvent, 7, 5) ~= false
        """, "NullReference | 11 | false | true | true | false | false | true | true")]
    [InlineData("TweenType.easeOutQuad, TweenType.easeShake, TweenType.punch, TweenType.once, TweenType.animationCurve",
        "2 | 33 | 34 | 35 | 38")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(HELPERS, script)));

    /// <summary>
    /// Covers both halves of a callback's life: while the Lua state exists, the tweens pass their
    /// values to Lua functions and use what those return; after it is disposed, the tweens go on
    /// without Lua and without writing to the log.
    /// </summary>
    [Fact]
    public void Callbacks_get_their_values_until_their_Lua_state_is_disposed() => TestEngine.Run(() =>
    {
        // Created from C# and held here, so that its position can still be read after the Lua
        // state is gone. The script finds it by its name.
        var obj = new SceneObject("target");
        // The inner block ends the Lua state while the one-second tweens are only half done, so
        // the frame after it meets callbacks whose state no longer exists.
        using (TestContext test = new())
        {
            ScriptApi.Bind(test.Context);
            // add joins its arguments with spaces into one entry, so an entry also shows how many
            // values a callback got. heard has to be global, because a later Eval reads it and
            // can't see this script's locals. The easeMethod on the target returns a fixed vector
            // instead of an eased one, which makes its effect easy to tell from normal movement.
            test.Eval("""
                heard = {}
                local o, V2, V3, Color = Engine.SceneObject('o'), Engine.Vector2, Engine.Vector3, Engine.Color
                local function add(...) heard[#heard + 1] = table.concat({...}, ' ') end
                Tweener.value(o, add, 0, 10, 1)
                Tweener.value(o, 0, 10, 1):setOnUpdateRatio(add)
                Tweener.value(o, V2(0, 0), V2(2, 4), 1):setOnUpdateVector2(function(v) add(v.x, v.y) end)
                Tweener.value(o, Color(0, 0, 0, 0), Color(1, 1, 1, 1), 1):setOnUpdateColor(function(c) add(c.r, c.a) end)
                Tweener.delayedCall(0.5, function(...) add('called', select('#', ...)) end)
                Tweener.moveX(Engine.SceneObject.Find('target'), 4, 1).easeMethod = function() return V3(7, 0, 0) end
                return ''
                """);
            // Half of each one-second tween, and just enough for the delayed call of 0.5 seconds
            // to come due.
            TestEngine.Frame(0.5f);
            // At ratio 0.5, 0 to 10 gives 5.0, (0, 0) to (2, 4) gives 1.0 and 2.0, and the color
            // channels give 0.5. The second entry also holds the ratio, and the delayed call gets
            // no arguments.
            Assert.Equal("5.0|5.0 0.5|1.0 2.0|0.5 0.5|called 0", test.Eval("return table.concat(heard, '|')"));
            // The position comes from the Lua easeMethod; plain movement from 0 to 4 would not
            // have reached 7.
            Assert.Equal(7, obj.transform.position.x);
        }
        // Opened after the state is disposed, so the check for an empty log covers the frame that
        // follows.
        using var log = new LogLines();
        // This brings the tweens to 0.75 seconds, still short of their end, so the one on the
        // target has to ask its easeMethod once more.
        TestEngine.Frame(0.25f);
        // A tween that had stopped would have left 7 here. Zero shows that it still runs and that
        // the callback now yields a zero vector in place of Lua's answer.
        Assert.Equal(0, obj.transform.position.x);
        Assert.Empty(log);
    });
}
