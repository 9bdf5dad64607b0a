using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Colours the land by whose influence reaches there.</summary>
[Stored]
public sealed partial class TerrainInfluenceRenderer : Engine.Behaviour
{
    static readonly HashSet<TerrainInfluenceRevealer> s_revealers = [];

    public static TerrainInfluenceRevealer CreateRevealer()
    {
        var revealer = new TerrainInfluenceRevealer();
        s_revealers.Add(revealer);
        return revealer;
    }

    public static void RemoveRevealer(TerrainInfluenceRevealer? revealer)
    {
        if (revealer is not null) s_revealers.Remove(revealer);
    }

    public void Init(TerrainRendererData data) { }
    public void Clear() { }
}

/// <summary>A disc of colour. Its owner changes it as he likes.</summary>
public sealed class TerrainInfluenceRevealer
{
    public Vector3 translation;
    public float radius;
    /// <summary>1 is green, 2 blue, 3 red, any other white.</summary>
    public int channel;
}
