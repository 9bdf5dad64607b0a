/*
 * Builds and renders a small animated 3D scene from a few shapes, each placed many times. Draw
 * empties the shapes, lets SetTable place the pieces for the given time, uploads them and binds
 * the frame's matrices. It then renders three passes: depth as seen from the sun, the lit pieces
 * with those shadows, and the resolved image onto the screen. The textures keep the window's size
 * from the constructor, and fits tells whether it is still the current one.
 */
using System;
using Engine;

namespace Norq.Client;

/// <summary>A paper island on a wooden table at dusk, round which tin soldiers march. It stands in until the game's content is shown.</summary>
sealed class TableScene : IDisposable
{
    /// <summary>
    /// The sun's view is 18 units wide, so a texel of the shadows covers 18 / 1024, about 0.018
    /// units. The shader's sample offsets are fractions of the texture: 0.0012 is about 1.2 texels
    /// at this size.
    /// </summary>
    const int SHADOW_SIZE = 1024, SAMPLES = 4;
    /// <summary>
    /// The water's shader repeats this radius as the literal 4.75, so both have to change together.
    /// </summary>
    const float COAST = 4.75f;

    static readonly Color32 WOOD = new(0x7C, 0x62, 0x50, 255), WATER = new(0x2F, 0x5D, 0x73, 255), SAND = new(0xD9, 0xC0, 0x8C, 255);
    static readonly Color32 FELT = new(0x6E, 0x8F, 0x5E, 255), HILL = new(0x5C, 0x80, 0x52, 255), SLATE = new(0x5B, 0x67, 0x70, 255);
    static readonly Color32 TEAL = new(0x2F, 0xA6, 0xA0, 255), CORAL = new(0xE4, 0x67, 0x4A, 255), PAPER = new(0xE9, 0xE1, 0xD1, 255), LAMP = new(0xFF, 0xD0, 0x80, 255);

    /// <summary>
    /// Matches the shader's std140 block "Table" field by field: two matrices of 64 bytes and two
    /// vectors of 16 make the 160 bytes that BindFrame binds.
    /// </summary>
    struct Frame
    {
        public Matrix4x4 view, sunView;
        public Vector4 eye, sun;
    }

    readonly TableShape _box = TableShape.Box(1, 1), _roof = TableShape.Box(0.02f, 1), _hull = TableShape.Box(1.5f, 1.35f);
    readonly TableShape _disc = TableShape.Turned(64, null, new(1, 0), new(1, 1), new(0, 1));
    readonly TableShape _land = TableShape.Turned(90, Coast, new(1.02f, 0), new(0.99f, 0.9f), new(0.975f, 1), new(0, 1));
    readonly TableShape _tree = TableShape.Turned(7, null, new(0.1f, 0), new(0.1f, 0.25f), new(0.5f, 0.22f), new(0.24f, 0.6f), new(0.36f, 0.57f), new(0, 1));
    readonly TableShape _tower = TableShape.Turned(20, null, new(1, 0), new(0.86f, 1), new(0, 1));
    readonly TableShape _soldier = TableShape.Turned(12, null, new(0.5f, 0), new(0.5f, 0.07f), new(0.2f, 0.12f), new(0.3f, 0.5f), new(0.12f, 0.62f),
        new(0.2f, 0.7f), new(0.2f, 0.8f), new(0.16f, 0.82f), new(0.18f, 1), new(0, 1));
    /// <summary>
    /// Draw and Dispose reach the shapes through this array, so a new shape must be in it to be
    /// shown and released.
    /// </summary>
    readonly TableShape[] _shapes;

    readonly GpuBuffer _pieces = new("pieces", 1 << 18, streamed: true), _frame = new("table", 1 << 12, streamed: true);
    readonly GpuShader _pieceShader = new("table pieces", TableShaders.PIECES, "SHADOW"), _pictureShader = new("table picture", TableShaders.PICTURE);
    readonly GpuTexture _shadows, _light, _lightDepth, _scene;
    readonly GpuTarget _shadowTarget, _lightTarget, _sceneTarget;
    readonly int _width, _height;

