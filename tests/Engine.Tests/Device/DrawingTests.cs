/*
 * Tests the GPU layer by drawing or copying small images and comparing pixels read back with
 * computed colours. Quads bundles a shader, vertex buffers and a streamed instance buffer, so that
 * a test can draw coloured squares with a given state; the texture test draws a triangle over the
 * whole screen instead. A target, a program and a state have to be set before a draw, and they
 * stay set in GraphicsDevice until changed. Further tests cover the formats, the error messages
 * and the garbage made by a steady frame.
 */
using System;
using Xunit;

namespace Engine.Tests;

public class DrawingTests
{
    /// <summary>
    /// Compiled for the vertex stage if VERTEX is defined and for the pixel stage otherwise. The
    /// corners run from -1 to 1, so square.w is half the edge length. With TWO, a second output
    /// receives the inverse of the colour, alpha included.
    /// </summary>
    const string FLAT = """
        #ifdef VERTEX
        layout(location = 0) in vec2 corner;
        layout(location = 1) in vec4 square;
        layout(location = 2) in vec4 paint;
        out vec4 tint;
        void main() { tint = paint; gl_Position = vec4(corner * square.w + square.xy, square.z, 1); }
        #else
        in vec4 tint;
        out vec4 colour;
        #ifdef TWO
        layout(location = 1) out vec4 second;
        #endif
        void main() {
            colour = tint;
        #ifdef TWO
            second = vec4(1) - tint;
        #endif
        }
        #endif
        """;

    /// <summary>
    /// Needs no vertex buffer: vertex numbers 0, 1 and 2 give uv (0,0), (2,0) and (0,2), thus
    /// positions (-1,-1), (3,-1) and (-1,3). That one triangle covers the whole screen, with uv
    /// from 0 to 1 in the visible part.
    /// </summary>
    const string TEXTURED = """
        #ifdef VERTEX
        out vec2 uv;
        void main() { uv = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2); gl_Position = vec4(uv * 2.0 - 1.0, 0, 1); }
        #else
        layout(std140) uniform Light { vec4 light; };
        in vec2 uv;
        uniform sampler2D image;
        uniform sampler2DArray pages;
        uniform float page;
        out vec4 colour;
        void main() { colour = texture(image, uv) * light + texture(pages, vec3(uv, page)); }
        #endif
        """;

    static readonly Color32 RED = new(255, 0, 0, 255), GREEN = new(0, 255, 0, 255), BLUE = new(0, 0, 255, 255), BLACK = new(0, 0, 0, 255);

    /// <summary>
    /// Uploaded as it lies in memory: 16 bytes for the vector and 4 for the colour. The order and
    /// size of the fields must match s_quad, with its stride of 20 and the colour at offset 16.
    /// </summary>
    struct Quad
    {
        public Vector4 square;
        public Color32 paint;
        public Quad(float x, float y, float z, float size, Color32 paint) => (square, this.paint) = (new Vector4(x, y, z, size), paint);
    }

    /// <summary>Draws squares, given by their centres in clip space, with one instanced draw call and streamed instances.</summary>
    sealed class Quads : IDisposable
    {
        /// <summary>
        /// The second argument tells whether the data advances per instance; corners advance per
        /// vertex and quads per instance.
        /// </summary>
        static readonly GpuLayout s_corner = new(8, false, new GpuAttribute(0, GpuAttributeType.Float2, 0));
        static readonly GpuLayout s_quad = new(20, true,
            new GpuAttribute(1, GpuAttributeType.Float4, 0), new GpuAttribute(2, GpuAttributeType.UNorm8x4, 16));

        /// <summary>
        /// With the indices below, both triangles run clockwise on the screen (lower left, upper
        /// left, upper right). The culling cases depend on this being the front side.
        /// </summary>
        readonly GpuBuffer _corners = GpuBuffer.Of<Vector2>("corners", [new(-1, -1), new(-1, 1), new(1, 1), new(1, -1)]);
        /// <summary>
        /// The stream's 64 bytes hold three quads of 20 bytes. The test of the states appends 20
        /// quads one after the other, so Append must also cope with a full buffer.
        /// </summary>
        readonly GpuBuffer _indices = GpuBuffer.Of<ushort>("indices", [0, 1, 2, 0, 2, 3]), _stream = new("quads", 64, streamed: true);
        readonly GpuVertices _vertices;
        public readonly GpuShader shader = new("flat", FLAT, "TWO");

