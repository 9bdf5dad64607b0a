using Engine;

namespace Norq.TerrainEditor;

/// <summary>A tower with a ring around the ground that it helps.</summary>
[Stored]
public sealed partial class TerrainWonderBuffTower : TerrainUserdataBase
{
    /// <summary>The ring's object, with a <see cref="TileCircle"/>. It is hidden until a script shows it.</summary>
    public SceneObject? ctrlroot;

    /// <summary>Only while the ring is shown.</summary>
    public void ChangeColor(Color target)
    {
        if (ctrlroot == null) return;
        foreach (SpriteRenderer sprite in ctrlroot.GetComponentsInChildren<SpriteRenderer>()) sprite.color = target;
    }

    protected override void OnCreate()
    {
        if (ctrlroot == null) return;
        ctrlroot!.GetComponent<TileCircle>()!.Refresh();
        ctrlroot.SetActive(false);
    }
}
