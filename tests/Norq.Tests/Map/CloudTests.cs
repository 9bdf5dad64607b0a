/*
 * Checks the drift and fading of cloud shadows by calculation, and then their effect on a real
 * light. CloudShadowRenderer paints its masks into the light's cookie during a frame, so changes
 * are read back after TestEngine.Frame.
 */
using System;
using Engine;
using Norq.Tests.App;
using Xunit;

namespace Norq.Tests.Terrain;

public class CloudTests
{
    /// <summary>
    /// The offset counts repetitions of the texture: speed 30 for one second over a size of 4 makes
    /// 7.5, and dropping four whole ones leaves 3.5.
    /// </summary>
    [Theory]
    [InlineData(2, 90, 100, 0.5f, 0, 0.01f)]
    [InlineData(1, 0, 100, 1, 0.01f, 0)]
    [InlineData(30, 0, 4, 1, 3.5f, 0)]
    [InlineData(30, 0, 2.5f, 1, 10, 0)] // the offset wraps by whole repetitions of the texture
    [InlineData(1, 180, 100, 1, -0.01f, 0)]
    public void A_cloud_layer_drifts_with_the_wind(float speed, float direction, float size, float seconds, float x, float z)
    {
        var mask = new CloudShadowMask();
        mask.Advance(size, speed, direction, seconds);
        Assert.Equal((x, z), (MathF.Round(mask.offset.x, 4), MathF.Round(mask.offset.y, 4)));
    }

    /// <summary>
    /// The opacity rises linearly from a sun height of 10 to 20 degrees, so 15 gives one half.
    /// </summary>
    [Theory]
    [InlineData(15, 0.5f)]
    [InlineData(10, 0)]
    [InlineData(90, 1)]
    public void Shadows_fade_towards_evening(float sun, float opacity) =>
        Assert.Equal(opacity, new CloudShadowMask().GetOpacity(1, sun, 10, 10));

    [Fact]
    public void Clouds_shade_the_sun_until_they_are_disabled() => TestEngine.Run(() =>
    {
        Game.OpenResources();
        CloudShadowRenderer.GlobalOpacity = 1;
        var sun = new SceneObject("sun", typeof(Light));
        sun.transform.rotation = Quaternion.Euler(90, 0, 0);
        CloudShadowRenderer clouds = sun.AddComponent<CloudShadowRenderer>();
        (clouds.shadow, clouds.resolution) = (new CloudShadow { masks = [new CloudShadowMask { texture = Texture2D.white, coverage = 1 }] }, 8);
        TestEngine.Frame();
        Light light = sun.GetComponent<Light>()!;
        Assert.Equal(0, Shade(light));
        clouds.opacity = 0.5f;
        TestEngine.Frame();
        Assert.InRange(Shade(light), 120, 135);
        Assert.Equal(0, TestEngine.Garbage());

        CloudShadowRenderer.GlobalOpacity = 0;
        TestEngine.Frame();
        Assert.Null(light.cookie);
        CloudShadowRenderer.GlobalOpacity = 1;
        TestEngine.Frame();
        Assert.NotNull(light.cookie);
        // No frame runs in between, so disabling has to remove the cookie immediately.
        clouds.enabled = false;
        Assert.Null(light.cookie);
    });

    static int Shade(Light light)
    {
        // The cookie has 8 x 8 pixels of one byte each. Index 20 is in row 2, column 4, away from
        // the border.
        Span<byte> pixels = stackalloc byte[64];
        ((RenderTexture)light.cookie!).target.colors[0].Read(pixels);
        return pixels[20];
    }
}