        public Quads() => (_vertices = new GpuVertices("quads", _indices)).Connect(s_corner, _corners);

        public void Draw(in GpuState state, params ReadOnlySpan<Quad> quads)
        {
            GraphicsDevice.SetState(state);
            // Connected anew for each draw, because Append puts the quads at a new position in the
            // stream and returns that position.
            _vertices.Connect(s_quad, _stream, _stream.Append(quads));
            // Six indices make one square, which is repeated for each quad.
            GraphicsDevice.Draw(_vertices, GpuTopology.Triangles, 0, 6, quads.Length);
        }

        public void Dispose()
        {
            shader.Dispose();
            _vertices.Dispose();
            _corners.Dispose();
            _indices.Dispose();
            _stream.Dispose();
        }
    }

    /// <summary>
    /// Each case draws a red square over the left half and a green one over the centre, and gives the expected colour where they overlap.
    /// </summary>
    [Fact]
    public void Depth_stencil_blending_and_other_state_take_effect() => TestEngine.Run(() =>
    {
        using var quads = new Quads();
        GraphicsDevice.SetTarget(GraphicsDevice.screen);
        GraphicsDevice.Use(quads.shader.Variant());
        // Writes 7 into the stencil wherever the red square is drawn. The second square then
        // passes a test for 7 and fails one for 3.
        GpuState mark = GpuState.OPAQUE with { stencil = new GpuStencil(GpuCompare.Always, 7, pass: GpuStencilOperation.Replace) };
        (string what, GpuState second, Color32 expected)[] cases =
        [
            ("nearer in front", GpuState.OPAQUE, GREEN),
            ("farther is hidden", GpuState.OPAQUE with { depthTest = GpuCompare.Greater }, RED),
            ("added", new GpuState { blend = GpuBlend.ADD }, new Color32(255, 255, 0, 255)),
            ("stencil differs", new GpuState { stencil = new GpuStencil(GpuCompare.Equal, 3) }, RED),
            ("stencil agrees", new GpuState { stencil = new GpuStencil(GpuCompare.Equal, 7) }, GREEN),
            ("front side dropped", new GpuState { cull = GpuCull.Front }, RED),
            ("back side dropped", new GpuState { cull = GpuCull.Back }, GREEN),
            ("scissor elsewhere", new GpuState { scissor = new RectInt(0, 0, 10, 10) }, RED),
            ("green locked", new GpuState { lockedChannels = 2 }, BLACK),
            ("vertices only", new GpuState { skipsPixels = true }, RED),
        ];
        foreach ((string what, GpuState second, Color32 expected) in cases)
        {
            // Starts each case afresh; otherwise depth and stencil values of the case before would
            // decide what is visible.
            GraphicsDevice.Clear(Color.blue, depth: 1, stencil: 0);
            // The centre is at x = -1 with half an edge of 1, so the square reaches from -2 to 0
            // and fills the left half of the screen.
            quads.Draw(mark, new Quad(-1, 0, 0.5f, 1, RED));
            // Its depth of 0 is nearer than the red square's 0.5, so the usual test passes and
            // Greater fails. With the green channel locked, it overwrites red with 0 but leaves
            // green at 0, which gives black.
            quads.Draw(second, new Quad(0, 0, 0, 0.5f, GREEN));
            // The green square spans x from -0.5 to 0.5, so the overlap is from -0.5 to 0; this
            // pixel is just left of the centre.
            Color32 overlap = TestEngine.Pixel(TestEngine.WIDTH / 2 - 10, TestEngine.HEIGHT / 2);
            Assert.True(expected.Equals(overlap), $"{what}: {overlap} instead of {expected}");
            // Near the right edge neither square is drawn, so the clear colour must remain.
            Assert.Equal(BLUE, TestEngine.Pixel(TestEngine.WIDTH - 5, TestEngine.HEIGHT / 2));
        }
    });

