/*
 * Checks how materials, shaders and renderers decide what is drawn: which source of a value wins,
 * which passes run, how faults are reported and who owns a material. Many tests build a shader
 * from the text CHOICE, often after replacing a piece of it, put it on a cube and compare the
 * pixel at the centre. A changed value is checked only after another frame, so the local Shows
 * functions render before they compare. The later tests deal with copies: when a renderer gets its
 * own material, how long that lives and what a copy shares with its source.
 */
using System;
using System.Runtime.CompilerServices;
using Xunit;
using static Engine.Tests.TestScene;

namespace Engine.Tests;

public class MaterialTests
{
    const string CHOICE = """
        #shader Test/Choice
        #property _Own color 0 0 0 1
        #keyword _SHARED_ON _BROKEN_ON
        #include Common
        #ifdef VERTEX
        void main() { gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
        #else
        uniform vec4 _Own, _Shared;
        out vec4 color;
        void main() {
        #ifdef _SHARED_ON
            color = _Shared;
        #elif defined(_BROKEN_ON)
            color = nothing;
        #else
            color = _Own;
        #endif
        }
        #endif
        """;

    [Fact]
    public void Values_of_renderers_win_over_those_of_materials_and_global_ones() => TestEngine.Run(() =>
    {
        AddCamera();
        var material = new Material(new Shader("choice.glsl", CHOICE));
        MeshRenderer cube = AddCube(Vector3.zero, material);
        void Shows(Color32 expected)
        {
            TestEngine.Frame();
            AssertNear(expected, At(0, 0));
        }

        Shader.SetGlobalColor("_Own", RED); // the shader declares it as a property, so the global value has no effect
        Shows(Color.black);
        material.SetColor("_Own", RED);
        Shows(RED);
        var block = new PropertyBlock();
        block.SetColor("_Own", GREEN);
        cube.SetPropertyBlock(block);
        Shows(GREEN);
        // A single property replaces the value from the block, and setting the block to null below
        // removes both, so the material's red returns.
        cube.SetProperty(ShaderProperties.IdOf("_Own"), (Vector4)Color.black);
        Shows(Color.black);
        cube.SetPropertyBlock(null);
        Shows(RED);
        material.EnableKeyword("_SHARED_ON");
        // The shader doesn't declare _Shared as a property, so the global value counts until the
        // material has one of its own.
        Shader.SetGlobalColor("_Shared", BLUE);
        Shows(BLUE);
        material.SetColor("_Shared", GREEN);
        Shows(GREEN);

        // A colour that a script sets on the material replaces the one that a clip has left on the renderer.
        cube.SetProperty(ShaderProperties.IdOf("_Shared"), (Vector4)Color.white);
        cube.material!.SetColor("_Shared", RED);
        Shows(RED);
    });

    [Fact]
    public void An_array_comes_from_the_material_or_the_global_values_and_missing_elements_are_zero() => TestEngine.Run(() =>
    {
        AddCamera();
        // Each colour channel reads the second element of a different kind of array. _Blue[1][3].b
        // is the z of the matrix's translation, which is 1 for a translation by one.
        var shader = new Shader("arrays.glsl", CHOICE
            .Replace("uniform vec4 _Own, _Shared;", "uniform float _Red[2]; uniform vec4 _Green[2]; uniform mat4 _Blue[2];")
            .Replace("color = _Own;", "color = vec4(_Red[1], _Green[1].g, _Blue[1][3].b, 1);"));
        Material left = new(shader), right = new(shader);
        AddCube(new Vector3(-0.5f, 0, 0), left, 0.5f);
        AddCube(new Vector3(0.5f, 0, 0), right, 0.5f);
        Matrix4x4[] matrices = [default, Matrix4x4.Translate(Vector3.one)];
        left.SetFloatArray("_Red", new float[] { 0, 1 });
        left.SetColorArray("_Green", new Color[] { default, new(0, 0.5f, 0) });
        left.SetMatrixArray("_Blue", matrices);
        TestEngine.Frame();
        AssertNear(new Color(1, 0.5f, 1), At(-0.5f, 0));
        AssertNear(Color.black, At(0.5f, 0));

        // The left material keeps its own green of 0.5, and the right one takes the global 1.
        // Nobody sets a global _Red, so the right cube has none.
        Shader.SetGlobalVectorArray("_Green", new Vector4[] { default, Vector4.one });
        Shader.SetGlobalMatrixArray("_Blue", matrices);
        // The shorter array must also clear the second element: a 1 left over from the first frame
        // would keep the cube red.
        left.SetFloatArray("_Red", new float[] { 1 });
        TestEngine.Frame();
        AssertNear(new Color(0, 0.5f, 1), At(-0.5f, 0));
        AssertNear(new Color(0, 1, 1), At(0.5f, 0));
    });

