/*
 * Checks when effect components on an image write to its material, when they replace that
 * material, and when the image falls back to its own. Add destroys shaders with the effect's name
 * before it builds the image, so a test that uses it starts without a shader. The test then makes
 * a tiny shader from BODY and reads the outcome through materialForRendering. Some changes arrive
 * with the next frame and others must be there at once, so the positions of the Frame calls are
 * part of what is tested.
 */
using Engine;
using Engine.UI;
using Xunit;

namespace Norq.Tests.UI;

/// <summary>Tests effects on images, with very simple shaders.</summary>
public class UberEffectTests
{
    /// <summary>
    /// The blank first line makes the text start with a line break, so it can directly follow a
    /// "#shader" or "#keyword" line. A test below replaces the canvasColor call by its exact text,
    /// so both must change together.
    /// </summary>
    const string BODY = """

        #include CanvasSurface
        #ifdef FRAGMENT
        void main() { color = canvasColor(canvasTexel(uv)); }
        #endif
        """;

    /// <param name="shader">Name of the effect's shader. Shaders with this name that earlier tests have loaded are destroyed.</param>
    static Image Add<T>(string shader) where T : Component
    {
        while (Shader.Find(shader) is { } other) Object.DestroyNow(other);
        return new SceneObject("image", typeof(Image), typeof(T)).GetComponent<Image>()!;
    }

    [Fact]
    public void Changed_properties_and_keywords_are_written_to_the_same_material() => TestEngine.Run(() =>
    {
        Image image = Add<UIUberEffects>("Hidden/UI/UberEffects");
        UIUberEffects effects = image.GetComponent<UIUberEffects>()!;
        using (var log = new LogLines())
        {
            // Without its shader the effect must leave the image with its own material and log the
            // missing name.
            Assert.Same(image.material, image.materialForRendering);
            Assert.Contains("can not find shader Hidden/UI/UberEffects", log[0]);
        }
        effects.shader = new Shader("Uber",
            "#shader Hidden/UI/UberEffects\n#keyword UI_UBER_EFFECTS_GLITCH_NONE UI_UBER_EFFECTS_GLITCH_DIR" + BODY);
        image.MarkMaterialDirty();
        Material drawn = image.materialForRendering!;
        // The keyword is set as soon as the material exists, but the property is still 0 until a
        // frame has passed. The 0.5 after that frame is the component's initial value.
        Assert.Equal((0f, true), (drawn.GetFloat("_UberDissolve"), drawn.IsKeywordEnabled("UI_UBER_EFFECTS_GLITCH_NONE")));
        TestEngine.Frame();
        Assert.Equal(0.5f, drawn.GetFloat("_UberDissolve"));
        drawn.SetFloat("_UberDissolve", 9); // stays until the effect writes this property again
        // This differs from 0.5 by about 0.0000001, which counts as unchanged, so the 9 survives
        // the next frame. The later step to 0.51 is large enough to be written.
        effects.Dissolve = 0.5000001f;
        effects.UseGlitch = UIUberEffects.GlitchMode.DIR;
        TestEngine.Frame();
        Assert.Equal((9f, 2f, false, true), (drawn.GetFloat("_UberDissolve"), drawn.GetFloat("UI_UBER_EFFECTS_GLITCH"),
            drawn.IsKeywordEnabled("UI_UBER_EFFECTS_GLITCH_NONE"), drawn.IsKeywordEnabled("UI_UBER_EFFECTS_GLITCH_DIR")));
        effects.Dissolve = 0.51f;
        TestEngine.Frame();
        Assert.Equal((0.51f, drawn), (drawn.GetFloat("_UberDissolve"), image.materialForRendering));
        // A copied image must have the effect's values in its first frame already.
        Image next = Object.Instantiate(image)!;
        TestEngine.Frame();
        Assert.Equal(0.51f, next.materialForRendering!.GetFloat("_UberDissolve"));
        effects.enabled = false;
        Assert.Same(image.material, image.materialForRendering);
    });

    [Fact]
    public void An_effect_on_a_visible_image_shows_in_the_next_frame() => TestEngine.Run(() =>
    {
        // The shader draws the dissolve value as red, so a value of 1 must give a pixel of (255,
        // 0, 0).
        var shader = new Shader("Uber", "#shader Hidden/UI/UberEffects\nuniform float _UberDissolve;"
            + BODY.Replace("canvasColor(canvasTexel(uv))", "vec4(_UberDissolve, 0, 0, 1)"));
        Image image = new SceneObject("image", typeof(Image)).GetComponent<Image>()!;
        image.transform.SetParent(new SceneObject("canvas", typeof(Canvas)).transform, false);
        // The image is drawn once without the effect. Nothing here calls MarkMaterialDirty
        // afterwards, so adding the effect must itself bring in the new material.
        TestEngine.Frame();
        UIUberEffects effects = image.sceneObject.AddComponent<UIUberEffects>();
        (effects.shader, effects.Dissolve) = (shader, 1);
        TestEngine.Frame();
        Assert.Equal(new Color32(255, 0, 0, 255), TestEngine.Pixel(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2));
    });

    [Fact]
    public void Only_a_changed_keyword_creates_a_new_material() => TestEngine.Run(() =>
    {
        Image image = Add<UIUberEffectsModifier>("Norq/UI/UberEffects");
        UIUberEffectsModifier effects = image.GetComponent<UIUberEffectsModifier>()!;
        Assert.Same(image.material, image.materialForRendering);
        var shader = new Shader("Uber", "#shader Norq/UI/UberEffects\n#keyword _USE_DISSOLVE_ON" + BODY);
        image.MarkMaterialDirty();
        Material first = image.materialForRendering!;
        Assert.Equal(("UIUberEffects (Modifier)", 15699857), (first.name, effects.ComputeKeywordHash()));

        // A channel of 0.49 reaches the shader as the whole number 0. The mask is switched by a
        // float property and not by a keyword, so the material can stay.
        effects.mainChannel = 0.49f;
        effects.maskTexture = new Texture2D(1, 1);
        (effects.useMask, effects.maskPower) = (true, 3);
        TestEngine.Frame();
        Assert.Same(first, image.materialForRendering);
        Assert.Equal((0f, 1f), (first.GetFloat("_MainTexRGB"), first.GetFloat("_UseMask01")));
        Assert.Equal((3f, effects.maskTexture), (first.GetFloat("_Mask1Power"), first.GetTexture("_Mask1")));

        effects.useDissolve = true;
        TestEngine.Frame();
        Material second = image.materialForRendering!;
        TestEngine.Frame();
        // The variable still refers to an object, so "first == null" holds because the engine's
        // comparison treats destroyed objects as null. The replaced material must not be left
        // behind.
        Assert.True(second != first && first == null && second.IsKeywordEnabled("_USE_DISSOLVE_ON"));
        Assert.Equal(15699888, effects.ComputeKeywordHash());
        // The hash follows the fields at once, without a frame. Dissolve raised it by 31, and
        // these three flags together add 30753.
        effects.useMainTex2 = effects.useDisturbance = effects.useVertexOffset = true;
        Assert.Equal(15730641, effects.ComputeKeywordHash());
        Object.DestroyNow(shader);
    });
}
