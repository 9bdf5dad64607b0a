using Engine;

namespace Norq.TerrainEditor;

/// <summary>A tower whose area of effect can be shown as a ring.</summary>
[Stored]
public sealed partial class TerrainWonderBuffTower : TerrainUserdataBase
{
    /// <summary>The object that draws the ring around the tower's area, with a <see cref="TileCircle"/>. Hidden at first.</summary>
    public SceneObject? ctrlroot;

    /// <summary>Changes the colour of the ring around the tower's area. Has no effect while the ring is hidden.</summary>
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
