using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// Replaces the phone that the game was made for: answers the game's calls with what this machine, its files and its player offer.
/// Services that aren't available here, such as analytics and customer service, are replaced by stand-ins that send nothing.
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
