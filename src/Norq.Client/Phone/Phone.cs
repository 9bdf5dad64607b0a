using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// Replaces the phone for which the game was made, by answering the game's calls to it.
/// Services that don't exist here, such as analytics, get stand-ins that send nothing.
/// </summary>
public static class Phone
{
    /// <summary>Installs the replacements for the phone's services. Must be called before the game uses any of them.</summary>
    public static void Install()
    {
        PhoneDevice.Install();
        PhoneFiles.Install();
        PhoneUtilities.Install();
        PhoneNotifications.Install();
        PhoneDialogs.Install();
        PhoneAccounts.Install();
        PhoneWebViews.Install();
        if (Settings.Get("answers") is { } file) ListedAnswers.Install(file);
    }

    /// <summary>Implements these methods so that they do nothing.</summary>
    internal static void Ignore(this PhoneClass phone, params string[] methods)
    {
        foreach (string method in methods) phone.Do(method, _ => { });
    }
}
