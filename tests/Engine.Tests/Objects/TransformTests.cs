/*
 * Checks the transform hierarchy: world and local values, changes of parent, movement in a chosen
 * space, callbacks, bulk operations, and searches among children. Make builds small trees whose
 * expected values can be worked out by hand, and Near compares positions with a small tolerance
 * because rotations leave rounding errors. The angles are mostly multiples of 90 degrees, so a
 * wrong order of scale, rotation and translation shows up as a swapped or negated axis. Watcher is
 * a Transform subclass that logs its callbacks, which lets a test check their number and order.
 */
using System;
using System.Linq;
using Xunit;

namespace Engine.Tests;

public class TransformTests
{
    static Transform Make(string name, Transform? parent = null)
    {
        Transform transform = new SceneObject(name).transform;
        // With false the local values stay as they are, so a new object takes its parent's
        // position, rotation and scale as its own.
        transform.SetParent(parent, false);
        return transform;
    }

    static void Near(Vector3 expected, Vector3 actual) => Assert.True(Vector3.Distance(expected, actual) < 1e-4f, $"{actual} is not {expected}");

    [Fact]
    public void Transforms_follow_their_parents() => TestEngine.Run(() =>
    {
        Transform root = Make("root"), middle = Make("middle", root), leaf = Make("leaf", middle);
        leaf.localPosition = new Vector3(1, 0, 0);
        middle.localPosition = new Vector3(0, 0, 2);
        Near(new Vector3(1, 0, 2), leaf.position);
        // The flag stays set until it is cleared by hand. Clearing it here proves that the changes
        // to root, two levels up, set it again.
        leaf.hasChanged = false;
        root.localScale = new Vector3(2, 2, 2);
        root.localEulerAngles = new Vector3(0, 90, 0);
        Assert.True(leaf.hasChanged);
        // The offset (1, 0, 2) is doubled to (2, 0, 4), and a turn of 90 degrees about y maps (x,
        // y, z) to (z, y, -x), which gives (4, 0, -2).
        Near(new Vector3(4, 0, -2), leaf.position);
        Near(new Vector3(0, 90, 0), leaf.eulerAngles);
        Near(new Vector3(2, 2, 2), leaf.lossyScale);
        Near(Vector3.right, leaf.forward);
        leaf.position = new Vector3(4, 2, 0);
        // The middle transform stands at (4, 0, 0) in the world. The remaining (0, 2, 0) is
        // divided by the scale of 2.
        Near(new Vector3(0, 1, 0), leaf.localPosition);
        Near(new Vector3(4, 4, 0), leaf.TransformPoint(0, 1, 0));
        Near(new Vector3(0, 1, 0), leaf.InverseTransformPoint(4, 4, 0));
        // A vector is scaled and rotated but not moved, while a direction is only rotated and so
        // keeps its length of 1.
        Near(new Vector3(0, 2, 0), leaf.TransformVector(0, 1, 0));
        Near(new Vector3(0, 1, 0), leaf.TransformDirection(0, 1, 0));
        Assert.True((leaf.localToWorldMatrix * leaf.worldToLocalMatrix).isIdentity);

        root.localScale = new Vector3(0, 1, 1); // a flat parent: world positions don't determine local x coordinates
        // Root turns its flattened x axis onto the world's z axis, so only points with a world z
        // of 0 can be reached. This target is one of them.
        leaf.position = new Vector3(0, 5, 0);
        Near(new Vector3(0, 5, 0), leaf.position);
    });