    [Fact]
    public void A_transparent_object_hides_its_back_if_its_first_pass_only_writes_depth() => TestEngine.Run(() =>
    {
        AddCamera().backgroundColor = Color.black;
        // The first pass writes the depth of the nearest faces without any colour. The second
        // draws both sides, but the depth test then rejects the back.
        var material = new Material(new Shader("fading.glsl", CHOICE.Replace("#include",
            "#queue 3000\n#pass Fill colour off\n#pass Forward blend alpha write off cull none\n#include")));
        material.SetColor("_Own", new Color(1, 1, 1, 0.5f));
        AddCube(Vector3.zero, material);
        TestEngine.Frame();
        // Blending happens in linear light, and 0.5 there is 188 on the screen, not 128.
        AssertNear(new Color32(188, 188, 188, 255), At(0, 0)); // half of the light; with the back, it would be three quarters
    });

    [Fact]
    public void A_buffer_contains_the_values_of_a_uniform_block() => TestEngine.Run(() =>
    {
        AddCamera();
        var material = new Material(new Shader("block.glsl",
            CHOICE.Replace("uniform vec4 _Own, _Shared;", "layout(std140) uniform _Colors { vec4 _Own, _Shared; };")));
        AddCube(Vector3.zero, material);
        // Two elements of 16 bytes match the two vec4 of the block, which std140 places at offsets
        // 0 and 16. Red is therefore _Own and green is _Shared, which the keyword selects.
        using var colors = new ComputeBuffer(2, 16);
        colors.SetData<Vector4>([Color.red, Color.green]);
        material.SetBuffer("_Colors", colors);
        material.SetKeyword(new LocalKeyword(material.shader, "_SHARED_ON"), true);
        TestEngine.Frame();
        AssertNear(Color.green, At(0, 0));
    });

    /// <summary>For example, a screen that shows a video uses its material's texture again when the video's texture is destroyed.</summary>
    [Fact]
    public void A_renderer_uses_its_material_again_when_its_own_texture_is_destroyed() => TestEngine.Run(() =>
    {
        AddCamera();
        MeshRenderer screen = AddCube(Vector3.zero, new Material(Unlit(Color.white)) { mainTexture = Plain(RED) });
        Texture2D video = Plain(GREEN);
        screen.SetProperty(ShaderProperties.IdOf("_MainTex"), video);
        TestEngine.Frame();
        AssertNear(GREEN, At(0, 0));
        Object.DestroyNow(video);
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
    });

    /// <summary>When a sprite shows a video, changing the sprite's colour must not bring back the sprite's own texture.</summary>
    [Fact]
    public void A_video_on_a_sprite_stays_visible_while_the_colour_of_the_sprite_changes() => TestEngine.Run(() =>
    {
        AddCamera();
        SpriteRenderer screen = new SceneObject("screen").AddComponent<SpriteRenderer>();
        screen.sprite = Sprite.Create(Plain(RED), new Rect(0, 0, 1, 1), new Vector2(0.5f, 0.5f), 1);
        TestEngine.Frame();
        Texture2D video = Plain(GREEN);
        screen.SetProperty(ShaderProperties.IdOf("_MainTex"), video);
        // The alpha differs just enough from 1 to be a change of colour, but is too close to it to
        // affect the picture noticeably.
        screen.color = new Color(1, 1, 1, 0.999f);
        screen.material!.SetColor("_MainTex", BLUE); // this name belongs to a texture, so the colour has no effect
        TestEngine.Frame();
        AssertNear(GREEN, At(0, 0));
        Object.DestroyNow(video);
        TestEngine.Frame();
        AssertNear(RED, At(0, 0)); // the sprite's own texture, not white
    });

