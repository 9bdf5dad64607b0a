using Engine;
using Engine.UI;

namespace UIFx;

/// <summary>How a graphic's texture is changed.</summary>
public enum EffectMode { None, Grayscale, Sepia, Nega, Pixel }

/// <summary>How a graphic's colour is combined with its texture.</summary>
public enum ColorMode { Multiply, Fill, Add, Subtract }

/// <summary>Changes how the texture and colour of the graphic on the same object are drawn. Effects don't prevent batching.</summary>
[Stored]
public sealed partial class InterfaceEffect : InterfaceBehaviour
{
    [Stored] EffectMode _effectMode;
    [Stored] float _effectFactor = 1, _colorFactor = 1;
    [Stored] ColorMode _colorMode;

    public EffectMode effectMode { get => _effectMode; set => Set(ref _effectMode, value); }
    /// <summary>Strength of the effect on the texture, 0 to 1.</summary>
    public float effectFactor { get => _effectFactor; set => Set(ref _effectFactor, value); }
    public ColorMode colorMode { get => _colorMode; set => Set(ref _colorMode, value); }
    /// <summary>How strongly the graphic's colour changes the colours of the texture, from 0 (not at all) to 1.</summary>
    public float colorFactor { get => _colorFactor; set => Set(ref _colorFactor, value); }

    protected override void OnEnable() => Apply();
    protected override void OnDisable() => SetEffect(CanvasVertex.PLAIN);

    void Set<T>(ref T setting, T value)
    {
        setting = value;
        if (isActiveAndEnabled) Apply();
    }

    void Apply() => SetEffect(new Color32((byte)_effectMode, ToByte(_effectFactor), (byte)_colorMode, ToByte(_colorFactor)));

    void SetEffect(Color32 effect)
    {
        if (GetComponent<Graphic>() is not { } graphic || graphic.effect.Equals(effect)) return;
        graphic.effect = effect;
        graphic.MarkVerticesDirty();
    }

    static byte ToByte(float value) => (byte)(Maths.Clamp01(value) * 255 + 0.5f);
}