    [Fact]
    public void A_new_parent_keeps_the_world_transform_or_the_local_one() => TestEngine.Run(() =>
    {
        Transform a = Make("a"), b = Make("b"), child = Make("child", a);
        a.SetPositionAndRotation(new Vector3(1, 2, 3), Quaternion.Euler(0, 90, 0));
        a.localScale = new Vector3(-1, 2, 1); // mirrored
        b.SetPositionAndRotation(new Vector3(-5, 0, 0), Quaternion.Euler(30, 0, 45));
        child.localPosition = new Vector3(1, 1, 1);
        // The child turns about y, and its parent's x and z scales have the same size, so there is
        // no shear. That is why a position, a rotation and a scale under b can reproduce the world
        // matrix exactly, apart from rounding.
        child.localEulerAngles = new Vector3(0, 20, 0);
        Matrix4x4 matrix = child.localToWorldMatrix;
        child.parent = b;
        for (int i = 0; i < 4; i++) Near(matrix.MultiplyPoint3x4(new Vector3(i, i & 1, 2)), child.TransformPoint(i, i & 1, 2));
        Vector3 local = child.localPosition;
        child.SetParent(null, false);
        // Without a parent, local and world position are the same, so the old local position
        // becomes the world position.
        Near(local, child.position);
        // The index counts among the roots of the scene: a, b, then child.
        Assert.Equal((null, 2), (child.parent, child.GetSiblingIndex()));
        Assert.Throws<InvalidOperationException>(() => b.SetParent(b));

        // A closed panel has a scale of 0. Objects that are moved into it or out of it meanwhile must have their normal size afterwards.
        Transform panel = Make("panel"), row = Make("row"), other = Make("other", panel);
        panel.localScale = Vector3.zero;
        // Keeping the world size would need a local scale of 1 / 0 for the row, and would freeze
        // the other at the panel's 0. Both must keep their local scale of 1 instead.
        row.SetParent(panel);
        other.SetParent(null);
        panel.localScale = Vector3.one;
        Assert.Equal((Vector3.one, Vector3.one), (row.lossyScale, other.lossyScale));
    });

    [Fact]
    public void Rotations_and_translations_use_the_given_space() => TestEngine.Run(() =>
    {
        Transform other = Make("other"), t = Make("t");
        // Turns the x axis of "other" to (0, 0, -1), the direction expected when t moves by 1
        // along that axis.
        other.localEulerAngles = new Vector3(0, 90, 0);
        (string, Action, Vector3 position, Vector3 forward)[] cases =
        [
            ("own axes", () => t.Translate(new Vector3(0, 0, 1)), new(1, 0, 0), Vector3.right),
            ("world", () => t.Translate(0, 0, 1, Space.World), new(0, 0, 1), Vector3.right),
            ("no transform is the world", () => t.Translate(new Vector3(0, 0, 1), null), new(0, 0, 1), Vector3.right),
            ("another's axes", () => t.Translate(new Vector3(1, 0, 0), other), new(0, 0, -1), Vector3.right),
            ("about an own axis", () => t.Rotate(Vector3.right, 90, Space.Self), default, Vector3.down),
            ("about a world axis", () => t.Rotate(Vector3.right, 90, Space.World), default, Vector3.right),
            ("90 as the space: angles of (0, 1, 0)", () => t.Rotate(new Vector3(0, 1, 0), (Space)90),
                default, Quaternion.Euler(0, 91, 0) * Vector3.forward),
            ("round a point", () => t.RotateAround(new Vector3(0, 0, 2), Vector3.up, 180), new(0, 0, 4), Vector3.left),
            ("look at", () => t.LookAt(new Vector3(0, 3, 0), Vector3.forward), default, Vector3.up),
            ("look at where it stands", () => t.LookAt(t), default, Vector3.right),
        ];
        // In the case with (Space)90 the cast picks the overload that takes a space, so (0, 1, 0)
        // is read as angles and adds just 1 degree to the starting 90. In the last case the
        // direction to look in has no length, and the rotation stays unchanged.
        foreach ((string name, Action act, Vector3 position, Vector3 forward) in cases)
        {
            // Each case starts at the origin facing (1, 0, 0), so the cases don't depend on their
            // order.
            t.SetPositionAndRotation(default, Quaternion.Euler(0, 90, 0));
            act();
            Assert.True(Vector3.Distance(position, t.position) < 1e-4f && Vector3.Distance(forward, t.forward) < 1e-4f,
                $"{name}: {t.position}, {t.forward}");
        }
    });