    [Fact]
    public void Multisampled_colour_targets_can_be_copied_to_plain_textures() => TestEngine.Run(() =>
    {
        using var quads = new Quads();
        using var first = new GpuTexture("first", GpuFormat.RGBA8, 16, 16, samples: 4);
        using var second = new GpuTexture("second", GpuFormat.RGBA8, 16, 16, samples: 4);
        using var plain = new GpuTexture("plain", GpuFormat.RGBA8, 16, 16);
        using var both = new GpuTarget("both", [first, second], null);
        // Wraps the second texture alone, so that the copy takes its pixels from there and not
        // from the first one.
        using var one = new GpuTarget("one", [second], null);
        using var result = new GpuTarget("result", [plain], null);
        GraphicsDevice.SetTarget(both);
        GraphicsDevice.Clear(Color.clear);
        GraphicsDevice.Use(quads.shader.Variant(quads.shader.SetOf("TWO")));
        // The square's right edge is within column 8, so that column is partly covered.
        quads.Draw(default, new Quad(-0.9375f, 0, 0, 1, RED));
        // The copy has to merge four samples into one pixel, because the result isn't
        // multisampled.
        GraphicsDevice.Copy(one, result);
        var pixels = new Color32[256];
        plain.Read<Color32>(pixels);
        // Red is (1, 0, 0, 1), so the second output holds (0, 1, 1, 0).
        Assert.Equal(new Color32(0, 255, 255, 0), pixels[3]);
        // The square's edge lies at 0.0625 in clip space, which is 8.5 in pixels. About half the
        // samples are covered, so green is near 128; the range admits one to three of four
        // samples.
        Assert.InRange(pixels[8].g, 50, 205);
        // Column 12 is outside the square and keeps the transparent clear colour.
        Assert.Equal(default, pixels[12]);
    });

    [Fact]
    public void Textures_uniform_blocks_and_texture_arrays_reach_the_shader() => TestEngine.Run(() =>
    {
        using var shader = new GpuShader("image", TEXTURED);
        // Point sampling keeps the four texels apart; blending between them would spoil the exact
        // colours expected below.
        using var image = new GpuTexture("image", GpuFormat.RGBA8, 2, 2) { sampling = new GpuSampling(GpuFilter.Point, GpuWrap.Clamp) };
        using var pages = new GpuTexture("pages", GpuFormat.R8, 2, 2, layers: 3);
        using var lights = new GpuBuffer("lights", 4096, streamed: true);
        image.Write<Color32>([GREEN, GREEN, GREEN, GREEN]);
        // Replaces the upper right texel alone, so the image stays green elsewhere.
        image.Write<Color32>([BLUE], area: new RectInt(1, 1, 1, 1));
        // 102 / 255 is 0.4. Just layer 2 is filled, the one that the uniform page selects, and an
        // R8 texture adds to red but not to green or blue.
        pages.Write<byte>([102, 102, 102, 102], layer: 2);
        GpuProgram program = shader.Variant();
        GraphicsDevice.SetTarget(GraphicsDevice.screen);
        GraphicsDevice.SetState(default);
        GraphicsDevice.Use(program);
        GraphicsDevice.SetTexture(program.TextureUnit("image"), image);
        GraphicsDevice.SetTexture(program.TextureUnit("pages"), pages);
        GraphicsDevice.SetUniform(program.Location("page"), 2f);
        // Puts 4 bytes in front, so the light doesn't start at 0 and its alignment and offset are
        // really tested.
        lights.Append<float>([9]);
        // A uniform block has to start at a multiple of the device's alignment; the returned
        // position goes to SetBlock, with 16 bytes for the one vec4.
        int end = lights.Append<Vector4>([new(0, 0.2f, 1, 1)], GraphicsDevice.blockAlignment);
        GraphicsDevice.SetBlock(GpuProgram.BlockSlot("Light"), lights, end, 16);
        GraphicsDevice.DrawScreen();
        // Green times the light (0, 0.2, 1, 1) gives 0.2, that is 51, and the page adds 0.4 of
        // red, that is 102. Alpha sums to 2 and is clamped to 255.
        Assert.Equal(new Color32(102, 51, 0, 255), TestEngine.Pixel(10, 10));
        // This corner shows the blue texel, which the light leaves at full strength.
        Assert.Equal(new Color32(102, 0, 255, 255), TestEngine.Pixel(TestEngine.WIDTH - 10, TestEngine.HEIGHT - 10));
    });