    static Texture2D Plain(Color32 color)
    {
        var texture = new Texture2D(1, 1);
        texture.SetPixels<Color32>([color]);
        return texture;
    }

    [Fact]
    public void Passes_depend_on_the_level_of_detail_and_can_be_disabled() => TestEngine.Run(() =>
    {
        AddCamera();
        // The second pass adds the same colour again, so a cube drawn with both is twice as
        // bright: 0.25 + 0.25 = 0.5 in linear light. The expected colours are converted to screen
        // values because the sum is made before that conversion.
        var shader = new Shader("steps.glsl", CHOICE.Replace("#include", "#pass Base\n#pass Rich lod 300 blend add\n#include"));
        var material = new Material(shader);
        AddCube(Vector3.zero, material);
        Color32 once = LinearLight.ToScreen(new Color(0.25f, 0, 0));
        material.SetColor("_Own", once);
        void Shows(Color32 expected)
        {
            TestEngine.Frame();
            AssertNear(expected, At(0, 0));
        }

        Shows(LinearLight.ToScreen(new Color(0.5f, 0, 0)));
        shader.maximumLOD = 200;
        Shows(once);
        // The limit of 200, which shut out the pass with lod 300, is taken back so that the next
        // step tests the disabling by name alone.
        shader.maximumLOD = -1;
        material.SetShaderPassEnabled("Rich", false);
        Shows(once);
    });

    [Fact]
    public void Faults_of_a_shader_are_logged_once_with_file_and_line() => TestEngine.Run(() =>
    {
        AddCamera();
        var material = new Material(new Shader("choice.glsl", CHOICE));
        material.EnableKeyword("_BROKEN_ON");
        AddCube(Vector3.zero, material);
        using LogLines log = [];
        TestEngine.Frame();
        TestEngine.Frame();
        // Two frames have used the broken variant, but Assert.Single accepts only one logged line.
        Assert.Contains("choice.glsl line 14 with Forward _BROKEN_ON", Assert.Single(log));
        Assert.Same(material.shader, Shader.Find(material.shader!.name));
        void Logs(string location, string tint)
        {
            const string OWN = "#shader Test/Own\n#include Screen\n#include Common\n#include Tint\nint own = nothing;";
            // SetPass compiles the shader without drawing anything. The function supplies the text
            // of Tint only; it returns null for Screen and Common, which are found nevertheless.
            new Material(new Shader("own.glsl", OWN, file => file == "Tint" ? tint : null)).SetPass(0);
            Assert.Contains(location, log[^1]);
        }
        Logs("own.glsl line 5 ", "");
        Logs("Tint.glsl line 2 ", "\nint tint = nothing;");
        // Faults in the # lines already throw in the constructor, unlike those in the shader's
        // code, which are logged when it is compiled.
        void Fails(string source, string message) =>
            Assert.Contains(message, Assert.Throws<ShaderException>(() => new Shader("x.glsl", source)).Message);
        Fails("#shader X\n#property _A colour", "x.glsl line 2: '#property _A colour'");
        // The number is larger than an int can hold and must be reported like any other malformed
        // line.
        Fails("#shader X\n#queue 9999999999", "x.glsl line 2: '#queue 9999999999'");
        Fails("#include Nowhere", "line 1: there is no file 'Nowhere'");
    });

    [Fact]
    public void A_default_colour_of_three_numbers_is_opaque_and_one_without_numbers_is_clear() => TestEngine.Run(() =>
    {
        Color Written(string numbers) => new Material(new Shader("x.glsl", "#shader X\n#property _Color color" + numbers)).color;
        Assert.Equal(Color.red, Written(" 1 0 0"));
        Assert.Equal(Color.clear, Written(""));
    });

    [Fact]
    public void A_renderers_own_material_is_a_copy_that_other_renderers_may_keep() => TestEngine.Run(() =>
    {
        Material shared = Unlit(RED);
        MeshRenderer a = AddCube(Vector3.zero, shared), b = AddCube(Vector3.zero, shared);
        // The first read gives the renderer its own copy, and later reads return that same copy,
        // so the shared material stays red for the other cube.
        Material own = a.material!;
        own.color = GREEN;
        Assert.Same(own, a.material);
        Assert.NotSame(own, shared);
        Assert.Same(shared, b.sharedMaterial);
        Assert.Equal(RED, (Color32)b.sharedMaterial!.color);
        // Now both renderers use the copy that was made for a. It must outlive a, but b doesn't
        // own it, so reading b.material makes another copy.
        b.materials = a.materials;
        Object.Destroy(a.sceneObject);
        TestEngine.Frame();
        Assert.True(own != null);
        Assert.Same(own, b.sharedMaterial);
        Assert.NotSame(own, b.material);
    });

