namespace Engine;

/// <summary>A name that scripts know; it offers nothing.</summary>
public static class Application;