    [Fact]
    public void Every_format_keeps_what_is_written() => TestEngine.Run(() =>
    {
        // The fixed seed makes a failure repeatable.
        var random = new Random(1);
        foreach (GpuFormat format in Enum.GetValues<GpuFormat>())
        {
            // Relies on the order of the enum, with the depth formats after the colour formats;
            // random bytes don't suit depth, which is checked separately below.
            if (format >= GpuFormat.Depth16) continue;
            // At 5 pixels by 3, a row of a format with one byte per pixel has 5 bytes, so a
            // transfer that pads rows to multiples of 4 would be noticed.
            var written = new byte[5 * 3 * GpuPixel.Of(format).bytes];
            // NaN needs an exponent of all ones. The mask 0x3B used below clears bits 2, 6 and 7
            // of each byte and so at least one bit of each exponent: the upper byte 0x7C of a half
            // becomes 0x38.
            random.NextBytes(written);
            // Avoids NaN values in half and float formats, because the GPU may change the bits of NaN.
            if (format is >= GpuFormat.R16F and <= GpuFormat.R11G11B10F)
                for (int i = 0; i < written.Length; i++) written[i] &= 0x3B;
            using var texture = new GpuTexture(format.ToString(), format, 5, 3);
            texture.Write<byte>(written);
            var read = new byte[written.Length];
            texture.Read<byte>(read);
            Assert.True(written.AsSpan().SequenceEqual(read), $"{format} gave back other bytes");
        }
        using var depth = new GpuTexture("depth", GpuFormat.Depth32F, 2, 1);
        depth.Write<float>([0.25f, 1]);
        var depths = new float[2];
        depth.Read<float>(depths);
        Assert.Equal([0.25f, 1], depths);
    });

    [Fact]
    public void Errors_about_wrong_sizes_name_the_resource() => TestEngine.Run(() =>
    {
        using var texture = new GpuTexture("map", GpuFormat.RG8, 4, 4);
        using var buffer = new GpuBuffer("bones", 8);
        // 4 x 4 pixels of two bytes need 32 bytes, so 31 is one too few.
        Assert.Contains("'map'", Assert.Throws<ArgumentException>(() => texture.Write<byte>(new byte[31])).Message);
        // The two bytes are right for one pixel, but x = 4 is just past the last column.
        var wrong = Assert.Throws<ArgumentException>(() => texture.Write<byte>(new byte[2], area: new RectInt(4, 0, 1, 1)));
        Assert.Contains("'map'", wrong.Message);
        // Two ints take 8 bytes, which would fit at offset 0 but end at 12 from offset 4.
        Assert.Contains("'bones'", Assert.Throws<ArgumentException>(() => buffer.Write<int>([1, 2], offset: 4)).Message);
        Assert.Contains("'huge'", Assert.Throws<ArgumentException>(() => new GpuTexture("huge", GpuFormat.R8, 1 << 20, 1)).Message);
    });

    [Fact]
    public void A_steady_frame_allocates_nothing() => TestEngine.Run(() =>
    {
        using var quads = new Quads();
        GpuProgram program = quads.shader.Variant();
        RenderPipeline.screenDrawing.Add(_ =>
        {
            GraphicsDevice.Clear(Color.black, depth: 1);
            GraphicsDevice.Use(program);
            quads.Draw(GpuState.OPAQUE, new Quad(0, 0, 0, 0.5f, GREEN), new Quad(0, 0, 0, 0.2f, RED));
        });
        // Lets one-time allocations of the first frames pass before the garbage is measured.
        for (int i = 0; i < 20; i++) TestEngine.Frame();
        Assert.Equal(0, TestEngine.Garbage());
        // Shows that the callback really drew, since a frame that draws nothing could pass the
        // garbage check too. The green square reaches a quarter of the width to the right of the
        // centre.
        Assert.Equal(GREEN, TestEngine.Pixel(TestEngine.WIDTH / 2 + 50, TestEngine.HEIGHT / 2));
        Assert.True(GraphicsDevice.frameMilliseconds > 0);
    });
}
