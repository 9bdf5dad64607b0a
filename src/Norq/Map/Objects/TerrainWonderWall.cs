/*
 * Sets one of four triggers on the wall's animator and passes along the names of the two that lead
 * the opposite way.
 */
using Engine;

namespace Norq.TerrainEditor;

/// <summary>A wall that can appear and disappear.</summary>
[Stored]
public sealed partial class TerrainWonderWall : TerrainUserdataBase
{
    /// <summary>
    /// Null until OnCreate has run; earlier calls are dropped, not kept for later.
    /// </summary>
    Animator? _animator;

    public void FadeIn() => Show("fadeIn");
    public void FadeOut() => Leave("fadeOut");
    public void Hide() => Leave("hide");
    public void Idle() => Show("idle");

    protected override void OnCreate() => _animator = GetComponent<Animator>();

    void Show(string trigger)
    {
        if (_animator != null) _animator.SetTrigger(trigger, "fadeOut", "hide");
    }

    void Leave(string trigger)
    {
        if (_animator != null) _animator.SetTrigger(trigger, "fadeIn", "idle");
    }
}
