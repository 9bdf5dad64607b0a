using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Letters on the map, each an object of its own, laid out in a box around this one.</summary>
[Stored]
public sealed partial class TerrainDecalText : Engine.Behaviour
{
    public enum HorizontalAlignment { Left, Center, Right }
    public enum VerticalAlignment { Top, Middle, Bottom }

    [Stored]
    public partial class CharacterInfo
    {
        /// <summary>Its code.</summary>
        public ushort character;
        public SceneObject? template;
    }

    public string text = "";
    /// <summary>Along the line, or down the page.</summary>
    public bool isHorizontal = true;
    /// <summary>A letter's width and height, and its depth.</summary>
    public float size = 1, depth = 0.5f;
    /// <summary>Of the box.</summary>
    public float width = 1, height = 1;
    public float spacing = 0.1f;
    public HorizontalAlignment horizontalAlignment;
    public VerticalAlignment verticalAlignment = VerticalAlignment.Middle;
    public bool enableWrapping;
    public List<CharacterInfo> characters = [];

    public void SetText(string text) => this.text = text;
}
