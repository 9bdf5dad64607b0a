using System.Runtime.CompilerServices;

namespace Norq.Tests;

static class FreshSettings
{
    /// <summary>
    /// Gives each test its own quality settings. Those of an earlier test would limit how many units are drawn, and change battles.
    /// </summary>
    [ModuleInitializer]
    internal static void Register() => TestEngine.starting += static () => new AdaptiveQualitySystem().OnInitialize();
}
