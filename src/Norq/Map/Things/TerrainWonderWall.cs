/*
 * Turns each public call into one animator trigger, using the animator that OnCreate looks up.
 */
using Engine;

namespace Norq.TerrainEditor;

/// <summary>A wall that comes and goes.</summary>
[Stored]
public sealed partial class TerrainWonderWall : TerrainUserdataBase
{
    /// <summary>
    /// Null before OnCreate or without an animator; calls then have no effect.
    /// </summary>
    Animator? _animator;

    public void FadeIn() => Trigger("fadeIn");
    public void FadeOut() => Trigger("fadeOut");
    public void Hide() => Trigger("hide");
    public void Idle() => Trigger("idle");

    protected override void OnCreate() => _animator = GetComponent<Animator>();

    void Trigger(string trigger)
    {
        if (_animator != null) _animator!.SetTrigger(trigger);
    }
}
