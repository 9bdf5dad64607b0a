using System;
using Engine;

namespace Norq.TerrainEditor;

/// <summary>A gun on a building.</summary>
[Stored]
public sealed partial class TerrainTowerGun : Engine.Behaviour, IStoredHooks
{
    const string SPEED = "AttackSpeed";

    /// <summary>Limits of the gun's rotation and tilt, in degrees.</summary>
    public float minRotationYInLocal = -180, maxRotationYInLocal = 180, minRotationXInLocal = -90, maxRotationXInLocal;
    /// <summary>The part that rotates.</summary>
    public SceneObject? rotationRoot;
    public UnitData? unitData;
    /// <summary>Duration of a shot in seconds.</summary>
    public float attackSpeed = 0.5f;
    public SceneObject? gunPoint, deathEffect;
    public Animator? animator;

    /// <summary>Length of the animation clip for a shot, in seconds; 0 if there is no such clip, or if its speed can't be set.</summary>
    float _attackAnimationTime;

    public void SetForward(Vector3 forward)
    {
        if (rotationRoot != null) rotationRoot!.transform.forward = forward;
    }

    public void Reset() => Alive();
    public void Alive() => Show(false, "Idle", "Die");
    public void Death() => Show(true, "Die", "Idle", "Attack");

    /// <param name="animationTime">Seconds that the shot should take. 0 keeps the current speed.</param>
    public void Attack(float animationTime = 0)
    {
        if (animator == null) return;
        // Resets the trigger "Idle", which could interrupt this shot. Keeps it if the animator may need it to leave its current state.
        animator.SetTrigger("Attack", animator.Awaits("Idle") ? null : "Idle");
        if (animationTime > 0 && _attackAnimationTime > 0) animator.SetFloat(SPEED, _attackAnimationTime / animationTime);
    }

    protected override void OnCreate()
    {
        if (deathEffect != null) deathEffect!.SetActive(false);
        if (animator == null || animator!.runtimeAnimatorController is not { } machine) return;
        if (!Array.Exists(machine.parameters, static parameter => parameter.name == SPEED && parameter.kind == AnimatorParameterKind.Float))
            return;
        _attackAnimationTime = Array.Find(machine.animationClips, static clip => clip.name.Contains("Attack"))?.length ?? 0;
    }

    void IStoredHooks.BeforeStore()
    {
        minRotationYInLocal = Maths.Clamp(minRotationYInLocal, -360, maxRotationYInLocal);
        maxRotationYInLocal = Maths.Clamp(maxRotationYInLocal, minRotationYInLocal, 360);
        minRotationXInLocal = Maths.Clamp(minRotationXInLocal, -90, maxRotationXInLocal);
        maxRotationXInLocal = Maths.Clamp(maxRotationXInLocal, minRotationXInLocal, 90);
    }

    void Show(bool isDead, string trigger, params ReadOnlySpan<string?> others)
    {
        if (deathEffect != null) deathEffect.SetActive(isDead);
        if (animator != null) animator.SetTrigger(trigger, others);
    }
}
