using System.Runtime.CompilerServices;

namespace Norq.Tests;

static class FreshSettings
{
    /// <summary>
    /// Gives each test new quality settings. The settings of an earlier test could limit how many units are drawn, which would also
    /// change how units avoid each other.
    /// </summary>
    [ModuleInitializer]
    internal static void Register() => TestEngine.starting += static () => new AdaptiveQualitySystem().OnInitialize();
}
