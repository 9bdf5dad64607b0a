using Engine;

namespace Norq.TerrainEditor;

/// <summary>A tower with a ring around the area in which it supports units.</summary>
[Stored]
public sealed partial class TerrainWonderBuffTower : TerrainUserdataBase
{
    /// <summary>The ring's object, with a <see cref="TileCircle"/>. It is hidden until a script shows it.</summary>
    public SceneObject? ctrlroot;

    /// <summary>Changes the ring's colour. Has no effect while the ring is hidden.</summary>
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
