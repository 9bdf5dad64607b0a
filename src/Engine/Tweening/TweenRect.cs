using Engine;

/// <summary>A rectangle for code that draws its own interface in every frame: tweens change it, and the code reads it.</summary>
public sealed class TweenRect(Rect rect)
{
    public Rect rect = rect;
    public Vector2 margin;
    public float alpha = 1, rotation;
    /// <summary>Whether the last rotation has ended.</summary>
    public bool rotateFinished;

    public TweenRect() : this(default) { }
}