    class Watcher : Transform
    {
        public string log = "";

        protected override void OnParentChanged() => log += "parent ";
        /// <summary>
        /// Logs the count at the time of the call, which shows whether the child list had already
        /// been updated.
        /// </summary>
        protected internal override void OnChildrenChanged() => log += $"{childCount} ";
    }

    [Fact]
    public void Many_objects_can_be_copied_and_deactivated_in_one_call() => TestEngine.Run(() =>
    {
        var watcher = new SceneObject("unit").AddComponent<Watcher>();
        using NativeArray<int> objects = new(3, Allocator.Temporary), transforms = new(3, Allocator.Temporary);
        SceneObject.InstantiateSceneObjects(watcher.sceneObject.instanceId, 3, objects, transforms);
        SceneObject[] copies = Array.FindAll(Scene.active.GetRootObjects(), obj => obj != watcher.sceneObject);
        Assert.Equal(objects.AsSpan().ToArray(), Array.ConvertAll(copies, static copy => copy.instanceId));
        Assert.Equal(transforms.AsSpan().ToArray(), Array.ConvertAll(copies, static copy => copy.transform.instanceId));

        // This copy becomes a child of the watcher, so that deactivating it notifies a parent. The
        // child isn't removed, hence the expected count of 1.
        copies[0].transform.SetParent(watcher);
        // Its id stays in the array: the bulk deactivation must pass over ids of destroyed
        // objects, while using one as the source of a copy throws.
        Object.DestroyNow(copies[1]);
        watcher.log = "";
        SceneObject.SetSceneObjectsActive(objects, false);
        Assert.Equal(("1 ", true), (watcher.log, watcher.sceneObject.activeSelf));
        Assert.False(copies[0].activeSelf || copies[2].activeInHierarchy);
        Assert.Throws<ArgumentException>(() => SceneObject.InstantiateSceneObjects(objects[1], 1, objects, transforms));
    });

    [Fact]
    public void Another_type_of_transform_replaces_the_old_one_and_gets_callbacks() => TestEngine.Run(() =>
    {
        Transform root = Make("root"), old = Make("middle", root), child = Make("child", old);
        old.localPosition = new Vector3(1, 2, 3);
        var watcher = old.sceneObject.AddComponent<Watcher>();
        Assert.True(old == null && child.parent == watcher && root.GetChild(0) == watcher && watcher.sceneObject.transform == watcher);
        // Asking for a plain Transform returns the present one, since a Watcher already is a
        // Transform.
        Assert.Same(watcher, watcher.sceneObject.AddComponent(typeof(Transform)));
        Near(new Vector3(1, 2, 3), child.position);
        Object.Instantiate(child.sceneObject, watcher);
        child.SetAsLastSibling();
        Object.DestroyNow(child.sceneObject);
        watcher.parent = null;
        watcher.GetChild(0).parent = root;
        // In order: the copy is added (2), the child is moved to the end (2), the child is
        // destroyed (1), the watcher leaves its parent, and its last child leaves (0). The
        // replacement of the old transform itself logs nothing.
        Assert.Equal("2 2 1 parent 0 ", watcher.log);
    });

    [Fact]
    public void Poses_can_be_read_from_and_written_to_many_transforms() => TestEngine.Run(() =>
    {
        Transform parent = Make("parent"), a = Make("a", parent), gone = Make("gone");
        parent.position = new Vector3(0, 1, 0);
        var poses = new Pose[2];
        Pose.Read([a, gone], poses);
        Near(new Vector3(0, 1, 0), poses[0].position);
        Object.DestroyNow(gone.sceneObject);
        poses[0].position = new Vector3(5, 0, 0);
        // Poses are in world space, so a gets a local y of 0 - 1 = -1 under its parent. The
        // destroyed transform is skipped, but its entry still takes up a place in both lists.
        Pose.Write(poses, [a, gone]);
        Near(new Vector3(5, -1, 0), a.localPosition);
    });

