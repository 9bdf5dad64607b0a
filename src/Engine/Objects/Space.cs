namespace Engine;

/// <summary>The axes that a movement or rotation refers to: those of the world or of the object itself.</summary>
public enum Space { World, Self }
