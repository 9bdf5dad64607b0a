using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Lines of script against clips, animators and timelines.</summary>
public class AnimationApiTests
{
    const string HELPERS = """
        local SO = Engine.SceneObject
        local function C(T) return SO('x'):AddComponent(T) end
        """;

    [Theory]
    [InlineData("(function() local a = SO('A', {Engine.Animator}):GetComponent(Engine.Animator); return E(a.SetTrigger, a, 'x', 1), E(a.Play, a, true) end)()",
        "failed to match arguments of method Animator::SetTrigger | bad argument #1 to 'Animator::Play' (String or Int32 expected, got true)")]
    [InlineData("(function() local a = C(Engine.Animation); return a:Play(4), a:Play('x'), a:Play('x', 0), E(a.Play, a, true), E(a.RemoveClip, a, 5), E(a.AddClip, a, nil, 'x'):match('clip') end)()",
        "false | false | false | bad argument #1 to 'Animation::Play' (PlayMode or String expected, got true) | bad argument #1 to 'Animation::RemoveClip' (AnimationClip or String expected, got 5) | clip")]
    [InlineData("(function() local a = C(Engine.Animator); local i, j = a:GetCurrentAnimatorStateInfo(0), a:GetCurrentAnimatorStateInfo(0); return rawequal(i, j), i:IsName('x'), i.length, i.shortNameHash, Engine.Animator.StringToHash('idle') == Engine.Animator.StringToHash('idle') end)()",
        "false | false | 0.0 | 0 | true")]
    [InlineData("(function() local a = C(Engine.Animation); local e = a:GetEnumerator(); return e:MoveNext(), a.clip, C(Engine.Animator).runtimeAnimatorController end)()", "false | nil | nil")]
    public void Lines_of_script_hold(string expressions, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(HELPERS, expressions)));
}
