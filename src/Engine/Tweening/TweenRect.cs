using Engine;

/// <summary>A rectangle for code that draws its interface by itself in every frame: tweens move it, the code reads it.</summary>
public sealed class TweenRect(Rect rect)
{
    public Rect rect = rect;
    public Vector2 margin;
    public float alpha = 1, rotation;
    /// <summary>Whether the last rotation has come to its end.</summary>
    public bool rotateFinished;

    public TweenRect() : this(default) { }
}
