/*
 * Checks raycasts and closest points, first on single colliders and then through Physics for a
 * whole scene. Simple shapes are compared with results worked out by hand, and large random sets
 * with a slow search that tests each triangle or collider separately. The random generators have
 * fixed seeds, so a failure can be repeated. Add builds the colliders for nearly all of these
 * tests, and AssertNear allows for the rounding of scaled and rotated shapes.
 */
using System;
using Xunit;

namespace Engine.Tests;

public class RayTests
{
    internal static T Add<T>(Vector3 position, float scale = 1, int layer = 0) where T : Collider
    {
        var owner = new SceneObject(typeof(T).Name) { layer = layer };
        owner.transform.position = position;
        owner.transform.localScale = new Vector3(scale, scale, scale);
        return owner.AddComponent<T>();
    }

    /// <summary>
    /// The tolerance is absolute, which suits coordinates of up to about a hundred units.
    /// </summary>
    static void AssertNear(Vector3 expected, Vector3 found) => Assert.True((expected - found).magnitude < 1e-3f, $"{found} instead of {expected}");

    [Fact]
    public void A_ray_hits_the_surface_of_each_shape() => TestEngine.Run(() =>
    {
        BoxCollider box = Add<BoxCollider>(new Vector3(0, 0, 10), 2);
        box.transform.eulerAngles = new Vector3(0, 45, 0);
        box.size = new Vector3(1, 1, 3);
        SphereCollider sphere = Add<SphereCollider>(new Vector3(20, 0, 10), 4);
        MeshCollider mesh = Add<MeshCollider>(new Vector3(40, 0, 10));
        mesh.sharedMesh = StandardMeshes.cube;

        // The box is 2 wide and 6 long, and rotated by 45 degrees. Where x is 0, its side is sqrt(2) in front of its centre.
        Assert.True(box.Raycast(new Ray(Vector3.zero, Vector3.forward), out RaycastHit hit, 1000));
        AssertNear(new Vector3(0, 0, 10 - MathF.Sqrt(2)), hit.point);
        // Boxes have no triangles, which is reported as -1.
        Assert.Equal(-1, hit.triangleIndex);
        Assert.Same(box, hit.collider);

        Assert.True(sphere.Raycast(new Ray(new Vector3(20, 1, 0), Vector3.forward), out hit, 1000));
        // A scale of 4 gives the sphere a radius of 2. The ray passes 1 above its centre and so
        // meets it sqrt(4 - 1) in front of the centre. The normal is (0, 1, -sqrt(3)) divided by
        // the radius.
        AssertNear(new Vector3(20, 1, 10 - MathF.Sqrt(3)), hit.point);
        AssertNear(new Vector3(0, 0.5f, -MathF.Sqrt(3) / 2), hit.normal);

        Assert.True(mesh.Raycast(new Ray(new Vector3(40.25f, 0.3f, 0), Vector3.forward), out hit, 1000));
        AssertNear(new Vector3(40.25f, 0.3f, 9.5f), hit.point);
        AssertNear(Vector3.back, hit.normal);
        // The hit is at (0.25, 0.3) from the centre of the cube's face, and adding 0.5 to both
        // gives the texture coordinates.
        Assert.True((hit.textureCoord - new Vector2(0.75f, 0.8f)).magnitude < 1e-4f, $"{hit.textureCoord}");

        MeshCollider hill = Add<MeshCollider>(new Vector3(60, 0, 10), 1000); // a tiny triangle, as in a detailed landscape
        // In local space the cross product of the edges is only 1e-6 long, so a fixed limit meant
        // to discard degenerate triangles could lose this hit. In the world the triangle's short
        // sides are 1 long.
        hill.sharedMesh = new Mesh { vertices = [Vector3.zero, new(0, 0.001f, 0), new(0.001f, 0, 0)], triangles = [0, 1, 2] };
        hill.sharedMesh.SetCoordinates(1, (ReadOnlySpan<Vector2>)[Vector2.zero, Vector2.up, Vector2.right]);
        Assert.True(hill.Raycast(new Ray(new Vector3(60.2f, 0.3f, 0), Vector3.forward), out hit, 1000));
        AssertNear(Vector3.back, hit.normal);
        // The second set of coordinates runs from 0 to 1 along both short sides, so it equals the
        // world offset from the first corner.
        AssertNear(new Vector3(0.2f, 0.3f), hit.textureCoord2.xy());

        foreach (Collider collider in new Collider[] { box, sphere, mesh })
        {
            Vector3 center = collider.bounds.center;
            // A ray that starts inside doesn't hit the shape's far side, and this holds for the
            // mesh as well.
            Assert.False(collider.Raycast(new Ray(center, Vector3.forward), out _, 1000), "from within");
            // The nearest of these surfaces is 8 away, beyond the limit of 5.
            Assert.False(collider.Raycast(new Ray(center + Vector3.back * 10, Vector3.forward), out _, 5), "too far");
            Assert.False(collider.Raycast(new Ray(center + Vector3.back * 10, Vector3.back), out _, 1000), "behind");
            collider.enabled = false;
            Assert.False(collider.Raycast(new Ray(center + Vector3.back * 10, Vector3.forward), out hit, 1000), "off");
            // A miss must also clear the hit, which still held the previous result.
            Assert.Null(hit.collider);
            Assert.Null(hit.transform);
        }
    });