    [Fact]
    public void A_renderers_own_material_keeps_no_previous_one_alive() => TestEngine.Run(() =>
    {
        WeakReference before = HandOn(AddCube(Vector3.zero, Unlit(RED)), AddCube(Vector3.zero, Unlit(RED)));
        GC.Collect();
        Assert.False(before.IsAlive);
    });

    /// <summary>
    /// Must not be inlined: a reference left in the caller's frame could keep the material alive
    /// through the collection.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static WeakReference HandOn(MeshRenderer from, MeshRenderer to)
    {
        to.material = from.material;
        var before = new WeakReference(to.sharedMaterial);
        // Reading to.material makes a new copy, because the present one was made for the other
        // renderer. After this assignment, neither renderer uses the material that the weak
        // reference watches.
        from.material = to.material;
        return before;
    }

    [Fact]
    public void An_inactive_sprite_already_has_its_material() => TestEngine.Run(() =>
    {
        AddCamera();
        var owner = new SceneObject("hidden");
        owner.SetActive(false);
        SpriteRenderer sprite = owner.AddComponent<SpriteRenderer>();
        sprite.sprite = Sprite.Create(Texture2D.white, new Rect(0, 0, 4, 4), new Vector2(0.5f, 0.5f), 4);
        // The material has to exist before the object is first activated, and the activation must
        // not replace it, or the red would be lost.
        sprite.material!.color = RED;
        owner.SetActive(true);
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
    });

    [Fact]
    public void A_copied_renderer_keeps_its_look_when_the_original_is_destroyed() => TestEngine.Run(() =>
    {
        AddCamera();
        MeshRenderer original = AddCube(Vector3.zero, Unlit(RED));
        original.material!.color = GREEN;
        Object.Instantiate(original);
        // Turns the original red only after the copying, so green proves that the copy has a
        // material independent of the original's.
        original.material.color = RED;
        Object.Destroy(original.sceneObject);
        TestEngine.Frame();
        TestEngine.Frame();
        AssertNear(GREEN, At(0, 0));
    });

    [Fact]
    public void Copies_keep_values_and_keywords_but_change_independently() => TestEngine.Run(() =>
    {
        var texture = new Texture2D(2, 2);
        var material = new Material(new Shader("choice.glsl", CHOICE))
            { renderQueue = 2001, mainTexture = texture, mainTextureScale = new Vector2(3, 4) };
        material.EnableKeyword("_SHARED_ON");
        // The shader declares neither _Steps nor a pass named Shadow, but a copy has to take over
        // such settings too.
        material.SetFloatArray("_Steps", new float[] { 1, 2 });
        material.SetShaderPassEnabled("Shadow", false);
        // Both ways of copying must give the same result. The changes at the end of the loop's
        // body are there for the check of the original afterwards.
        foreach (Material copy in (ReadOnlySpan<Material>)[new Material(material), Object.Instantiate(material)!])
        {
            Assert.Equal((2001, true), (copy.renderQueue, copy.IsKeywordEnabled("_SHARED_ON")));
            Assert.Equal((texture, new Vector2(3, 4)), (copy.mainTexture, copy.mainTextureScale));
            Assert.Equal((2, false), (copy.GetFloatArray("_Steps")!.Length, copy.GetShaderPassEnabled("Shadow")));
            copy.mainTexture = null;
            copy.DisableKeyword("_SHARED_ON");
        }
        Assert.True(material.mainTexture == texture && material.IsKeywordEnabled("_SHARED_ON"));
        float[] steps = new Material(material).GetFloatArray("_Steps")!;
        // Writing to the array obtained from a copy must not reach the original's values, so the
        // two can't share one array.
        steps[0] = 9;
        Assert.Equal([1, 2], material.GetFloatArray("_Steps")!);
    });
}
