namespace Engine;

/// <summary>Scripts refer to this type by name. It has no members.</summary>
public static class Application;
