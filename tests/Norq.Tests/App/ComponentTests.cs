/*
 * Checks three components on live scene objects: a trigger that reports to Lua functions, an area
 * that scales a picture to cover it, and an image that takes over values animated on a renderer.
 * Each test changes an input, lets the engine react, and then reads the visible result.
 */
using Engine;
using Engine.UI;
using Xunit;

namespace Norq.Tests.App;

public class ComponentTests
{
    [Fact]
    public void Scripts_are_notified_of_objects_that_enter_or_leave_a_trigger() => TestEngine.Run(() =>
    {
        Game.Start();
        var gate = new SceneObject("Gate");
        gate.AddComponent<BoxCollider>().isTrigger = true;
        gate.AddComponent<CollisionWatcher>();
        var cart = new SceneObject("Cart");
        cart.AddComponent<BoxCollider>();
        // The cart begins outside the gate, so that entering it is a change that can be reported.
        cart.transform.position = new Vector3(5, 0, 0);
        Game.Run("""
            told = ''
            local watcher = Engine.SceneObject.Find('Gate'):GetComponent(Norq.CollisionWatcher)
            watcher.OnCollisionEnter = function(other) told = told .. other.name .. ' in, ' end
            watcher.OnCollisionExit = function(other) told = told .. other.name .. ' out' end
            """);
        // The second position is still inside the gate and must not cause another message. Only
        // the move to 5 leaves it.
        foreach (float x in new[] { 0.5f, 0.4f, 5 })
        {
            cart.transform.position = new Vector3(x, 0, 0);
            TestEngine.Frame();
            TestEngine.Frame();
        }
        Assert.Equal("Cart in, Cart out", Game.Run("return told"));
    });

    /// <summary>
    /// The picture measures 100 by 100, and the larger ratio wins: 400 by 800 needs max(4, 8) = 8.
    /// The smaller ratio would leave a gap.
    /// </summary>
    [Theory]
    [InlineData(400, 800, 8)]
    [InlineData(1600, 500, 16)]
    public void An_image_covers_an_area_of_any_shape_without_distortion(float width, float height, float scale) => TestEngine.Run(() =>
    {
        var area = new SceneObject("Area", typeof(RectTransform)).AddComponent<CoverArea>();
        area.picture = (RectTransform)new SceneObject("Picture", typeof(RectTransform)).transform;
        area.picture.sizeDelta = new Vector2(100, 100);
        // The area gets its size last, and this change must be enough to fit the picture, without
        // a frame in between.
        area.rectTransform.sizeDelta = new Vector2(width, height);
        Assert.Equal(new Vector3(scale, scale, 1), area.picture.localScale);
    });

    [Fact]
    public void An_image_uses_the_values_that_an_animation_sets_on_its_renderer() => TestEngine.Run(() =>
    {
        var picture = new SceneObject("Picture", typeof(Image), typeof(MeshRenderer));
        var image = picture.GetComponent<Image>()!;
        var animation = picture.AddComponent<ImageAnim>();
        animation.Property =
        [
            new() { name = "_Tint", type = "Color", enable = true },
            new() { name = "_Glow", type = "Range", enable = true },
            new() { name = "_Wave", type = "Vector", enable = false },
            new() { name = "_Shade", type = "Color", enable = true }, // not changed by this animation
        ];
        // Without a property block on the renderer, the image must keep its own colour.
        TestEngine.Frame();
        Assert.Equal(Color.white, image.color);

        var values = new PropertyBlock();
        values.SetColor("_Tint", new Color(1, 0.5f, 0, 1));
        values.SetFloat("_Glow", 0.25f);
        values.SetVector("_Wave", new Vector4(1, 2, 3, 4));
        picture.GetComponent<MeshRenderer>()!.SetPropertyBlock(values);
        TestEngine.Frame();
        Material drawn = image.materialForRendering!;
        // The colour goes to the image itself and the glow to the material used for drawing. The
        // wave stays at its default because its entry isn't enabled.
        Assert.Equal((new Color(1, 0.5f, 0, 1), 0.25f, default), (image.color, drawn.GetFloat("_Glow"), drawn.GetVector("_Wave")));
        // The values must go into a separate material, or every image that shares this one would
        // change too.
        Assert.NotSame(image.material, drawn);

        Object.DestroyNow(animation);
        TestEngine.Frame();
        // Removing the component must destroy that material as well, and the image then draws with
        // its shared one again.
        Assert.True(drawn == null);
        Assert.Same(image.material, image.materialForRendering);
    });
}
