namespace Engine;

/// <summary>Exists because scripts refer to it by name. It has no members.</summary>
public static class Application;
