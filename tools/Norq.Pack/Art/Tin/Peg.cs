using Engine;

namespace Norq.Pack.Tin;

/// <summary>
/// Stands for whoever is too far away or one too many: a coat, a face and a hat of four sides each.
/// Its measure is the radius of the one it stands for.
/// </summary>
static class Peg
{
    public static (Figure, UnitData, float radius) Make()
    {
        Color32 cloth = new(255, 255, 255, 0), skin = new(233, 200, 170, 255), dark = new(40, 48, 58, 255);
        var figure = new Figure("Peg");
        figure.AddBone("Root", "", default);
        figure.Box("Root", default, new(1.3f, 1.8f, 1.1f), dark, top: 0.8f, ends: Ends.None);
        figure.Box("Root", new(0, 1.6f, 0), new(1.7f, 1.8f, 1.2f), cloth, top: 0.7f, ends: Ends.None);
        figure.Box("Root", new(0, 3.4f, 0), new(0.8f, 0.6f, 0.8f), skin, ends: Ends.None);
        figure.Box("Root", new(0, 4, 0), new(1, 1, 1), cloth, top: 0, ends: Ends.None);
        figure.AddClip(UnitData.Animation.IDLE, 0.1f, static (_, _) => default);
        return (figure, new UnitData { scale = 0.5f }, radius: 0.5f);
    }
}