    [Fact]
    public void A_point_is_inside_a_convex_mesh_if_it_is_behind_all_sides() => TestEngine.Run(() =>
    {
        Transform t = Make("t");
        t.localScale = new Vector3(2, 2, 2);
        var mesh = new Mesh();
        // An empty mesh has no side that the point could be in front of, so even a distant point
        // counts as inside.
        Assert.True(t.IsPointInsideConvexMesh(mesh, new Vector3(9, 9, 9)));
        mesh.SetVertices([new(0, 0, 0), new(1, 0, 0), new(0, 1, 0), new(0, 0, 1)]);
        // The corners are ordered so that the cross product of a triangle's first two edges points
        // outwards: for 0, 2, 1 it is (0, 0, -1). Reversed triangles would swap inside and
        // outside.
        mesh.SetIndices([0, 2, 1, 0, 1, 3, 0, 3, 2, 1, 2, 3]);
        // At a scale of 2 the slanted side is the plane x + y + z = 2. The sum here is 1.5, and in
        // the next check it is 2.4.
        Assert.True(t.IsPointInsideConvexMesh(mesh, new Vector3(0.5f, 0.5f, 0.5f)));
        Assert.False(t.IsPointInsideConvexMesh(mesh, new Vector3(0.8f, 0.8f, 0.8f)));
        Assert.False(t.IsPointInsideConvexMesh(mesh, new Vector3(0.5f, -0.1f, 0.5f)));
    });

    [Fact]
    public void The_bounds_of_an_object_contain_its_meshes() => TestEngine.Run(() =>
    {
        Transform root = Make("root"), part = Make("part", root);
        var mesh = new Mesh();
        mesh.SetVertices([new(0, 0, 0), new(2, 4, 6)]);
        mesh.RecalculateBounds();
        part.sceneObject.AddComponent<MeshFilter>().mesh = mesh;
        part.sceneObject.AddComponent<MeshRenderer>().enabled = false;
        part.localPosition = new Vector3(1, 0, 0);
        // The mesh covers x from 1 to 3, yet the box starts at 0 because the root's own position
        // is included. The disabled renderer counts as well.
        Assert.Equal(new Bounds(new Vector3(1.5f, 2, 3), new Vector3(3, 4, 6)), root.sceneObject.CalculateBounds());
    });

    [Fact]
    public void Children_can_be_found_and_reordered() => TestEngine.Run(() =>
    {
        Transform root = Make("root"), a = Make("a", root), b = Make("b", root);
        Transform emptyMid = Make("mid", root), mid = Make("mid", root), text = Make("text", mid);
        text.sceneObject.SetActive(false);
        // The first "mid" has no children, so the search has to go on to the second one. It finds
        // inactive objects too.
        Assert.Same(text, root.Find("mid/text"));
        Assert.Same(text, root.FindHierarchy("text"));
        Assert.Same(root, root.FindHierarchy("root"));
        Assert.Null(root.Find("text"));
        Assert.Equal(("root/mid/text", "mid/text"), (text.GetPath(), text.GetPath(root)));
        Assert.Equal(("", ""), (text.GetPath(text), TransformExtensions.GetPath(null)));
        // Counts the whole tree from its root, although it is asked of a leaf.
        Assert.Equal(6, text.hierarchyCount);

        b.SetAsFirstSibling();
        // An index beyond the end means the last place.
        a.SetSiblingIndex(99);
        Assert.Equal([b, emptyMid, mid, a], root.Cast<Transform>());
        Assert.Equal([0, 3], new[] { b.GetSiblingIndex(), a.GetSiblingIndex() });
        Assert.True(text.IsChildOf(root) && text.IsChildOf(text) && !root.IsChildOf(text));
        root.DetachChildren();
        Assert.Equal((0, true), (root.childCount, b.parent is null));
        mid.ClearChildren();
        // ClearChildren destroys the children with a delay, so the result is checked after a
        // frame.
        TestEngine.Frame();
        Assert.True(text == null && mid.childCount == 0);
        Assert.Throws<InvalidOperationException>(() => text!.position = default);
    });
}