    /// <summary>Also tests that the search structure of a mesh is reused until the mesh's vertices are set.</summary>
    [Fact]
    public void A_ray_hits_the_same_triangle_as_if_each_one_were_tested()
    {
        const int COUNT = 700;
        var random = new RandomState(11);
        var corners = new Vector3[COUNT * 3];
        // The first corner of a triangle is a random place, and the other two lie within 20 of it
        // on each axis. The triangles therefore stay small enough for a search structure to
        // separate them, yet overlap a lot.
        for (int i = 0; i < corners.Length; i++) corners[i] = (i % 3 == 0 ? RandomPoint(50) : corners[i - i % 3]) + RandomPoint(20);
        MeshShape whole = MeshShape.Of(MeshOf(corners));
        MeshShape[] single = new MeshShape[COUNT];
        for (int i = 0; i < COUNT; i++) single[i] = MeshShape.Of(MeshOf(corners.AsSpan(i * 3, 3)));
        int hitCount = 0;
        for (int round = 0; round < 200; round++)
        {
            Vector3 origin = RandomPoint(60), direction = RandomPoint(1);
            int nearest = -1;
            float least = float.PositiveInfinity;
            for (int i = 0; i < COUNT; i++)
                if (single[i].Cast(origin, direction, 1000, out float distance, out _) == 0 && distance < least) (nearest, least) = (i, distance);
            Assert.Equal(nearest, whole.Cast(origin, direction, 1000, out _, out _));
            hitCount += nearest >= 0 ? 1 : 0;
        }
        // Guards against a test that proves nothing because almost every ray misses.
        Assert.InRange(hitCount, 20, 200);

        Mesh mesh = MeshOf(corners);
        MeshShape shape = MeshShape.Of(mesh);
        mesh.SetColors(new Color32[corners.Length]);
        Assert.Same(shape, MeshShape.Of(mesh));
        // Setting the very same corners still counts as a change, whereas new colours leave the
        // shape valid.
        mesh.SetVertices(corners);
        Assert.NotSame(shape, MeshShape.Of(mesh));

        Vector3 RandomPoint(float size) => new(random.NextFloat(-size, size), random.NextFloat(-size, size), random.NextFloat(-size, size));

        static Mesh MeshOf(ReadOnlySpan<Vector3> corners)
        {
            var mesh = new Mesh();
            mesh.SetVertices(corners);
            var indices = new int[corners.Length];
            // Corners aren't shared, so triangle i uses corners 3i to 3i + 2 and the index that
            // Cast returns can be compared with the loop's i.
            for (int i = 0; i < indices.Length; i++) indices[i] = i;
            mesh.SetIndices(indices);
            return mesh;
        }
    }

