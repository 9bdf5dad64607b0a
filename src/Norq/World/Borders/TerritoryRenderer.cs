using Engine;
using Norq.Utils;

namespace Norq.Orvane;

/// <summary>Outlines territories, each a set of square cells, with the lines of the <see cref="TemplateList"/> beside it.</summary>
[Stored]
public sealed partial class TerritoryRenderer : Engine.Behaviour
{
    /// <summary>The line's number in the list.</summary>
    public enum ETerritoryStyle { FullLine, BrokenLine }

    /// <summary>Tells handles of territories from others.</summary>
    public readonly struct Territory;

    public Handle<Territory> Add(Color color, ETerritoryStyle style) => default;
    public Handle<Territory> Add(Color color, ETerritoryStyle style, int posX, int posY) => default;
    public bool AddArea(Handle<Territory> handle, int posX, int posY) => false;
    public bool RemoveArea(Handle<Territory> handle, int posX, int posY) => false;
    public bool Remove(Handle<Territory> handle) => false;
    public bool ChangeColor(Handle<Territory> handle, Color color) => false;
    public TerritoryRenderer SetLineWidth(float width) => this;
    /// <summary>A cell's, in units.</summary>
    public TerritoryRenderer SetSizePerArea(int width, int height) => this;
    public void Dispose() { }
}
