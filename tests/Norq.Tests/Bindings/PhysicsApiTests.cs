/*
 * Checks the values and error texts that Lua scripts get back when they work with bound physics,
 * particle and line types. The theory hands each script to ScriptLines.Values together with
 * HELPERS, inside TestEngine.Run, and compares the returned text with the expected one, in which
 * the script's results stand in order with ' | ' between them. An out value such as the raycast
 * hit reaches the script as a further result after the method's own.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use colliders, raycast hits, particles and lines.</summary>
public class PhysicsApiTests
{
    /// <summary>
    /// Each script starts with these locals. C makes a new object and returns the component added
    /// to it, so two calls never share an object. ray looks from z = -10 through the middle of the
    /// view and so meets a collider at the origin.
    /// </summary>
    const string HELPERS = """
        local V2, V3, SO = Engine.Vector2, Engine.Vector3, Engine.SceneObject
        local function C(T) return SO('x'):AddComponent(T) end
        local function ray()
            local c = C(Engine.Camera)
            c.transform.position = V3(0, 0, -10)
            return c:ViewportPointToRay(V3(0.5, 0.5, 0))
        end
        """;

    /// <summary>
    /// The box is 2 wide, so its near face is at z = -1, which is 9 from the ray's start at z =
    /// -10; the nil in Raycast fills the place of the out hit. A range of 1 is too short for the
    /// sphere, and the miss still returns a hit, without collider and with id 0. Lua counts 0 as
    /// true and nil as false, so isTrigger = 0 reads true. Each read of main gives another Lua
    /// object, but writes through it reach the particle system. The unsigned mask turns -1 into
    /// 4294967295.
    /// </summary>
    [Theory]
    [InlineData("""
        local b = C(Engine.BoxCollider)
        b.size = V3(2, 2, 2)
        local r = ray()
        r.origin = V3(0, 0, -10)
        local ok, hit = b:Raycast(r, nil, 100)
        return ok, hit.distance, hit.collider == b, hit.transform == b.transform,
            hit.rigidbody, hit.articulationBody, hit.triangleIndex, hit.textureCoord.x
        """, "true | 9.0 | true | true | nil | nil | -1 | 0.0")]
    [InlineData("""
        local b = C(Engine.SphereCollider)
        local ok, hit = b:Raycast(ray(), nil, 1)
        return ok, hit.collider, hit.colliderInstanceID,
            E(b.Raycast, b, ray(), 100):match('number expected, got no value'), E(b.Raycast, b, 5, nil, 100)
        """,
        "false | nil | 0 | number expected, got no value | Norq.Lua.LuaException: Ray expected, got NUMBER.")]
    [InlineData("""
        local b = C(Engine.SphereCollider)
        b.radius = 2
        b.center = V3(1, 0, 0)
        b.isTrigger = 0
        b.enabled = nil
        return b.bounds.max.x, b:ClosestPoint(V3(9, 0, 0)).x, b.isTrigger,
            b.enabled, E(function() b.bounds = 1 end) ~= false
        """, "3.0 | 3.0 | true | false | true")]
    [InlineData("""
        local b = C(Engine.Rigidbody)
        b.isKinematic = true
        local c = b.sceneObject:AddComponent(Engine.BoxCollider)
        local _, hit = c:Raycast(ray(), nil, 100)
        return b.isKinematic, hit.rigidbody == b, E(function() hit.triangleIndex = 1 end) ~= false
        """, "true | true | true")]
    [InlineData("""
        local p = C(Engine.ParticleSystem)
        p.main.playOnAwake = nil
        p.main.stopAction = 2
        local a = p.main.playOnAwake
        p.main.playOnAwake = 0
        return a, p.main.playOnAwake, p.main.stopAction, rawequal(p.main, p.main)
        """, "false | true | 2 | false")]
    [InlineData("""
        local p = C(Engine.ParticleSystem)
        p:Stop()
        p:Stop(nil)
        p:Stop(true, 0)
        return E(p.Stop, p, true, 0, 1), Engine.ParticleSystem.MainModule == Engine.ParticleSystem_MainModule,
            Engine.ParticleSystemStopAction.Callback
        """, "failed to match arguments of method ParticleSystem::Stop | true | 3")]
    [InlineData("""
        local l = C(Engine.LineRenderer)
        l.renderingLayerMask = -1
        l.positionCount = 2
        l:SetPosition(1, V3(1, 2, 3))
        l.startWidth = 0.5
        l:SetGradientFade(0.25, 0.75)
        return l.renderingLayerMask, l:GetPosition(1).z, l:GetPosition(0).x, l.startWidth, l.endWidth,
            E(l.GetPosition, l, 2) ~= false, E(Engine.LineRenderer.SetGradientFade, nil, 0, 1):match('NullReference')
        """, "4294967295 | 3.0 | 0.0 | 0.5 | 1.0 | true | NullReference")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(HELPERS, script)));
}