    [Fact]
    public void The_closest_point_is_on_the_surface_or_the_point_itself() => TestEngine.Run(() =>
    {
        BoxCollider box = Add<BoxCollider>(Vector3.zero, 2);
        // Replaces the even scale, so the box now reaches 1, 2 and 1 from its centre. The point
        // (5, 7, 0.5) is limited to that on each axis.
        box.transform.localScale = new Vector3(2, 4, 2);
        AssertNear(new Vector3(1, 2, 0.5f), box.ClosestPoint(new Vector3(5, 7, 0.5f)));
        Assert.Equal(new Vector3(0.1f, 1.9f, 0), box.ClosestPoint(new Vector3(0.1f, 1.9f, 0)));
        AssertNear(new Vector3(0, 1, 0), Add<SphereCollider>(Vector3.zero, 2).ClosestPoint(new Vector3(0, 9, 0)));
        MeshCollider mesh = Add<MeshCollider>(Vector3.zero, 2);
        mesh.sharedMesh = StandardMeshes.cube;
        AssertNear(new Vector3(1, 1, 0.5f), mesh.ClosestPoint(new Vector3(5, 7, 0.5f)));
        // For a mesh that isn't convex, a point inside still moves to the surface. Once convex is
        // set, the mesh counts as solid and returns the point itself.
        AssertNear(new Vector3(1, 0, 0), mesh.ClosestPoint(new Vector3(0.9f, 0, 0)));
        mesh.convex = true;
        Assert.Equal(new Vector3(0.9f, 0, 0), mesh.ClosestPoint(new Vector3(0.9f, 0, 0)));
    });

    [Fact]
    public void A_rotated_box_with_uneven_scale_has_the_same_closest_points_as_its_mesh() => TestEngine.Run(() =>
    {
        var wall = new SceneObject("wall").transform;
        wall.localScale = new Vector3(20, 1, 2);
        BoxCollider box = Add<BoxCollider>(Vector3.zero);
        box.transform.SetParent(wall, false);
        // Rotating inside an unevenly scaled parent shears the box. Limiting the point in local
        // space would then give a wrong answer, because local distances no longer match those in
        // the world.
        box.transform.localEulerAngles = new Vector3(20, 10, 45);
        MeshCollider mesh = box.sceneObject.AddComponent<MeshCollider>();
        mesh.sharedMesh = StandardMeshes.cube;
        var random = new RandomState(3);
        for (int i = 0; i < 100; i++)
        {
            // The box's corners are at most 0.87 * 20 = 17.3 from the centre, so points at a
            // distance of 20 are outside. Inside, the two colliders would differ, as the mesh
            // isn't convex.
            Vector3 point = new Vector3(random.NextFloat(-1, 1), random.NextFloat(-1, 1), random.NextFloat(-1, 1)).normalized * 20;
            AssertNear(mesh.ClosestPoint(point), box.ClosestPoint(point));
        }
    });

    [Fact]
    public void Colliders_that_are_scaled_flat_are_hit_as_planes() => TestEngine.Run(() =>
    {
        MeshCollider mesh = Add<MeshCollider>(new Vector3(0, 1, 0));
        mesh.sharedMesh = StandardMeshes.cube;
        foreach (Collider floor in new Collider[] { Add<BoxCollider>(new Vector3(0, 1, 0)), mesh })
        {
            // A scale of 0 can't be inverted, so the ray can't simply be converted into local
            // space. The top and bottom sides coincide at y = 1, and the normal must still face
            // the ray.
            floor.transform.localScale = new Vector3(8, 0, 8);
            Assert.True(floor.Raycast(new Ray(new Vector3(3, 5, 2), Vector3.down), out RaycastHit hit, 1000));
            AssertNear(new Vector3(3, 1, 2), hit.point);
            AssertNear(Vector3.up, hit.normal);
            AssertNear(new Vector3(3, 1, 2), floor.ClosestPoint(new Vector3(3, 5, 2)));
            // With all three scales at 0 no plane is left to hit.
            floor.transform.localScale = Vector3.zero;
            Assert.False(floor.Raycast(new Ray(new Vector3(0, 5, 0), Vector3.down), out _, 1000));
        }
    });

