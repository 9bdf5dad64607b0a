using Engine;

namespace Norq;

/// <summary>Changes a value of the material for a while, and lays it on only as long.</summary>
[Stored]
public sealed partial class MaterialEffectPlayer : MaterialEffectBase, IReusable
{
    public float duration = 0.5f;
    /// <summary>At its beginning and at its end.</summary>
    public Vector2 propertyValueRange = new(0, 1);
    public string propertyName = "";

    /// <summary>Seconds that are left, and what is seen. Copies go on as the original does.</summary>
    [Stored] float _timer, _value;
    /// <summary>Again and again; and whether the last value stays.</summary>
    [Stored] bool _loop, _hold;

    /// <summary>With a loop the running time goes on.</summary>
    public void Play(bool loop, bool hold)
    {
        (_loop, _hold) = (loop, hold);
        if (!loop) _timer = duration;
    }

    /// <param name="clear">At once, also what was to stay.</param>
    public void Stop(bool clear)
    {
        _loop = false;
        _timer = -1;
        if (clear) Clear();
    }

    public void SetParams(Material? material, float duration, string? propertyName, Vector2 valueRange)
    {
        Replace(material);
        (this.duration, this.propertyName, propertyValueRange) = (duration, propertyName ?? "", valueRange);
    }

    /// <summary>Plays only what the template's does, if that has one.</summary>
    void IReusable.Renew(Component? template, Transform copy) =>
        (_timer, _loop, _hold) = template is MaterialEffectPlayer still ? (still._timer, still._loop, still._hold) : default;

    protected override void OnEnable()
    {
        base.OnEnable();
        if (_injected) SetProperty(propertyName, _value); // a copy's renderers have the material alone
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
