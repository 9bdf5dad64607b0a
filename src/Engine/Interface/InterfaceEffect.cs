using Engine;
using Engine.UI;

namespace UIFx;

/// <summary>What happens to the tone of a graphic's picture.</summary>
public enum EffectMode { None, Grayscale, Sepia, Nega, Pixel }

/// <summary>How a graphic's colour joins its picture.</summary>
public enum ColorMode { Multiply, Fill, Add, Subtract }

/// <summary>Changes tone and colour of the graphic on its object. Graphics with and without one are still drawn together.</summary>
[Stored]
public sealed partial class InterfaceEffect : InterfaceBehaviour
{
    [Stored] EffectMode _effectMode;
    [Stored] float _effectFactor = 1, _colorFactor = 1;
    [Stored] ColorMode _colorMode;

    public EffectMode effectMode { get => _effectMode; set => Set(ref _effectMode, value); }
    /// <summary>How strong the tone is, 0 to 1.</summary>
    public float effectFactor { get => _effectFactor; set => Set(ref _effectFactor, value); }
    public ColorMode colorMode { get => _colorMode; set => Set(ref _colorMode, value); }
    /// <summary>How much the graphic's colour counts, 0 to 1.</summary>
    public float colorFactor { get => _colorFactor; set => Set(ref _colorFactor, value); }

    protected override void OnEnable() => Apply();
    protected override void OnDisable() => Show(CanvasVertex.PLAIN);

    void Set<T>(ref T setting, T value)
    {
        setting = value;
        if (isActiveAndEnabled) Apply();
    }

    void Apply() => Show(new Color32((byte)_effectMode, Part(_effectFactor), (byte)_colorMode, Part(_colorFactor)));

    void Show(Color32 effect)
    {
        if (GetComponent<Graphic>() is not { } graphic || graphic.effect.Equals(effect)) return;
        graphic.effect = effect;
        graphic.MarkVerticesDirty();
    }

    static byte Part(float value) => (byte)(Maths.Clamp01(value) * 255 + 0.5f);
}
