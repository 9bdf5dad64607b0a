/*
 * Renders lines, trails and particles with small scenes and compares single pixels, or reads the
 * state of a particle system directly. AddLine and AddParticles build red objects 0.2 wide, and
 * the tests then change what they examine. Time advances only through TestEngine.Frame, so
 * expected positions and counts follow from the frame lengths passed to it. Samples are placed
 * just inside and just outside an expected edge, so changing a width, speed or frame length means
 * recalculating them.
 */
using System;
using Engine.Tests.Animation;
using Text;
using Xunit;
using static Engine.Tests.TestScene;

namespace Engine.Tests;

/// <summary>Tests lines, trails and particles.</summary>
public class LineTests
{
    static LineRenderer AddLine(params Vector3[] points)
    {
        LineRenderer line = new SceneObject("line").AddComponent<LineRenderer>();
        line.positionCount = points.Length;
        line.SetPositions(points);
        line.startWidth = line.endWidth = 0.2f;
        line.colorGradient = Plain(RED);
        return line;
    }

    /// <summary>
    /// The colour and the alpha of 1 each have a single key at time 0, so the gradient is the same
    /// along the whole line.
    /// </summary>
    static Gradient Plain(Color color)
    {
        var gradient = new Gradient();
        gradient.SetKeys([new(color, 0)], [new(1, 0)]);
        return gradient;
    }

    [Fact]
    public void A_line_keeps_its_width_around_corners_and_follows_its_object() => TestEngine.Run(() =>
    {
        AddCamera();
        LineRenderer line = AddLine(new(-0.5f, -0.5f, 0), new(0.5f, -0.5f, 0), new(0.5f, 0.5f, 0));
        TestEngine.Frame();
        AssertNear(RED, At(0, -0.5f));
        // The line's centre is at -0.5 and half its width is 0.1, so its edge is at -0.4: -0.42 is
        // inside and -0.37 outside.
        AssertNear(RED, At(0, -0.42f));
        AssertNear(SKY, At(0, -0.37f));
        AssertNear(RED, At(0.58f, -0.58f)); // the tip of the corner
        AssertNear(RED, At(0.5f, 0.3f));
        AssertNear(SKY, At(-0.5f, 0));
        AssertNear(SKY, At(0, 0));

        line.loop = true;
        line.useWorldSpace = false;
        line.transform.position = new Vector3(0.2f, 0, 0);
        line.transform.localScale = new Vector3(0.8f, 1, 1);
        TestEngine.Frame();
        // The loop adds a segment from the last point back to the first, which passes through the
        // object's origin. In local space, that origin is now at x = 0.2.
        AssertNear(RED, At(0.2f, 0));
        // The first point's x becomes -0.5 * 0.8 + 0.2 = -0.2. The sample is 0.08 below the line's
        // centre, so the scale must not make the lower side thinner than that.
        AssertNear(RED, At(-0.2f, -0.58f));
        AssertNear(SKY, At(-0.3f, -0.5f + 0.35f));
    });

    [Theory]
    [InlineData("Engine/Unlit")]
    [InlineData("Engine/Lit")]
    public void A_line_faces_the_camera(string shader) => TestEngine.Run(() =>
    {
        AddCamera();
        // Gives the lit shader white light, so that both shaders are expected to show the same
        // plain red.
        new SceneObject("sky").AddComponent<Sky>()!.skyLight = Color.white;
        AddLine(new(-1, 0, 0), new(1, 0, 0)).sharedMaterial = new Material(Shader.Find(shader)); // the material is single-sided
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
    });

    [Fact]
    public void A_line_that_grows_into_view_becomes_visible() => TestEngine.Run(() =>
    {
        AddCamera();
        // The lower edge is at 1.3 - 0.1 = 1.2, outside the picture. With a width scale of 6, half
        // the width is 0.6 and the edge comes down to 0.7. The line must not stay hidden because
        // of the extent it had in the first frame.
        LineRenderer line = AddLine(new(-1, 1.3f, 0), new(1, 1.3f, 0));
        TestEngine.Frame();
        AssertNear(SKY, At(0, 0.9f));
        line.widthScale = 6;
        TestEngine.Frame();
        AssertNear(RED, At(0, 0.9f));
    });

