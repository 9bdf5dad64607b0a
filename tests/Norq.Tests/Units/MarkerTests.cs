/*
 * Takes UnitCustomRenderer through the life of its markers: creation, a callback that throws,
 * units that vanish or come into view, a missing template, and the end of the renderer itself. The
 * list of calls shows which units got or lost a marker, and it is emptied between the stages.
 */
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.Tests.App;
using Xunit;

namespace Norq.Tests.Units;

/// <summary>Markers that scripts can show over units.</summary>
public class MarkerTests
{
    [Fact]
    public void Each_tracked_unit_on_the_screen_has_one_marker() => TestEngine.Run(() =>
    {
        Game.Start();
        World world = Framework.DefaultWorld;
        var camera = new SceneObject("camera").AddComponent<Camera>();
        camera.transform.SetPositionAndRotation(new Vector3(0, 20, 0), Quaternion.Euler(90, 0, 0));
        Framework.Camera.Camera = camera;
        Entity Add(Vector3 position, params System.Type[] more)
        {
            Entity unit = world.Create(world.Archetype([typeof(LocalTransform), .. more]));
            world.Get<LocalTransform>(unit) = new LocalTransform(position, Quaternion.identity);
            return unit;
        }
        // The bare unit has neither a radius nor a color of its own, so its marker gets the
        // defaults 0.5 and white. The far one is outside the camera's view and gets none at first.
        Entity bare = Add(new Vector3(1, 0, 0)), full = Add(default, typeof(SteeringAgent), typeof(GPUAnimationColorPalette));
        Entity far = Add(new Vector3(500, 0, 0));
        world.Get<SteeringAgent>(full).radius = 3;
        world.Get<GPUAnimationColorPalette>(full).value = new Color32(255, 0, 0, 255);

        // The callbacks capture the variable, not the list, so they write to the new list once one
        // is assigned.
        List<string> calls = [];
        var markers = new SceneObject("markers").AddComponent<UnitCustomRenderer>();
        SceneObject template = markers.indicator = SceneObject.CreateTemplate("ring");
        markers.init = (body, radius, color) =>
        {
            calls.Add($"+{radius} {color.r} {color.g}");
            markers.indicator = null; // takes effect in the next frame, so the remaining units still get markers now
            throw new System.InvalidOperationException("not today");
        };
        // The x position tells which unit the marker belonged to.
        markers.dispose = body => calls.Add("-" + (int)body.transform.position.x);
        // One unit is tracked twice, but must get only one marker.
        foreach (Entity unit in new[] { bare, full, far, full }) markers.Track(unit, true);

        using var log = new LogLines();
        TestEngine.Frame();
        markers.indicator = template;
        for (int i = 0; i < 2; i++) TestEngine.Frame();
        Assert.Equal(["+0.5 1 1", "+3 1 0"], calls.Order());
        // Both exceptions are logged, and neither prevents the other marker or removes its own.
        Assert.Equal(2, log.Count(static line => line.Contains("not today")));
        Transform marked = markers.transform;
        Assert.Equal([0.025f, 0.025f], Enumerable.Range(0, marked.childCount).Select(i => marked.GetChild(i).position.y));

        calls.Clear();
        markers.init = null;
        world.Destroy(bare);
        // Brings the unit into view, so it gains a marker in the same frame in which the destroyed
        // unit loses its own.
        world.Get<LocalTransform>(far).Position = new Vector3(2, 0, 0);
        TestEngine.Frame();
        Assert.Equal(["-1"], calls);
        Assert.Equal(2, markers.transform.childCount);
        (markers.indicator, calls) = (null, []);
        markers.Track(full, false);
        TestEngine.Frame();
        Assert.Equal(2, markers.transform.childCount); // without a template, frames neither create nor remove markers
        Object.Destroy(markers);
        TestEngine.Frame();
        Assert.Equal(["-0", "-2"], calls.Order());
        // Markers go back to the pool of their template when the renderer is destroyed.
        Assert.True(SceneObjectPool.HasFree(template));
    });
}
