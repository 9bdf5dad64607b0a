using Engine;

namespace Norq.Pack.Tin;

/// <summary>
/// A simple figure that replaces units which are too far away or too many to be drawn in detail. It is scaled by their radius.
/// </summary>
static class Peg
{
    public static (Figure, UnitData, float radius) Make()
    {
        Color32 cloth = new(255, 255, 255, 0), skin = new(233, 200, 170, 255), dark = new(40, 48, 58, 255);
        var figure = new Figure("Peg");
        figure.AddBone("Root", "", default);
        figure.Box("Root", default, new(1.3f, 1.4f, 1.2f), dark, top: 0.7f, ends: Ends.None);
        figure.Box("Root", new(0, 1.2f, 0), new(1.3f, 2.1f, 0.95f), cloth, top: 1.12f);
        figure.Box("Root", new(0, 3.3f, 0), new(0.8f, 0.7f, 0.8f), skin, ends: Ends.None);
        figure.Box("Root", new(0, 4, 0), new(0.95f, 0.95f, 0.95f), cloth, top: 0.84f);
        figure.AddClip(UnitData.Animation.IDLE, 0.1f, static (_, _) => default);
        return (figure, new UnitData { scale = 0.5f }, radius: 0.5f);
    }
}