    [Fact]
    public void Colour_and_width_also_change_between_points() => TestEngine.Run(() =>
    {
        AddCamera();
        LineRenderer line = AddLine(new(-1, 0, 0), new(1, 0, 0));
        Gradient gradient = line.colorGradient;
        // A key holds the alpha first and then the time: the line fades in over its first quarter
        // and out over its last.
        gradient.alphaKeys = [new(0, 0), new(1, 0.25f), new(1, 0.75f), new(0, 1)];
        line.colorGradient = gradient;
        line.widthAlong = new AnimationCurve(new Keyframe(0, 0.1f), new Keyframe(0.5f, 0.6f), new Keyframe(1, 0.1f));
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
        AssertNear(RED, At(0, 0.25f));
        // x = -0.45 is at 0.275 of the length, just after the fade. At x = 0.45, the line is
        // already narrower than 0.5, so the sample at a height of 0.25 misses it, while the middle
        // with its half width of 0.3 covers that height.
        AssertNear(RED, At(-0.45f, 0));
        AssertNear(SKY, At(0.45f, 0.25f));
        // At 0.01 of the length, the alpha is about 0.04, so a little red is mixed into the sky
        // and the comparison needs a wider tolerance.
        AssertNear(SKY, At(-0.98f, 0), 20);
        Assert.Equal(0.1f, line.endWidth, 5);
        // Changes the width at the start only; the last assertion of this test checks that the
        // middle of the curve keeps its 0.6.
        line.startWidth = 0.3f;
        Assert.Equal(0.3f, line.startWidth, 5);
        // Two keys at the same time make the alpha jump from 0 to 1 without a fade, so the line is
        // fully red already at 0.05 of its length.
        gradient.alphaKeys = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)];
        line.colorGradient = gradient;
        TestEngine.Frame();
        AssertNear(RED, At(-0.9f, 0));
        AssertNear(RED, At(0.9f, 0));
        Assert.Equal(0.6f, line.widthAlong.Evaluate(0.5f), 5);
    });

    [Fact]
    public void A_texture_on_a_line_is_not_mirrored() => TestEngine.Run(() =>
    {
        AddCamera();
        var texture = new Texture2D(2, 2) { filter = GpuFilter.Point };
        // The pixels start with the bottom row: red and green below, blue and white above. A swap
        // of left and right or of top and bottom would therefore change the sampled colours.
        texture.SetPixels<Color32>([RED, GREEN, BLUE, Color.white]);
        LineRenderer line = AddLine(new(-0.5f, 0, 0), new(0.5f, 0, 0));
        line.colorGradient = Plain(Color.white);
        line.sharedMaterial = new Material(line.sharedMaterial!) { mainTexture = texture };
        TestEngine.Frame();
        AssertNear(RED, At(-0.25f, -0.05f));
        AssertNear(GREEN, At(0.25f, -0.05f));
        AssertNear(BLUE, At(-0.25f, 0.05f));
    });

    [Fact]
    public void A_trail_shows_the_path_of_the_last_seconds() => TestEngine.Run(() =>
    {
        AddCamera();
        TrailRenderer trail = new SceneObject("trail").AddComponent<TrailRenderer>();
        trail.colorGradient = Plain(RED);
        trail.widthScale = 0.2f;
        trail.time = 1;
        trail.transform.position = new Vector3(-0.8f, 0, 0);
        // The object moves after each frame, so the last of the 17 frames draws it at -0.8 + 16 *
        // 0.1 = 0.8.
        for (int i = 0; i <= 16; i++)
        {
            TestEngine.Frame(0.125f);
            trail.transform.position += new Vector3(0.1f, 0, 0);
        }
        // The trail was drawn with the object at 0.8. It begins at 0, where the object was one second earlier.
        AssertNear(RED, At(0.6f, 0));
        AssertNear(RED, At(0.2f, 0));
        AssertNear(SKY, At(-0.3f, 0));
        // While nothing is emitted, the old path stays but must not be joined to the new place.
        // (0.4, -0.25) is the middle between the old end (0.8, 0) and (0, -0.5), where a joining
        // segment would show.
        trail.emitting = false;
        trail.transform.position = new Vector3(0, -0.5f, 0);
        TestEngine.Frame(0.125f);
        AssertNear(RED, At(0.6f, 0));
        AssertNear(SKY, At(0.4f, -0.25f));
        trail.emitting = true;
        for (int i = 0; i < 3; i++)
        {
            TestEngine.Frame(0.125f);
            trail.transform.position += new Vector3(0.1f, 0, 0);
        }
        // Half a second has passed since the object was at 0.8, so the old part still reaches from
        // 0.4 to 0.8, next to a new part that begins at x = 0.
        AssertNear(RED, At(0.1f, -0.5f));
        AssertNear(RED, At(0.6f, 0));
        AssertNear(SKY, At(0.4f, -0.25f));
        // The path at 0.6 would be 0.875 seconds old in the next frame and so still visible; only
        // the clearing removes it.
        trail.Clear();
        TestEngine.Frame(0.125f);
        AssertNear(SKY, At(0.6f, 0));
    });

    [Fact]
    public void The_texture_of_a_trail_stays_in_place_on_the_ground() => TestEngine.Run(() =>
    {
        AddCamera();
        var texture = new Texture2D(2, 1) { filter = GpuFilter.Point };
        texture.SetPixels<Color32>([RED, GREEN]);
        TrailRenderer trail = new SceneObject("tank").AddComponent<TrailRenderer>();
        trail.sharedMaterial = new Material(trail.sharedMaterial!) { mainTexture = texture };
        (trail.widthScale, trail.time, trail.textureMode) = (0.2f, 1, LineTextureMode.Tile);
        // A float near 30,000,000 has steps of 2 units, so texture coordinates taken directly from
        // the trail's length could not tell apart the two samples, which are 0.1 apart.
        trail.transform.position = new Vector3(-30_000_000, 0, 0); // so far away that the trail becomes as long as after weeks of play
        TestEngine.Frame(0.125f);
        for (int i = 0; i <= 16; i++)
        {
            trail.transform.position = new Vector3(i * 0.1f - 1, 0, 0);
            TestEngine.Frame(0.125f);
            // From here on, the last second of the path covers both samples: it reaches from -0.6
            // to 0.2 at i = 12 and from -0.2 to 0.6 at i = 16. The colours must stay in place
            // although both ends of the trail move.
            if (i < 12) continue;
            AssertNear(RED, At(-0.05f, 0));
            AssertNear(GREEN, At(0.05f, 0));
        }
    });

    /// <summary>
    /// Creates a system that emits one red particle per cycle, which lives for one second and flies
    /// to the right at the given speed. Callers adjust it before their first frame.
    /// </summary>
    static ParticleSystem AddParticles(float speed, ParticleLook look)
    {
        var owner = new SceneObject("particles");
        // The object stays inactive until its settings are complete, so the system doesn't begin
        // to play with other values.
        owner.SetActive(false);
        ParticleSystem system = owner.AddComponent<ParticleSystem>();
        system.emission.perSecond = 0;
        system.emission.bursts = [new ParticleBurst { count = 1 }];
        system.shape.enabled = false;
        ParticleSystem.MainModule main = system.main;
        (main.startSpeed, main.startSize, main.startColor) = (speed, 0.2f, (Color)RED);
        (main.startLifetime, main.loop) = (1, false);
        ParticleRenderer renderer = owner.GetComponent<ParticleRenderer>()!;
        renderer.sharedMaterial = StandardMaterials.tinted;
        renderer.look = look;
        // With the shape disabled, particles leave along the object's forward axis, which is
        // turned to +x here to make their path visible to the camera.
        owner.transform.forward = Vector3.right;
        owner.SetActive(true);
        return system;
    }

    [Fact]
    public void Particles_move_and_end() => TestEngine.Run(() =>
    {
        AddCamera();
        ParticleSystem system = AddParticles(0.8f, ParticleLook.Billboard);
        system.velocityOverLifetime.enabled = true;
        system.velocityOverLifetime.y = 0.4f;
        ParticleSystem.MainModule main = system.main;
        main.stopAction = ParticleSystemStopAction.Disable;
        main.duration = 0.5f;
        TestEngine.Frame(0.25f);
        TestEngine.Frame(0.25f);
        // After half a second, the particle is at 0.8 * 0.5 = 0.4 and 0.4 * 0.5 = 0.2. With its
        // size of 0.2, it covers x from 0.3 to 0.5 and y from 0.1 to 0.3.
        AssertNear(RED, At(0.4f, 0.2f));
        AssertNear(RED, At(0.48f, 0.28f));
        AssertNear(SKY, At(0.54f, 0.2f));
        AssertNear(SKY, At(0, 0));
        // The duration of 0.5 is over, but the stop action has to wait for the particle, which
        // lives until 1.
        Assert.True(system.sceneObject.isActive);
        TestEngine.Frame(0.5f);
        TestEngine.Frame(0.25f);
        Assert.Equal(0, system.particleCount);
        Assert.False(system.sceneObject.isActive);
    });

    [Fact]
    public void Steady_emission_keeps_a_steady_number_of_particles() => TestEngine.Run(() =>
    {
        ParticleSystem system = AddParticles(1, ParticleLook.Billboard);
        ParticleSystem.MainModule main = system.main;
        (main.loop, main.startLifetime, system.emission.perSecond) = (true, 5, 500);
        // Six seconds are longer than the lifetime of five, so as many particles end as begin: 500
        // * 5 = 2500.
        for (int i = 0; i < 12; i++) TestEngine.Frame(0.5f);
        Assert.InRange(system.particleCount, 2490, 2510);
    });

    [Fact]
    public void Particle_systems_at_the_same_position_keep_their_order() => TestEngine.Run(() =>
    {
        AddCamera();
        ParticleSystem smoke = AddParticles(1, ParticleLook.Billboard);
        ParticleSystem.MainModule smokeMain = smoke.main;
        smokeMain.space = ParticleSpace.World;
        smoke.transform.forward = Vector3.back;
        TestEngine.Frame(0.25f);
        ParticleSystem sparks = AddParticles(1, ParticleLook.Billboard); // farther away than the smoke, which has moved towards the camera
        ParticleSystem.MainModule main = sparks.main;
        main.startColor = GREEN;
        sparks.transform.forward = Vector3.back;
        AddCube(new Vector3(0, 0, -0.1f), new Material(StandardMaterials.tinted) { color = BLUE });
        // The smoke is now at z = -0.5 and the sparks are at -0.25. Sorting by the particles'
        // depth would put the red smoke on top; the system that was added later has to stay there
        // instead.
        TestEngine.Frame(0.25f);
        AssertNear(GREEN, At(0, 0));
    });

    [Theory]
    [InlineData(false, 5)]
    [InlineData(true, 2)]
    public void An_effect_ends_with_its_last_child_that_does_not_loop(bool loops, int frames) => TestEngine.Run(() =>
    {
        ParticleSystem flash = AddParticles(0, ParticleLook.Billboard), smoke = AddParticles(0, ParticleLook.Billboard);
        smoke.transform.SetParent(flash.transform);
        ParticleSystem.MainModule main = flash.main, smokeMain = smoke.main;
        (main.duration, main.startLifetime, main.stopAction) = (0.25f, 0.5f, ParticleSystemStopAction.Disable);
        (smokeMain.duration, smokeMain.loop) = (0.25f, loops);
        int counted = 0;
        // A looping child isn't waited for, so the flash ends with its own particle after 0.5
        // seconds, or two frames. A child that doesn't loop keeps the effect going with its
        // particle of one second, and the object is disabled in the fifth frame.
        for (; flash.sceneObject.isActive; counted++) TestEngine.Frame(0.25f);
        Assert.Equal(frames, counted);
    });

    [Fact]
    public void An_effect_can_destroy_its_object_or_call_a_method_when_it_ends() => TestEngine.Run(() =>
    {
        ParticleSystem spark = AddParticles(0, ParticleLook.Billboard), smoke = AddParticles(0, ParticleLook.Billboard);
        ParticleSystem.MainModule main = spark.main, smokeMain = smoke.main;
        (main.stopAction, smokeMain.stopAction) = (ParticleSystemStopAction.Destroy, ParticleSystemStopAction.Callback);
        var receiver = smoke.sceneObject.AddComponent<ClipReceiver>();
        TestEngine.Frame();
        Assert.True(spark != null);
        for (int i = 0; i < 8; i++) TestEngine.Frame(1);
        // The variable still holds its reference, so the comparison is true only because a
        // destroyed object counts as null.
        Assert.True(spark == null);
        Assert.Equal(["stopped"], receiver.calls);
    });

    [Fact]
    public void Particles_of_a_mirrored_object_move_in_the_mirrored_direction() => TestEngine.Run(() =>
    {
        foreach (ParticleSystemScalingMode mode in Enum.GetValues<ParticleSystemScalingMode>())
            foreach (ParticleSpace space in Enum.GetValues<ParticleSpace>())
            {
                ParticleSystem system = AddParticles(2, ParticleLook.Billboard);
                ParticleSystem.MainModule main = system.main;
                (main.scalingMode, main.space) = (mode, space);
                Transform ship = new SceneObject("ship").transform;
                system.transform.SetParent(ship);
                ship.localScale = new Vector3(-1, -1, -1);
                TestEngine.Frame(0.25f);
                // The particle flies 2 * 0.25 = 0.5 along +x, and the ship's scale of -1 turns
                // this into -0.5. Stored positions depend on the particle space, so the system's
                // placement converts them first.
                Assert.Equal(-0.5f, system.placement.PlacePoint(system.particles[0].position).x, 3);
            }
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_short_flash_is_visible_even_in_slow_frames(bool loops) => TestEngine.Run(() =>
    {
        ParticleSystem system = AddParticles(0, ParticleLook.Billboard);
        ParticleSystem.MainModule main = system.main;
        (main.duration, main.startLifetime, main.loop) = (0.25f, 0.0625f, loops);
        // The particle's life of 0.0625 is over long before this frame ends at 0.25, yet it must
        // be kept for one picture.
        TestEngine.Frame(0.25f);
        Assert.Equal(1, system.particleCount);
        TestEngine.Frame(0.25f);
        Assert.Equal(loops ? 1 : 0, system.particleCount);
        // This frame lasts from 0.5 to 0.625 and contains the start of the third cycle. The next
        // one, up to 0.6875, contains no burst, so even the looping system has no particle then.
        TestEngine.Frame(0.125f);
        Assert.Equal(loops ? 1 : 0, system.particleCount);
        TestEngine.Frame(0.0625f);
        Assert.Equal(0, system.particleCount);
        system.emission.bursts[0].time = 0.1875f; // now the particle ends exactly when the system's next cycle begins
        // The frame lasts from 0.6875 to 0.8125. The burst comes at 0.5 + 0.1875 = 0.6875, and its
        // particle ends at 0.75, where the fourth cycle begins.
        TestEngine.Frame(0.125f);
        Assert.Equal(loops ? 1 : 0, system.particleCount);
    });

    [Fact]
    public void A_moving_system_emits_particles_evenly_along_its_path() => TestEngine.Run(() =>
    {
        ParticleSystem system = AddParticles(0, ParticleLook.Billboard);
        system.emission.perSecond = 16;
        ParticleSystem.MainModule main = system.main;
        (main.space, main.loop) = (ParticleSpace.World, true);
        float[] Fly(int frames)
        {
            for (int i = 0; i < frames; i++)
            {
                system.transform.position += new Vector3(4, 0, 0);
                TestEngine.Frame(0.25f);
            }
            // In world space, the stored positions are already places in the scene and need no
            // conversion.
            return Array.ConvertAll(system.particles.ToArray(), particle => particle.position.x);
        }
        float[] positions = Fly(8);
        Array.Sort(positions);
        // 32 particles are emitted in two seconds, and those of the last second are left. The
        // system covers 16 units per second and emits 16 particles in that time, so they are 1
        // unit apart.
        Assert.Equal(16, positions.Length);
        for (int i = 1; i < positions.Length; i++) Assert.Equal(1, positions[i] - positions[i - 1], 3);

        system.transform.position = new Vector3(500, 0, 0); // the system's jump leaves no particles between its old and new position
        Assert.DoesNotContain(Fly(1), x => x is > 40 and < 500);
    });

    [Fact]
    public void An_overlay_material_is_not_drawn_on_particles_and_texts() => TestEngine.Run(() =>
    {
        AddCamera();
        TestFonts.Use();
        Material flash = new(Shader.Find("Engine/UnlitTransparent")) { color = BLUE };
        ParticleRenderer sparks = AddParticles(0, ParticleLook.Billboard).GetComponent<ParticleRenderer>()!;
        var name = new SceneObject("name", typeof(RectTransform)).AddComponent<RichTextWorld>();
        (name.text, name.fontSize, name.alignment, name.color) = ("I", 0.5f, TextAnchor.MiddleCenter, RED);
        name.transform.position = new Vector3(0.7f, 0, 0);
        TestEngine.Frame();
        // Adds the blue material after the existing ones. If it were drawn as well, it would cover
        // the red at both samples.
        foreach (Renderer renderer in (Renderer[])[sparks, name.GetComponent<TextRenderer>()!])
            renderer.sharedMaterials = [.. renderer.sharedMaterials, flash];
        TestEngine.Frame();
        foreach (float x in (float[])[0, 0.7f]) AssertNear(RED, At(x, 0));
    });

    [Fact]
    public void A_stretched_particle_has_the_given_length() => TestEngine.Run(() =>
    {
        AddCamera();
        ParticleSystem system = AddParticles(0, ParticleLook.Stretch);
        system.transform.localScale = new Vector3(0.5f, 0.5f, 0.5f);
        // Stretches the particle to 0.6 units. Its scaled size is 0.5 * 0.2. The minus sign stretches it forwards instead of backwards.
        system.GetComponent<ParticleRenderer>()!.lengthScale = -0.6f / (0.5f * 0.2f);
        TestEngine.Frame(0.25f);
        // The particle reaches from 0 to 0.6 and is 0.1 thick, so a height of 0.03 is inside and
        // 0.07 outside. Its speed is 0, so the direction of stretching can't come from its
        // movement.
        AssertNear(RED, At(0.02f, 0));
        AssertNear(RED, At(0.58f, 0.03f));
        AssertNear(SKY, At(0.62f, 0));
        AssertNear(SKY, At(0.3f, 0.07f));
        AssertNear(SKY, At(-0.03f, 0));
    });

    [Fact]
    public void Stopping_can_clear_particles_or_let_them_live_on() => TestEngine.Run(() =>
    {
        ParticleSystem parent = new SceneObject("parent").AddComponent<ParticleSystem>();
        ParticleSystem child = new SceneObject("child").AddComponent<ParticleSystem>();
        child.transform.SetParent(parent.transform);
        for (int i = 0; i < 4; i++) TestEngine.Frame(0.25f);
        // The default settings emit ten particles per second.
        Assert.InRange(parent.particleCount, 9, 10);
        parent.Stop(false);
        // The stopped parent gains and loses none, while the child, which was left out of the
        // stop, goes on to about 12.5.
        TestEngine.Frame(0.25f);
        Assert.InRange(parent.particleCount, 9, 10);
        Assert.InRange(child.particleCount, 12, 13);
        parent.Stop(true, ParticleSystemStopBehavior.StopEmittingAndClear);
        Assert.Equal(0, parent.particleCount + child.particleCount);
        Assert.False(child.isEmitting);
        parent.Play();
        TestEngine.Frame(0.25f);
        Assert.True(child.particleCount > 0);
        Time.timeScale = 1e12f; // a leap in time simulates no more than one lifetime
        TestEngine.Frame(0.25f);
        // At ten per second, 50 particles are what five seconds produce, however long the leap is.
        Assert.InRange(child.particleCount, 49, 50);
    });

    [Fact]
    public void Moving_lines_and_particles_make_no_garbage() => TestEngine.Run(() =>
    {
        AddCamera();
        LineRenderer line = AddLine(new(-1, 0, 0), new(0, 1, 0), new(1, 0, 0));
        TrailRenderer trail = new SceneObject("trail").AddComponent<TrailRenderer>();
        trail.time = 0.5f;
        ParticleSystem system = new SceneObject("particles").AddComponent<ParticleSystem>();
        system.emission.perSecond = 500;
        ParticleSystem.MainModule main = system.main;
        main.startLifetime = 0.5f;
        // Warms up first, so that buffers reach their sizes before the measurement. The measured
        // steps repeat line lengths that have already occurred.
        for (int i = 0; i < 100; i++) Step(i);
        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int i = 0; i < 50; i++) Step(i);
        }));

        void Step(int i)
        {
            // Varies the number of points between 3 and 7, so the line's size changes while index
            // 1 stays valid.
            line.positionCount = 3 + i % 5;
            line.SetPosition(1, new Vector3(0, i * 0.01f, 0));
            trail.transform.position = new Vector3(MathF.Sin(i * 0.3f), MathF.Cos(i * 0.3f), 0);
            TestEngine.Frame();
        }
    });
}
