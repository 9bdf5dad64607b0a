using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// Stands in for the phone that the game was made for: answers the game's calls from this machine, its files and its player. Services that
/// only exist on phones, such as shops, analytics and customer service, answer as if they weren't installed, and nothing is sent anywhere.
/// </summary>
public static class Phone
{
    /// <summary>Before anything asks for the device or its configuration.</summary>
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

    /// <summary>Takes calls that mean nothing here.</summary>
    internal static void Ignore(this PhoneClass phone, params string[] methods)
    {
        foreach (string method in methods) phone.Do(method, _ => { });
    }
}
