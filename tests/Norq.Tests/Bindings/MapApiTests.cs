/*
 * Tests what scripts can do with the map camera, the adaptive quality settings and a list of
 * switchable virtual cameras. For each row the test method builds a small scene of an 'eye'
 * camera, a 'rig' with the camera list and a 'holder' with two child cameras, then runs LOCALS and
 * the script and compares the joined result text. Scripts find these objects by name and child
 * index, so the names and the order of creation are part of what the rows rely on.
 */
using Engine;
using Rig;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use the map's camera, the quality settings and the helpers of virtual cameras.</summary>
public class MapApiTests
{
    /// <summary>
    /// The lookup of eye runs ahead of every script, so a scene without that object and its Camera
    /// would fail all rows, even those about quality.
    /// </summary>
    const string LOCALS = """
        local V3, View, Quality, Find = Engine.Vector3, Norq.Framework.Camera, Norq.Framework.AdaptiveQuality, Engine.SceneObject.Find
        local eye = Find('eye'):GetComponent(Engine.Camera)
        local function set(object, name, value) object[name] = value end
        """;

    /// <summary>
    /// Use takes a position from 0 or a name. 1.7 is cut to 1 and selects the second camera, 2 and
    /// -1 are out of range and return false, and the text '1' is treated as a name, so it fails
    /// while 'near' succeeds. Lua evaluates the list from left to right, so the first activeSelf
    /// pair shows the state before Use('near') and the second pair the state after it. In the mask
    /// row, assigning the same camera again does not apply the new mask, so eye keeps 6.
    /// </summary>
    [Theory]
    [InlineData("""
        return View.Camera, View:Pick(V3(5, 5, 0), 3).y, View:Shake(1, 1),
            View.Lod == Norq.DetailsLevel.ULTRA, E(set, View, 'Lod', 1):match('undefined field Lod')
        """, "nil | 0.0 | false | true | undefined field Lod")]
    [InlineData("""
        View.CullingMask = 6
        View.Camera = eye
        local first = eye.cullingMask
        View.CullingMask = 7
        View.Camera = eye
        return View.Camera == eye, first, eye.cullingMask
        """, "true | 6 | 6")]
    [InlineData("E(View.IsOutside, View), E(View.IsOutside, View, V3(0, 0, 0)):match('Bounds expected'), View:IsOutside(V3(0, 0, 0), 1)",
        "failed to match arguments of method CameraSystem::IsOutside | Bounds expected | false")]
    [InlineData("""
        return Quality:GetLevel(), E(function() return Quality.MSAA end):match('NullReference'),
            Quality:Attach(3, nil), Quality:Attach(-1, nil), Quality:SetLevel(9), Quality:GetLevel()
        """, "-1 | NullReference | nil | nil | nil | -1")]
    [InlineData("""
        Quality:SetLevel(2)
        Quality.ShadowDistance = 7
        return Quality:GetLevel(), Quality.ShadowDistance, Quality.SupportsCameraDepthTexture
        """, "2 | 7.0 | true")]
    [InlineData("""
        local r = Find('rig'):GetComponent(Norq.RigCameraList)
        local a, b = Find('holder').transform:GetChild(0).sceneObject, Find('holder').transform:GetChild(1).sceneObject
        local none = r:IsActive(nil)
        local used = r:Use(1.7)
        return none, used, a.activeSelf, b.activeSelf, r:Use(2), r:Use(-1),
            r:Use('1'), r:Use('near'), a.activeSelf, b.activeSelf, r:IsActive(nil)
        """, "true | true | false | true | false | false | false | true | true | false | false")]
    [InlineData("E(Norq.RigCameraList.Use, nil), E(Norq.RigCameraList.Use, nil, true)",
        "failed to match arguments of method RigCameraList::Use | "
        + "bad argument #1 to 'RigCameraList::Use' (Int32 or String expected, got true)")]
    [InlineData("""
        local r = Find('rig')
        local c = r:AddComponent(Norq.RigConfine3D)
        local none = c.IsValid
        c.BoundingVolume = r:AddComponent(Engine.BoxCollider)
        local valid = c.IsValid
        c.BoundingVolume.enabled = false
        local o = r:AddComponent(Norq.RigCameraOffsetInWorld)
        o.m_Offset = V3(1, 2, 3)
        return none, valid, c.IsValid, c.Offset.x, E(set, c, 'Offset', V3(1, 1, 1)):match('undefined field Offset'),
            o.m_Offset.y, r:AddComponent(Norq.RigStoryboardCleaner).enabled
        """, "false | true | false | 0.0 | undefined field Offset | 2.0 | true")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        // The quality rows expect level -1 until a script sets a valid level, so they depend on a
        // newly initialized system.
        new AdaptiveQualitySystem().OnInitialize();
        // The reference is dropped because LOCALS finds the object by its name.
        _ = new SceneObject("eye", typeof(Camera));
        var rig = new SceneObject("rig");
        var holder = new SceneObject("holder");
        // The rig stays inactive while the component is added and its list filled, so that it
        // becomes active with both cameras already present.
        rig.SetActive(false);
        RigCameraList cameras = rig.AddComponent<RigCameraList>();
        // The order fixes two indexes at once: near is child 0 of the holder and entry 0 of the
        // list, far is 1 in both.
        foreach (string name in (string[])["near", "far"])
        {
            // Each camera gets its own scene object, since the script tells which one is in use by
            // the activeSelf of that object.
            VirtualCamera camera = new SceneObject(name).AddComponent<VirtualCamera>();
            camera.transform.SetParent(holder.transform);
            cameras.list.Add(new RigCameraList.Pair { name = name, vc = camera });
        }
        rig.SetActive(true);
        // Must follow the activation above, because scripts call the list right away.
        Assert.Equal(results, ScriptLines.Values(LOCALS, script));
    });
}
