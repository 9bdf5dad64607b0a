using System;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>Writes text on the map, with an object for each letter. The text is laid out in a box around this object.</summary>
[Stored]
public sealed partial class TerrainDecalText : Engine.Behaviour
{
    public enum HorizontalAlignment { Left, Center, Right }
    public enum VerticalAlignment { Top, Middle, Bottom }

    [Stored]
    public partial class CharacterInfo
    {
        /// <summary>The character's code.</summary>
        public ushort character;
        public SceneObject? template;
    }

    public string? text = "";
    /// <summary>Whether the text is written in horizontal lines instead of vertical columns.</summary>
    public bool isHorizontal = true;
    /// <summary>Width and height of a letter, and its depth.</summary>
    public float size = 1, depth = 0.5f;
    /// <summary>Size of the box in which the text is laid out.</summary>
    public float width = 1, height = 1;
    public float spacing = 0.1f;
    public HorizontalAlignment horizontalAlignment;
    public VerticalAlignment verticalAlignment = VerticalAlignment.Middle;
    public bool enableWrapping;
    public List<CharacterInfo> characters = [];

    readonly List<SceneObject> _instances = [];

    public void SetText(string? text)
    {
        this.text = text;
        Refresh();
    }

    protected override void OnEnable() => Refresh();
    protected override void OnDisable() => Clear();

    void Clear()
    {
        foreach (SceneObject letter in _instances) Destroy(letter);
        _instances.Clear();
    }

    void Refresh()
    {
        Clear();
        for (int i = 0; i < text?.Length; i++)
        {
            // If there are several templates for a letter, the last one is used. A letter without a template leaves a gap.
            CharacterInfo? info = characters.FindLast(info => info.character != 0 && info.character == text[i] && info.template != null);
            if (info is null) continue;
            SceneObject letter = Instantiate(info.template!, transform)!;
            letter.flags = ObjectFlags.NotSaved; // because it is created again from the text
            letter.transform.localPosition = GetPosition(i);
            letter.transform.localRotation = Quaternion.identity;
            letter.transform.localScale = new Vector3(size, size, depth);
            _instances.Add(letter);
        }
    }

    /// <summary>Returns the position of a letter. Horizontal lines are below each other, vertical columns are side by side.</summary>
    Vector3 GetPosition(int letter)
    {
        int perLine = text!.Length, along = (int)horizontalAlignment, across = (int)verticalAlignment;
        if (!isHorizontal) (along, across) = (across, along);
        (float length, float breadth) = isHorizontal ? (width, height) : (height, width);
        if (enableWrapping) perLine = Math.Clamp((int)((length + spacing) / (size + spacing)), 1, text.Length);
        int line = letter / perLine, lines = (text.Length + perLine - 1) / perLine;
        float first = GetCellCenter(letter % perLine, Math.Min(perLine, text.Length - line * perLine), length, along);
        float second = GetCellCenter(line, lines, breadth, across);
        return isHorizontal ? new Vector3(first, -second, 0) : new Vector3(second, -first, 0);
    }

    /// <summary>
    /// Returns the centre of a cell in a row, relative to the centre of the box. The row is aligned to the start, centre or end of the box.
    /// </summary>
    float GetCellCenter(int cell, int cells, float box, int alignment)
    {
        float row = cells * size + (cells - 1) * spacing;
        return (alignment switch { 0 => -box / 2, 1 => -row / 2, _ => box / 2 - row }) + size / 2 + cell * (size + spacing);
    }
}
