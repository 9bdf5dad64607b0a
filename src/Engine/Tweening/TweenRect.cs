using Engine;

/// <summary>A rectangle for code that draws its own interface in every frame: tweens change it, and the code reads it.</summary>
public sealed class TweenRect(Rect rect)
{
    public Rect rect = rect;
    public Vector2 margin;
    public float alpha = 1, rotation;
    /// <summary>Set when a rotation of the rectangle calls its completion callback. Never reset automatically.</summary>
    public bool rotateFinished;

    public TweenRect() : this(default) { }
}
