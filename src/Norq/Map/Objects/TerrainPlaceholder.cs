using Engine;

namespace Norq.TerrainEditor;

/// <summary>Shows the state of a <see cref="PlaceholderUnit"/> on the scene object that the unit stands for.</summary>
[Stored]
public sealed partial class TerrainPlaceholder : Engine.Behaviour
{
    public SceneObject? deathEffect;
    public Animator? animator;
    /// <summary>Names of the animator's triggers. Empty names are ignored.</summary>
    public string? die = "Die", idle = "Idle", attack = "Attack";

    public void Alive() => Show(false, idle);
    public void Death() => Show(true, die);
    public void Attack() => Trigger(attack);

    protected override void OnCreate()
    {
        if (animator == null) animator = GetComponentInChildren<Animator>();
    }

    void Show(bool isDead, string? trigger)
    {
        if (deathEffect != null) deathEffect.SetActive(isDead);
        Trigger(trigger);
    }

    void Trigger(string? trigger)
    {
        if (animator != null && !string.IsNullOrEmpty(trigger)) animator.SetTrigger(trigger, die, idle, attack);
    }
}