    [Fact]
    public void A_raycast_hits_the_nearest_collider_of_its_layers() => TestEngine.Run(() =>
    {
        Add<BoxCollider>(new Vector3(0, 0, 5), layer: 3);
        BoxCollider far = Add<BoxCollider>(new Vector3(0, 0, 9), layer: 4);
        SphereCollider farthest = Add<SphereCollider>(new Vector3(0, 0, 20), layer: 4);
        var ray = new Ray(Vector3.zero, Vector3.forward);
        Assert.True(Physics.Raycast(ray, out RaycastHit hit, layerMask: 1 << 4));
        Assert.Same(far, hit.collider);
        // The front of the box is at 8.5, just beyond the distance of 8.
        Assert.False(Physics.Raycast(ray, out _, 8, 1 << 4));

        var hits = new RaycastHit[2];
        // Three colliders lie on the ray, but the array has room for two: the nearest are kept, in
        // order of distance.
        Assert.Equal(2, Physics.RaycastAll(ray, hits));
        Assert.Equal([4.5f, 8.5f], Array.ConvertAll(hits, static h => h.distance));

        // Raycasts find a collider at its new position even if only its parent was moved, and no frame has passed since then.
        var parent = new SceneObject("parent");
        far.transform.SetParent(parent.transform);
        // The box kept its world position when it got its parent, so it is now at (100, 0, 9) and
        // the sphere is the first hit on the old ray.
        parent.transform.position = new Vector3(100, 0, 0);
        Assert.True(Physics.Raycast(ray, out hit, layerMask: 1 << 4));
        Assert.Same(farthest, hit.collider);
        Assert.True(Physics.Raycast(new Ray(new Vector3(100, 0, 0), Vector3.forward), out hit));
        Assert.Same(far, hit.collider);
        Object.DestroyNow(far.sceneObject);
        // The hit was recorded before the destruction, but reading its collider afterwards gives
        // null instead of a destroyed object.
        Assert.Null(hit.collider);
        Assert.False(Physics.Raycast(new Ray(new Vector3(100, 0, 0), Vector3.forward), out _));
    });

    [Fact]
    public void Raycasts_find_the_nearest_of_thousands_of_moving_colliders_without_garbage() => TestEngine.Run(() =>
    {
        var random = new RandomState(7);
        var all = new Collider[3000];
        for (int i = 0; i < all.Length; i++)
            all[i] = i % 2 == 0
                ? Add<BoxCollider>(RandomPoint(), random.NextFloat(0.5f, 3))
                : Add<SphereCollider>(RandomPoint(), random.NextFloat(0.5f, 3));
        var hits = new RaycastHit[8];
        int hitCount = 0;
        for (int round = 0; round < 300; round++)
        {
            MoveSome();
            // Disables six boxes over the rounds, so the search also has to drop colliders that
            // are switched off.
            if (round % 50 == 0) all[round].enabled = false;
            var ray = new Ray(RandomPoint(), RandomPoint());
            float nearest = float.PositiveInfinity;
            foreach (Collider collider in all)
                if (collider.Raycast(ray, out RaycastHit own, float.PositiveInfinity)) nearest = MathF.Min(nearest, own.distance);
            bool isHit = Physics.Raycast(ray, out RaycastHit hit);
            int count = Physics.RaycastAll(ray, hits);
            // Compared without tolerance: the search may only choose which colliders to test, not
            // change the distance found.
            Assert.Equal(nearest, isHit ? hit.distance : float.PositiveInfinity);
            Assert.Equal(isHit, count > 0);
            if (isHit) Assert.Equal(hit.distance, hits[0].distance);
            hitCount += isHit ? 1 : 0;
        }
        // The upper limit of 299 demands at least one miss in 300 rounds, so both outcomes are
        // covered.
        Assert.InRange(hitCount, 50, 299);
        // The rounds above have already used the same calls and the same hits array, so one-time
        // allocations don't count here.
        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int round = 0; round < 300; round++)
            {
                MoveSome();
                var ray = new Ray(RandomPoint(), RandomPoint());
                Physics.Raycast(ray, out _);
                Physics.RaycastAll(ray, hits);
            }
        }));

        void MoveSome()
        {
            // The same collider may be picked more than once, so up to 30 of them move.
            for (int i = 0; i < 30; i++) all[random.NextInt(0, all.Length)].transform.position = RandomPoint();
        }

        Vector3 RandomPoint() => new(random.NextFloat(-100, 100), random.NextFloat(-20, 20), random.NextFloat(-100, 100));
    });
}
