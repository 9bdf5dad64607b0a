namespace Engine;

/// <summary>Gives access to the system's clipboard.</summary>
public static class GUIUtility
{
    public static string? systemCopyBuffer { get => Window.clipboard; set => Window.clipboard = value ?? ""; }
}
