namespace Engine;

/// <summary>The text that was copied last, here or in another program.</summary>
public static class GUIUtility
{
    public static string? systemCopyBuffer { get => Window.clipboard; set => Window.clipboard = value ?? ""; }
}