    public TableScene()
    {
        _shapes = [_box, _roof, _hull, _disc, _land, _tree, _tower, _soldier];
        (_width, _height) = (Window.width, Window.height);
        _shadows = new GpuTexture("shadows", GpuFormat.Depth32F, SHADOW_SIZE, SHADOW_SIZE) { sampling = new GpuSampling(GpuFilter.Linear, GpuWrap.Clamp) { comparesDepth = true } };
        _shadowTarget = new GpuTarget("shadows", [], _shadows);
        // Half floats keep values above 1, such as the lamp's, until the picture shader compresses
        // them.
        _light = new GpuTexture("light", GpuFormat.RGBA16F, _width, _height, samples: SAMPLES);
        _lightDepth = new GpuTexture("light depth", GpuFormat.Depth24Stencil8, _width, _height, samples: SAMPLES);
        _lightTarget = new GpuTarget("light", [_light], _lightDepth);
        _scene = new GpuTexture("scene", GpuFormat.RGBA16F, _width, _height);
        _sceneTarget = new GpuTarget("scene", [_scene], null);
    }

    public bool fits => _width == Window.width && _height == Window.height;

    public void Draw(float time)
    {
        foreach (TableShape shape in _shapes) shape.Clear();
        SetTable(time);
        foreach (TableShape shape in _shapes) shape.Upload(_pieces);
        BindFrame(time);

        GraphicsDevice.SetTarget(_shadowTarget);
        GraphicsDevice.Clear(null, depth: 1);
        // The bias pushes the stored depths away from the sun, so that lit surfaces don't shadow
        // themselves.
        GraphicsDevice.SetState(GpuState.OPAQUE with { slopeBias = 2, depthBias = 2 });
        GraphicsDevice.Use(_pieceShader.Variant(_pieceShader.SetOf("SHADOW")));
        foreach (TableShape shape in _shapes) shape.Draw();

        GpuProgram pieces = _pieceShader.Variant();
        GraphicsDevice.SetTarget(_lightTarget);
        // The pieces' shader mixes its result with this same colour by distance from the centre,
        // so a change here belongs there too.
        GraphicsDevice.Clear(new Color(0.012f, 0.022f, 0.032f), depth: 1);
        GraphicsDevice.SetState(GpuState.OPAQUE);
        GraphicsDevice.Use(pieces);
        GraphicsDevice.SetTexture(pieces.TextureUnit("shadows"), _shadows);
        foreach (TableShape shape in _shapes) shape.Draw();
        // Resolves the samples of each pixel, because the picture shader's sampler2D can't read a
        // multisampled texture.
        GraphicsDevice.Copy(_lightTarget, _sceneTarget);

        GpuProgram picture = _pictureShader.Variant();
        GraphicsDevice.SetTarget(GraphicsDevice.screen);
        GraphicsDevice.SetState(default);
        GraphicsDevice.Use(picture);
        GraphicsDevice.SetTexture(picture.TextureUnit("scene"), _scene);
        GraphicsDevice.DrawScreen();
    }

    public void Dispose()
    {
        foreach (TableShape shape in _shapes) shape.Dispose();
        foreach (IDisposable part in (ReadOnlySpan<IDisposable>)[_pieces, _frame, _pieceShader, _pictureShader, _shadowTarget, _lightTarget, _sceneTarget, _shadows, _light, _lightDepth, _scene])
            part.Dispose();
    }

