using Norq.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Lines of script about scene objects and their components.</summary>
public class SceneApiTests
{
    [Theory]
    [InlineData("E(function() SO('A'):GetComponent(5) end), E(SO, 1, 2, 3)", "bad argument #1 to 'SceneObject::GetComponent' (Type or String expected, got 5) | failed to match arguments of constructor SceneObject")]
    [InlineData("(function() local o = SO('A'); local c = Engine.Object.Instantiate(o); Engine.Object.Destroy(o); return c ~= o, o == nil, o.Destroy end)()", "true | false | nil")]
    [InlineData("(function() local t = SO('A').transform; t:Rotate(V3(0,1,0), 90); return ('%.3f'):format(t.localEulerAngles.y) end)()", "1.000")]
    [InlineData("(function() local t = SO('A').transform; t:Rotate(V3(0,1,0), 90, Engine.Space.Self); return ('%.3f'):format(t.localEulerAngles.y) end)()", "90.000")]
    [InlineData("(function() local t = SO('A').transform; t.position.x = 5; return t.position.x, E(t.LookAt, t, {1,2,3}) end)()", "0.0 | Norq.Lua.LuaException: TABLE at index 2 has not been bound as UserData")]
    [InlineData("(function() local t = SO('A').transform; return E(t.LookAt, t, 'x'), E(t.LookAt, t, ''), E(t.Translate, t, V3(), 'x'), E(t.IsChildOf, t), t:GetSiblingIndex(1, 2) >= 0 end)()",
        "bad argument #1 to 'Transform::LookAt' (Transform or Vector3 expected, got x) | bad argument #1 to 'Transform::LookAt' (Transform or Vector3 expected, got nil) | bad argument #2 to 'Transform::Translate' (Space or Transform expected, got x) | Norq.Lua.LuaException: Transform expected, got NONE. | true")]
    [InlineData("(function() local a, b = SO('A'), SO('B'); b.transform:SetParent(a.transform); local e, n = a.transform:GetEnumerator(), ''; while e:MoveNext() do n = n .. e.Current.name end; return n, b.transform:GetPath(), b.transform:GetPath(a.transform), Engine.Transform.GetPath(nil), a.transform.childCount, E(function() a.transform.childCount = 3 end):match('undefined field %w+') end)()",
        "B | A/B | B |  | 1 | undefined field childCount")]
    [InlineData("(function() local a = SO('A', {N.Lua.Behaviour}); local ok, c = a:TryGetComponent(N.Lua.Behaviour); local no, none = a:TryGetComponent(N.Lua.DragHandler); return ok, rawequal(c, a:GetComponent('Behaviour')), no, none, a:GetComponents(N.Lua.Behaviour).Count, a:GetComponent(c) == c end)()",
        "true | true | false | nil | 1 | true")]
    [InlineData("(function() local a = SO('A'); a:SetLayer(5); local p, r = a.transform:GetPositionAndRotation(); return a.layer, p, r, a.sceneObject == a, rawequal(a.transform, a.transform), a.activeSelf end)()",
        "5 | (0.00, 0.00, 0.00) | (0.00000, 0.00000, 0.00000, 1.00000) | true | true | true")]
    public void Lines_of_script_hold_in_every_state(string expressions, string results) => TestEngine.Run(() =>
    {
        for (int state = 0; state < 2; state++)
            Assert.Equal(results, ScriptLines.Eval(ScriptApi.Bind, $"local N, V3, SO = Norq, Engine.Vector3, Engine.SceneObject return text({expressions})"));
    });
}
