using Engine;

namespace Norq;

/// <summary>
/// Animates a property of the material for some time. Renderers only have the material
/// during that time, unless <see cref="Play"/> is told to keep it.
/// </summary>
[Stored]
public sealed partial class MaterialEffectPlayer : MaterialEffectBase, IReusable
{
    public float duration = 0.5f;
    /// <summary>The property's values at the start and at the end.</summary>
    public Vector2 propertyValueRange = new(0, 1);
    public string propertyName = "";

    /// <summary>Seconds left, and current value of the property. Stored, so that copies continue like the original.</summary>
    [Stored] float _timer, _value;
    /// <summary>Whether the effect repeats, and whether the renderers keep the material after the effect has ended.</summary>
    [Stored] bool _loop, _hold;

    /// <summary>Starts the effect. With <paramref name="loop"/>, an effect that is already playing doesn't restart.</summary>
    public void Play(bool loop, bool hold)
    {
        _loop = loop;
        _hold = hold;
        if (!loop) _timer = duration;
    }

    /// <param name="clear">Whether to remove the material immediately, even if <see cref="Play"/> was told to keep it.</param>
    public void Stop(bool clear)
    {
        _loop = false;
        _timer = -1;
        if (clear) Clear();
    }

    public void SetParams(Material? material, float duration, string? propertyName, Vector2 valueRange)
    {
        Replace(material);
        this.duration = duration;
        this.propertyName = propertyName ?? "";
        propertyValueRange = valueRange;
    }

    /// <summary>Copies the playback state from the template's player. If the template has none, stops the effect.</summary>
    void IReusable.Reset(Component? template, Transform copy) =>
        (_timer, _loop, _hold) = template is MaterialEffectPlayer still ? (still._timer, still._loop, still._hold) : default;

    protected override void OnEnable()
    {
        base.OnEnable();
        if (_injected) SetProperty(propertyName, _value); // in a copied object, renderers have the material, but not the property's value
    }

    protected override void OnUpdate()
    {
        if (_timer >= 0) _timer -= Time.deltaTime;
        if (_timer <= 0)
        {
            if (_loop) _timer = duration;
            if (_hold) return;
        }
        if (_timer > 0 && duration > 0)
        {
            Inject();
            _value = Maths.Lerp(propertyValueRange.x, propertyValueRange.y, 1 - _timer / duration);
            SetProperty(propertyName, _value);
        }
        else Clear();
    }
}
