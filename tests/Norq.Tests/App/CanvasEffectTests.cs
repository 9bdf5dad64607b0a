/*
 * Checks that LuaExtensions.SetCanvasEffect reaches every InterfaceEffect below a graphic, even on
 * inactive objects, and switches the effects off when the requested modes do nothing.
 */
using Engine;
using Engine.UI;
using UIFx;
using Xunit;

namespace Norq.Tests.App;

public class CanvasEffectTests
{
    [Fact]
    public void An_effect_is_set_in_a_whole_hierarchy_and_disabled_if_it_would_change_nothing() => TestEngine.Run(() =>
    {
        Image panel = new SceneObject("panel", typeof(Image), typeof(InterfaceEffect)).GetComponent<Image>()!;
        InterfaceEffect hidden = new SceneObject("hidden", typeof(Image), typeof(InterfaceEffect)).GetComponent<InterfaceEffect>()!;
        hidden.transform.SetParent(panel.transform, false);
        hidden.sceneObject.SetActive(false);

        LuaExtensions.SetCanvasEffect(panel, (int)EffectMode.Grayscale, 0, (int)ColorMode.Fill, 0.5f);
        Assert.True(hidden.enabled);
        Assert.Equal((EffectMode.Grayscale, 0, ColorMode.Fill, 0.5f),
            (hidden.effectMode, hidden.effectFactor, hidden.colorMode, hidden.colorFactor));
        // Both modes are 0 here, so the components are only disabled. Their former settings stay,
        // which is why Grayscale and 0.5 are still expected.
        LuaExtensions.SetCanvasEffect(panel, 0, 0, 0, 1);
        Assert.Equal((false, EffectMode.Grayscale, 0.5f), (hidden.enabled, hidden.effectMode, hidden.colorFactor));
        Assert.False(panel.GetComponent<InterfaceEffect>()!.enabled);
    });
}
