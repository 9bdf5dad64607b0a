namespace Engine;

/// <summary>Space at each edge of a rectangle. A class, so changes are visible to all code that uses the same object.</summary>
public class RectOffset
{
    public RectOffset() { }

    public RectOffset(int left, int right, int top, int bottom)
    {
        this.left = left;
        this.right = right;
        this.top = top;
        this.bottom = bottom;
    }

    public int left { get; set; }
    public int right { get; set; }
    public int top { get; set; }
    public int bottom { get; set; }

    public override string ToString() => $"RectOffset (l:{left} r:{right} t:{top} b:{bottom})";
}
