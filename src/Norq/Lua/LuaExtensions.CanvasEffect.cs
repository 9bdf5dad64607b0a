using System.Collections.Generic;
using Engine;
using UIFx;

namespace Norq;

public static partial class LuaExtensions
{
    static readonly List<InterfaceEffect> s_canvasEffects = [];

    /// <summary>
    /// Sets the texture and colour effects of an object and its descendants. A factor of 0 with a colour factor of 1 disables them.
    /// </summary>
    public static void SetCanvasEffect(Component component, int mode, float factor, int colorMode, float colorFactor)
    {
        component.GetComponentsInChildren(true, s_canvasEffects);
        bool isOn = factor > 0 || colorFactor < 1;
        foreach (InterfaceEffect effect in s_canvasEffects)
        {
            effect.enabled = isOn;
            if (!isOn) continue;
            effect.colorMode = (ColorMode)colorMode;
            effect.colorFactor = colorFactor;
            effect.effectMode = (EffectMode)mode;
            effect.effectFactor = factor;
        }
        s_canvasEffects.Clear();
    }
}
