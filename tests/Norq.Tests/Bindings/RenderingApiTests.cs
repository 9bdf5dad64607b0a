/*
 * Compares what Lua scripts read back from bound cameras, render textures, materials, shaders and
 * a few other components with expected texts. Each case is an expression list or a block with its
 * own return; ScriptLines.Values gets it along with HELPERS, and its results come back as one text
 * with ' | ' between them. Many cases check how an overload is chosen: a wrong number of arguments
 * gives 'failed to match arguments', while a value of an unsuitable type is usually reported with
 * its position, the types accepted there and the value that was passed.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use cameras, renderers, materials, shaders and render textures.</summary>
public class RenderingApiTests
{
    /// <summary>
    /// camera stands at y = 10 and is turned 90 degrees about x, so it looks straight down and a
    /// point's depth is 10 minus its height: (0, 4, 0) has depth 6. The expected screen point (160,
    /// 90) is the middle of the view, and with an orthographic matrix from -1 to 1, x = 0.5 lands
    /// at 160 + 0.5 * 160 = 240. C puts each component on an object of its own, so a script can
    /// compare two cameras or renderers.
    /// </summary>
    const string HELPERS = """
        local V2, V3, SO = Engine.Vector2, Engine.Vector3, Engine.SceneObject
        local function C(T) return SO('x'):AddComponent(T) end
        local function camera()
            local c = C(Engine.Camera)
            c.transform.position = V3(0, 10, 0)
            c.transform.eulerAngles = V3(90, 0, 0)
            return c
        end
        local function decal() return C(Engine.Rendering.Universal.DecalProjector) end
        """;

    /// <summary>
    /// An orthographicSize of 5 is half the height, so the visible rect is 10 high. cullingMask
    /// keeps -1, while 4294967295 is cut to the largest int, 2147483647; the unsigned
    /// renderingLayerMask turns -1 into 4294967295. Property ids lose their fraction, so id + 0.9
    /// finds the same value, but the text '0' is a name and not an id. Reading material gives the
    /// renderer a material that differs from the shared one. A nil inside a material list counts as
    /// an entry, hence 3, and a list with a wrong element leaves the old three in place.
    /// </summary>
    [Theory]
    [InlineData("""
        local c = camera()
        c.orthographic = true
        c.orthographicSize = 5
        local r = c:GetVisibleRect()
        return math.floor(r.height + 0.5), c:Pick(V3(0, 0, 0), 2.5).y
        """, "10 | 2.5")]
    [InlineData("""
        local c = camera()
        c.transform.eulerAngles = V3(20, 0, 0)
        local r = c:GetVisibleRect()
        return r.x, r.y, r.width, r.height
        """, "0.0 | 0.0 | 0.0 | 0.0")]
    [InlineData("""
        local c = camera()
        return c:GetVisibleRect(20).width > 0, E(c.GetVisibleRect, c, 0, 1),
            E(Engine.Camera.GetVisibleRect, nil):match('NullReference')
        """,
        "true | failed to match arguments of method CameraExtensions::GetVisibleRect | NullReference")]
    [InlineData("""
        local c = camera()
        c.targetTexture = Engine.RenderTexture(160, 90, 24)
        local a, b = c:Pick(V3(100, 60, 0), 0), c:ScreenPointToRay(V3(50, 30, 0), 2)
        return (a - b.origin).normalized == b.direction
        """, "true")]
    [InlineData("""
        local c = camera()
        return E(c.ScreenPointToRay, c, V3(), 2, 3), (c:WorldToScreenPoint(V3(0, 4, 0)) - V3(160, 90, 6)).magnitude < 0.001
        """, "failed to match arguments of method Camera::ScreenPointToRay | true")]
    [InlineData("""
        local c = camera()
        local p = V3(30, 150, 7)
        return (c:WorldToScreenPoint(c:ScreenToWorldPoint(p)) - p).magnitude < 0.01
        """, "true")]
    [InlineData("""
        local c = camera()
        c.projectionMatrix = Engine.Matrix4x4.Ortho(-1, 1, -1, 1, 0, 20)
        return (c:WorldToScreenPoint(V3(0.5, 0, 0)) - V3(240, 90, 10)).magnitude < 0.001
        """, "true")]
    [InlineData("""
        local c = camera()
        c.cullingMask = -1
        local a = c.cullingMask
        c.cullingMask = 4294967295
        return a, c.cullingMask, Engine.Camera.main, c.targetTexture
        """, "-1 | 2147483647 | nil | nil")]
    [InlineData("Engine.CameraClearFlags.Color, Engine.CameraClearFlags.SolidColor, Engine.CameraClearFlags.Nothing", "2 | 2 | 4")]
    [InlineData("""
        local T = Engine.Rendering.Universal.UniversalAdditionalCameraData
        local d, o = camera():GetComponent(T), camera()
        local s = d.cameraStack
        local i = s:Add(o)
        local j = s:Add(o)
        local n = s.Count
        local same = s == d.cameraStack
        o:GetComponent(T).renderType = 1
        return i, j, n, same, o:GetComponent(T).cameraStack, E(s.Add, s, d) ~= false
        """, "0 | 1 | 2 | true | nil | true")]
    [InlineData("Engine.RenderTexture(64, 32, 24).width, E(Engine.RenderTexture, 8, 8, '24', 0), E(Engine.RenderTexture, 8, 8)",
        "64 | bad argument #3 to 'RenderTexture::.ctor' (Int32 or GraphicsFormat expected, got 24) | "
        + "failed to match arguments of constructor RenderTexture")]
    [InlineData("E(Engine.RenderTexture, 5), E(Engine.RenderTexture, 8, 8, 0, 'x'), E(Engine.RenderTexture, 8, 8, 0, 'x', 1)",
        "bad argument #1 to 'RenderTexture::.ctor' (RenderTextureDescriptor or RenderTexture expected, got 5) | "
        + "bad argument #4 to 'RenderTexture::.ctor' (DefaultFormat or GraphicsFormat or RenderTextureFormat expected, got x) | "
        + "bad argument #4 to 'RenderTexture::.ctor' (GraphicsFormat or RenderTextureFormat expected, got x)")]
    [InlineData("""
        local t = Engine.RenderTexture(8, 4, 0)
        t.antiAliasing = 2
        t.useMipMap = true
        local c = Engine.RenderTexture(t)
        t:Release()
        return c.width, c.height, c.antiAliasing, c.useMipMap, t.width
        """, "8 | 4 | 2 | true | 8")]
    [InlineData("""
        return E(Engine.RenderTexture, 99999, 1, 0) ~= false, E(Engine.RenderTexture, nil) ~= false,
            E(function() Engine.RenderTexture(8, 8, 0).height = 0 end) ~= false
        """, "true | true | true")]
    [InlineData("""
        return E(Engine.CustomRenderTexture, 8, 8, 'x'), Engine.CustomRenderTexture(8, 9).height,
            Engine.RenderTextureFormat.RGB111110Float, Engine.CustomRenderTexture(1, 1).initializationColor.a
        """,
        "bad argument #3 to 'CustomRenderTexture::.ctor' (RenderTextureFormat or DefaultFormat or GraphicsFormat expected, got x) | "
        + "9 | 22 | 1.0")]
    [InlineData("""
        local r = C(Engine.SpriteRenderer)
        r.renderingLayerMask = -1
        r.sprite = nil
        return r.renderingLayerMask, r.sprite
        """, "4294967295 | nil")]
    [InlineData("""
        local a, b = C(Engine.SpriteRenderer), C(Engine.SpriteRenderer)
        local shared = a.sharedMaterial
        local own = a.material
        a.sharedMaterials = {shared, nil, own}
        b.materials = a.sharedMaterials
        return shared == b.sharedMaterial, own == shared, a.sharedMaterials.Count,
            E(function() a.materials = {shared, 5} end) ~= false, a.sharedMaterials.Count
        """, "true | false | 3 | true | 3")]
    [InlineData("""
        local m, S = C(Engine.SpriteRenderer).material, Engine.Shader
        local id = S.PropertyToID('_Alpha')
        m:SetFloat('_Alpha', 0.5)
        return m:GetFloat(id), m:GetFloat(id + 0.9), m:GetFloat('0'),
            E(m.GetFloat, m, true), E(m.GetFloat, m, nil), E(m.GetFloat, m)
        """,
        "0.5 | 0.5 | 0.0 | bad argument #1 to 'Material::GetFloat' (String or Int32 expected, got true) | "
        + "bad argument #1 to 'Material::GetFloat' (String or Int32 expected, got nil) | "
        + "failed to match arguments of method Material::GetFloat")]
    [InlineData("""
        local m = C(Engine.SpriteRenderer).material
        return E(m.SetFloatArray, m, '_X', {1}), E(m.SetFloatArray, m, '_X', nil) ~= false,
            E(m.SetBuffer, m, '_B', nil), E(m.SetColorArray, m, '_X', 'x')
        """,
        "Norq.Lua.LuaException: TABLE at index 3 has not been bound as UserData | true | false | "
        + "bad argument #2 to 'Material::SetColorArray' (List`1 or Color[] expected, got x)")]
    [InlineData("""
        local m = C(Engine.SpriteRenderer).material
        local t = Engine.RenderTexture(8, 8, 24)
        m:SetTexture('_MainTex', t, 1)
        local depth = m.mainTexture
        m:SetTexture('_MainTex', nil)
        return depth ~= nil and depth ~= t, m.mainTexture, E(m.SetTexture, m, '_MainTex'),
            m:GetPropertyNames(4).Count, m:GetTag('Nothing', false, 'x'), m:GetTag('Nothing', false, nil),
            m:GetTag('RenderType', false), m:GetPassName(0, 1), m.renderQueue
        """,
        "true | nil | failed to match arguments of method Material::SetTexture | 1 | x | nil | Transparent | Forward | 3000")]
    [InlineData("""
        local S = Engine.Shader
        S.SetGlobalFloat(S.PropertyToID('_G'), 3)
        return S.Find('none'), S.Find('Engine/Lit') ~= nil, E(S.SetGlobalColor, false, Engine.Color()),
            E(S.SetGlobalFloat, '_G'), E(S.SetGlobalBuffer, '_B', nil), E(S.SetGlobalFloatArray, '_G', {1})
        """,
        "nil | true | bad argument #1 to 'Shader::SetGlobalColor' (String or Int32 expected, got false) | "
        + "failed to match arguments of method Shader::SetGlobalFloat | false | "
        + "Norq.Lua.LuaException: TABLE at index 2 has not been bound as UserData")]
    [InlineData("""
        local d = decal()
        d.fadeFactor = 0.5
        d.scaleMode = 1
        d.renderingLayerMask = -1
        return d:IsValid(), d.fadeFactor, d.scaleMode, d.renderingLayerMask
        """, "false | 0.5 | 1 | 4294967295")]
    [InlineData("""
        local v = C(Norq.VolumeController)
        v:Fade(0.5)
        v:Fade(1, 2)
        return E(v.Fade, v)
        """, "failed to match arguments of method VolumeController::Fade")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(HELPERS, script)));
}
