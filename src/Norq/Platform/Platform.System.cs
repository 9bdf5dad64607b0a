using System.Globalization;
using Engine;

namespace Norq;

public partial class Platform : IGlobalSystem
{
    /// <summary>Web views are shown below it.</summary>
    public static Transform? webviewTransform;

    public static Platform? Instance => Globals.Get<Platform>();

    public void OnInitialize()
    {
        var services = new SceneObject("_PlatformServices");
        Object.DontDestroyOnLoad(services);
        BehavioursLifeTime.OnPlatformAwake(services);
        CultureInfo.CurrentCulture = CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
    }

    /// <summary>Dots in what was an inch on the first phones; at least 1.</summary>
    public static float GetDevicePixelRatio() => 1;

    /// <summary>Tells the device what the game is doing.</summary>
    public static void NotifyGameMsg(string message) { }

    /// <summary>An event for all analytics channels.</summary>
    public static void LogAppEventAll(string name, string? data = null) { }
}