    /// <summary>
    /// Each layer stands on the height where the one below ends: the felt's top is 0.1 + 0.4 = 0.5,
    /// the hill's 0.4 + 0.5 = 0.9 and the rock's 0.8 + 0.55 = 1.35, where the lighthouse starts.
    /// Trees, houses and marchers use the 0.5 directly, so they must follow if the felt changes.
    /// The number after a colour selects the surface in the shader, such as 2 for water.
    /// </summary>
    void SetTable(float time)
    {
        _box.Add(new Vector3(0, -1, 0), 0, new Vector3(60, 1, 60), WOOD, 1);
        _disc.Add(new Vector3(0, 0, 0), 0, new Vector3(7.3f, 0.1f, 7.3f), SLATE);
        _disc.Add(new Vector3(0, 0.02f, 0), 0, new Vector3(7.1f, 0.1f, 7.1f), WATER, 2);
        _land.Add(new Vector3(0, 0.1f, 0), 0, new Vector3(COAST, 0.16f, COAST), SAND, 3);
        _land.Add(new Vector3(0, 0.1f, 0), 0.12f, new Vector3(4.15f, 0.4f, 4.1f), FELT, 3);
        _land.Add(new Vector3(0.9f, 0.4f, 1.1f), 0.9f, new Vector3(1.75f, 0.5f, 1.6f), HILL, 3);
        _land.Add(new Vector3(1.1f, 0.8f, 1.3f), 2.0f, new Vector3(0.95f, 0.55f, 0.9f), SLATE, 3);
        SetLighthouse(new Vector3(1.1f, 1.35f, 1.3f));
        SetTrees();
        SetHarbour();
        for (int i = 0; i < 3; i++) SetBoat(time, i);
        for (int i = 0; i < 27; i++) SetMarcher(time, i);
        for (int i = 0; i < 8; i++)
            _soldier.Add(new Vector3(0.9f + 1.42f * MathF.Sin(i * 0.34f + 1.9f), 0.9f, 1.1f + 1.28f * MathF.Cos(i * 0.34f + 1.9f)), 0, new Vector3(0.3f, 0.5f, 0.3f), CORAL, 4);
    }

    /// <summary>
    /// Five storeys of 0.32 reach 1.6, where the gallery lies. Their widths shrink from 0.34 to
    /// 0.22, the width of the cap above the lamp.
    /// </summary>
    void SetLighthouse(Vector3 foot)
    {
        for (int i = 0; i < 5; i++)
            _tower.Add(foot + new Vector3(0, i * 0.32f, 0), 0, new Vector3(0.34f - i * 0.03f, 0.32f, 0.34f - i * 0.03f), i % 2 == 0 ? PAPER : CORAL);
        _disc.Add(foot + new Vector3(0, 1.6f, 0), 0, new Vector3(0.3f, 0.05f, 0.3f), SLATE);
        _disc.Add(foot + new Vector3(0, 1.65f, 0), 0, new Vector3(0.14f, 0.22f, 0.14f), LAMP, 5);
        _tower.Add(foot + new Vector3(0, 1.87f, 0), 0, new Vector3(0.22f, 0.08f, 0.22f), CORAL);
    }

    void SetTrees()
    {
        // The fixed seed gives the same trees in each frame, although they are placed anew. All
        // random numbers of a tree are drawn before the test that keeps the hill free, so changing
        // that test doesn't move the other trees. Angles from 1.1 to 5.1 leave out the harbour,
        // which starts at 5.35.
        var random = new RandomState(11);
        for (int i = 0; i < 90; i++)
        {
            float angle = random.NextFloat(1.1f, 5.1f), reach = random.NextFloat(0.42f, 0.66f) * 4.1f * Coast(angle), height = random.NextFloat(0.45f, 0.95f);
            var place = new Vector3(MathF.Sin(angle) * reach, 0.5f, MathF.Cos(angle) * reach);
            Color32 green = Color.Lerp(FELT, new Color32(0x35, 0x5E, 0x50, 255), random.NextFloat());
            if ((place - new Vector3(0.9f, 0.5f, 1.1f)).magnitude > 2.1f) _tree.Add(place, angle * 7, new Vector3(height * 0.75f, height, height * 0.75f), green);
        }
    }

