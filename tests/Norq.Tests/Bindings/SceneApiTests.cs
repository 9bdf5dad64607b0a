/*
 * Drives scene objects, transforms and events from Lua and checks the results as text.
 * BuildAndMove feeds a table of small scripts to one TestContext, in which globals such as a, b, t
 * and crates carry over from one script to later ones, and then lets a frame pass to see what
 * destruction leaves behind. The event test works the other way round: C# raises events that it
 * has stored as Lua globals, and the scripts' listeners note in heard what reaches them.
 */
using Engine.Events;
using Norq.Lua;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

public class SceneApiTests
{
    [Fact]
    public void Scripts_can_build_and_move_scene_objects_in_every_Lua_state() => TestEngine.Run(() =>
    {
        // The second call gets a new Lua state after the first one was disposed, so the test fails
        // if binding works only once or leans on something from the old state.
        BuildAndMove();
        BuildAndMove();
    });

    /// <summary>
    /// The cases must stay in order, since they build on globals, parents, layers and rotations set
    /// before. Structs reach Lua as copies, so t.position.x = 1 leaves the position at 0. Rotate
    /// with a vector and 90 reads the vector as Euler angles and turns by 1 degree; with Space.Self
    /// added, the vector is an axis and 90 the angle, which makes 91. Instantiate copies children
    /// too, hence 'b1'. A destroyed b still isn't equal to nil, as Lua's == is false for values of
    /// different types.
    /// </summary>
    static void BuildAndMove()
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        (string Code, string Result)[] cases =
        [
            ("return tostring(Engine.SceneObject('A', nil).name)", "A"),
            ("local none = Engine.SceneObject(nil) none.name = nil none:SetTag(nil, true) return none.name", ""),
            ("""
                a, b = Engine.SceneObject('a'), Engine.SceneObject('b')
                b.transform:SetParent(a.transform)
                return b.transform:GetPath()
                """, "a/b"),
            ("return b.transform:GetPath(b.transform) .. Engine.Transform.GetPath(nil)", ""),
            ("return select(2, pcall(a.transform.Find, a.transform)):match('Null.-path')",
                "NullException: Value cannot be null. (Parameter 'path"),
            ("return tostring(a.transform:Find('b') == b.transform) .. tostring(a.transform.parent)", "truenil"),
            ("return tostring(b:GetComponent(Engine.Transform) == b:GetComponent('Transform'))", "true"),
            ("return tostring(b:GetComponents(Engine.Transform).Count)", "1"),
            ("return tostring(b:GetComponent(5))", "bad argument #1 to 'SceneObject::GetComponent' (Type or String expected, got 5"),
            ("return tostring(b:GetComponent())", "failed to match arguments of method SceneObject::GetComponent"),
            ("return Engine.SceneObject(1, 2, 3)", "failed to match arguments of constructor SceneObject"),
            ("t = b.transform t.position.x = 1 return tostring(t.position.x)", "0.0"),
            ("t:Translate(1, 2, 3, nil) local p, r = t:GetPositionAndRotation() return p.x .. ' ' .. p.z .. ' ' .. r.w", "1.0 3.0 1.0"),
            ("t:Rotate(Engine.Vector3(0, 1, 0), 90) return ('%.2f'):format(t.eulerAngles.y)", "1.00"),
            ("t:Rotate(Engine.Vector3(0, 1, 0), 90, Engine.Space.Self) return ('%.2f'):format(t.eulerAngles.y)", "91.00"),
            ("""
                t.right = Engine.Vector3(0, 0, 1)
                local forward = t.forward
                t.up = Engine.Vector3(1, 0, 0)
                local direction = t:InverseTransformDirection(1, 0, 0)
                t:ResetTransform()
                return ('%.0f %.0f '):format(forward.x, direction.y) .. t.position.x
                """, "-1 1 0.0"),
            ("t:Translate(Engine.Vector3(), 'x')", "bad argument #2 to 'Transform::Translate' (Space or Transform expected, got x"),
            ("return tostring(pcall(function() t.childCount = 3 end))", "false"),
            ("""
                local copy = Engine.Object.Instantiate(a, nil)
                copy.name = 'copy'
                return copy.transform:Find('b').name .. copy.transform.childCount
                """, "b1"),
            ("return Engine.Object.Instantiate(a, 5)", "bad argument #2 to 'Object::Instantiate' (Scene or Transform expected, got 5"),
            ("a:SetLayer(5) local own = b.layer a:SetLayer(5, true) return own .. ' ' .. b.layer", "0 5"),
            ("b:SetActive(false) return tostring(b.activeSelf) .. tostring(Engine.SceneObject.Find('a').activeInHierarchy)", "falsetrue"),
            ("""
                local names, e = '', a.transform:GetEnumerator()
                while e:MoveNext() do names = names .. e.Current.name end
                return names
                """, "b"),
            ("t.parent = nil return tostring(t.parent) .. tostring(t:IsChildOf(a.transform))", "nilfalse"),
            ("return tostring(Engine.SceneObject('box'):CalculateBounds())", "Center: (0.00, 0.00, 0.00), Extents: (0.00, 0.00, 0.00)"),
            ("""
                local copy = Engine.Object.Instantiate(b)
                Engine.Object.Destroy(b)
                return tostring(copy ~= b) .. tostring(b == nil) .. tostring(b.Destroy)
                """, "truefalsenil"),
            ("t:LookAt({1, 2, 3})", "TABLE at index 2 has not been bound as UserData"),
            ("""
                crates = {}
                for i = 1, 5 do crates[i] = Engine.SceneObject('crate', {Engine.BoxCollider, Engine.BoxCollider}) end
                crates[4].transform.parent = crates[3].transform
                crates[5].transform.parent = crates[3].transform
                crates[5]:SetActive(false)
                crates[1]:RemoveComponent(Engine.BoxCollider)
                crates[1]:RemoveComponent(Engine.Camera)
                crates[2]:RemoveComponents(Engine.BoxCollider)
                crates[3]:RemoveChildComponents(Engine.BoxCollider)
                return #crates
                """, "5"),
            ("Engine.Transform.Destroy(a) return a.name", "a"),
        ];
        foreach ((string code, string result) in cases)
        {
            // pcall hands back the first result or the error in e, so expected values and expected
            // errors are checked in the same way. Locals end with the case, while globals stay for
            // the next.
            string text = test.Eval($"local ok, e = pcall(function() {code} end) return tostring(e)")!;
            // Results of more than 20 characters, such as error messages, need only be contained,
            // because a position and a stack trace may surround them. Shorter ones must match
            // exactly; for the empty text this is vital, since any text contains it.
            if (result.Length > 20) Assert.Contains(result, text);
            else Assert.Equal(result, text);
        }
        // Destroyed objects go only at the end of the frame: the last case still reads a.name
        // after Destroy(a). Without this frame the checks below would still find them.
        TestEngine.Frame();
        Assert.Equal("nil", test.Eval("return tostring(Engine.SceneObject.Find('a'))"));
        // Each crate began with two colliders. RemoveComponent took one from the first, and asking
        // for a missing Camera changed nothing; RemoveComponents emptied the second.
        // RemoveChildComponents cleared the third itself and its active child, the fourth, but not
        // the inactive fifth. That makes 1, 0, 0, 0, 2.
        Assert.Equal("10002", test.Eval("""
            local counts = ''
            for _, crate in ipairs(crates) do counts = counts .. crate:GetComponents(Engine.BoxCollider).Count end
            return counts
            """));
        // The Lua value outlives the scene object, so a call through it has to end in an error
        // that a script can catch.
        Assert.Contains("has been destroyed", test.Eval("return select(2, pcall(function() a:SetActive(true) end))"));
    }

    [Fact]
    public void Scripts_can_listen_to_events()
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        var clicked = new EngineEvent();
        var counted = new EngineEvent<int>();
        var written = new EngineEvent<string?>();
        (string, EngineEventBase)[] events = [("clicked", clicked), ("counted", counted), ("written", written)];
        foreach ((string name, EngineEventBase value) in events)
        {
            // SetGlobal names the value on top of the Lua stack, so it must directly follow the
            // push.
            Stack.PushUserdata(test.L, value);
            test.SetGlobal(name);
        }
        // click is added twice and so is heard twice for one Invoke, while adding nil adds
        // nothing.
        test.Eval("""
            heard = ''
            function click() heard = heard .. 'click ' end
            function any(value) heard = heard .. tostring(value) .. ' ' end
            clicked:AddListener(click) clicked:AddListener(click) clicked:AddListener(nil)
            counted:AddListener(any)
            return ''
            """);
        clicked.Invoke();
        counted.Invoke(3);
        Assert.Equal("click click 3 ", test.Eval("return heard"));
        // Removing click once drops both of its entries, so the function passed here has to be
        // matched with the listeners that AddListener made for it. The new listener on written
        // shows that a null string arrives as nil.
        test.Eval("""
            heard = ''
            clicked:RemoveListener(click)
            counted:RemoveAllListeners()
            written:AddListener(function(text) any(text) end)
            return ''
            """);
        clicked.Invoke();
        counted.Invoke(4);
        written.Invoke(null);
        Assert.Equal("nil ", test.Eval("return heard"));
    }
}
