/*
 * Checks that a variant that fails to compile throws an error that leads to the source line and
 * the keywords in use.
 */
using Xunit;

namespace Engine.Tests;

public class ShaderTests
{
    const string SOURCE = """
        #ifdef VERTEX
        void main() { gl_Position = vec4(0); }
        #else
        out vec4 colour;
        void main() {
        #ifdef SHINY
            colour = vec4(gloss);
        #else
            colour = vec4(1);
        #endif
        }
        #endif
        """;

    [Fact]
    public void A_shader_that_does_not_compile_names_file_line_and_keywords() => TestEngine.Run(() =>
    {
        using var shader = new GpuShader("shaders/coin.glsl", SOURCE, "WET", "SHINY");
        shader.Variant();
        // SetOf drops "unknown", which the shader doesn't declare.
        string message = Assert.Throws<ShaderException>(() => shader.Variant(shader.SetOf("SHINY", "unknown"))).Message;
        Assert.StartsWith("shaders/coin.glsl line 7 with SHINY: ", message);
        Assert.Contains("gloss", message);
    });
}
