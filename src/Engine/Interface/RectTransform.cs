namespace Engine;

/// <summary>The place of an interface object.</summary>
[Stored]
public partial class RectTransform : Transform;
