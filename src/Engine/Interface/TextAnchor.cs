namespace Engine;

/// <summary>The nine points of a rectangle that its content can be aligned to, row by row from the top.</summary>
public enum TextAnchor { UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft, LowerCenter, LowerRight }