    void SetHarbour()
    {
        var random = new RandomState(5);
        for (int i = 0; i < 11; i++)
        {
            // Houses 0 to 5 form the outer row at 0.68 of the felt's radius; 6 to 10 repeat the
            // first five angles at 0.53.
            float angle = 5.35f + i % 6 * 0.17f, reach = (i < 6 ? 0.68f : 0.53f) * 4.1f * Coast(angle), tall = random.NextFloat(0.28f, 0.5f);
            var place = new Vector3(MathF.Sin(angle) * reach, 0.5f, MathF.Cos(angle) * reach);
            _box.Add(place, angle, new Vector3(0.36f, tall, 0.42f), PAPER);
            _roof.Add(place + new Vector3(0, tall, 0), angle, new Vector3(0.44f, 0.22f, 0.48f), i % 3 == 0 ? TEAL : i % 3 == 1 ? CORAL : SLATE);
        }
    }

    void SetBoat(float time, int number)
    {
        // The angle falls with time, and a quarter turn less than it points the hull's long side
        // along the course. The sail adds the quarter turn back, because its wide side is x. The
        // boats keep apart at 5.75, 6.1 and 6.45, within the water's 7.1.
        float angle = number * 2.3f + 2.6f - time * 0.05f, reach = 6.1f + 0.35f * (number - 1), turn = angle - MathF.PI / 2;
        var place = new Vector3(MathF.Sin(angle) * reach, 0.1f + 0.02f * MathF.Sin(time * 1.7f + number), MathF.Cos(angle) * reach);
        _hull.Add(place, turn, new Vector3(0.2f, 0.17f, 0.55f), PAPER);
        _roof.Add(place + new Vector3(0, 0.22f, 0), turn + MathF.PI / 2, new Vector3(0.5f, 0.72f, 0.02f), number == 1 ? CORAL : TEAL);
    }

    /// <summary>Three abreast, along the felt's edge.</summary>
    void SetMarcher(float time, int number)
    {
        int row = number / 3, file = number % 3;
        // The felt is turned by 0.12, so its edge at this angle is Coast(angle - 0.12). The files
        // walk at 0.8, 0.865 and 0.93 of it, outside the trees (up to 0.66) and the houses (0.68).
        // A row shares one step, and the next row is one radian ahead.
        float angle = 3.55f + time * 0.06f - row * 0.095f, reach = (0.8f + file * 0.065f) * 4.1f * Coast(angle - 0.12f), step = MathF.Abs(MathF.Sin(time * 5 + row));
        _soldier.Add(new Vector3(MathF.Sin(angle) * reach, 0.5f + 0.05f * step, MathF.Cos(angle) * reach), angle, new Vector3(0.3f, 0.5f, 0.3f), TEAL, 4);
    }

    void BindFrame(float time)
    {
        float sway = 0.22f * MathF.Sin(time * 0.21f);
        var eye = new Vector3(MathF.Sin(sway) * 16.5f, 12.5f, -MathF.Cos(sway) * 16.5f);
        Vector3 sun = new Vector3(-0.72f, 0.6f, -0.12f).normalized;
        // Flips the depth axis between the space of LookAt and that of the projection. Both views
        // need it.
        Matrix4x4 mirror = Matrix4x4.Scale(new Vector3(1, 1, -1));
        var frame = new Frame
        {
            view = Matrix4x4.Perspective(33, (float)_width / _height, 1, 60) * mirror * Matrix4x4.LookAt(eye, new Vector3(0, 0, -0.5f), Vector3.up).inverse,
            sunView = Matrix4x4.Ortho(-9, 9, -9, 9, 1, 60) * mirror * Matrix4x4.LookAt(sun * 20, Vector3.zero, Vector3.up).inverse,
            eye = new Vector4(eye.x, eye.y, eye.z, time), sun = new Vector4(sun.x, sun.y, sun.z, 0),
        };
        int offset = _frame.Append<Frame>(new ReadOnlySpan<Frame>(in frame), GraphicsDevice.blockAlignment);
        GraphicsDevice.SetBlock(GpuProgram.BlockSlot("Table"), _frame, offset, 160);
    }

    /// <summary>How far the coast reaches in a direction, around 1. The water's shader has it too.</summary>
    static float Coast(float angle) => 1 + 0.11f * MathF.Sin(2 * angle + 1) + 0.07f * MathF.Sin(3 * angle + 2.1f) + 0.035f * MathF.Sin(7 * angle);
}
