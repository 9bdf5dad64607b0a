using System;
using System.Text.Json;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>Alerts, prompts and short messages on top of the game.</summary>
static class PhoneDialogs
{
    public static void Install()
    {
        PhoneClass dialogs = PhoneClass.Of("ui.UiHandler");
        dialogs.Do("showToast", a => Toast.Show(a.Text(0), a.Text(1) == "LONG"));
        dialogs.Do("showAlertDialogWithMultipleButtons", a =>
        {
            string caller = a.Text(3);
            DialogPanel.Open(new Dialog(a.Text(0), a.Text(1), [], ReadButtons(a.Text(2)), (button, _) =>
                AndroidUtils.Reply("AlertDialogClosed", ("button-pressed", button), ("caller", caller))));
        });
        dialogs.Do("showSingleFieldPromptDialog", a => Ask(a.Text(0), a.Text(1), a.Text(2), a.Flag(3), ReadButtons(a.Text(4)),
            (button, text) => AndroidUtils.Reply("SingleFieldPromptDialogClosed", ("button-pressed", button), ("input", text))));
        dialogs.Do("showLoginPromptDialog", a =>
        {
            DialogField name = new(a.Text(2), false), password = new(a.Text(3), true);
            DialogPanel.Open(new Dialog(a.Text(0), a.Text(1), [name, password], ReadButtons(a.Text(4)), (button, texts) =>
                AndroidUtils.Reply("LoginPromptDialogClosed", ("button-pressed", button), ("username", texts[0]), ("password", texts[1]))));
        });
    }

    /// <summary>Asks the player for one line of text.</summary>
    public static void Ask(
        string title, string message, string placeholder, bool isSecret, string[] buttons, Action<string, string> closed) =>
        DialogPanel.Open(new Dialog(title, message, [new DialogField(placeholder, isSecret)], buttons,
            (button, texts) => closed(button, texts[0])));

    /// <summary>Buttons without a text aren't shown, as on a phone.</summary>
    static string[] ReadButtons(string json) =>
        Array.FindAll(JsonSerializer.Deserialize<string[]>(json)!, static text => !string.IsNullOrEmpty(text));
}

/// <param name="Closed">Receives the pressed button and the texts of the fields.</param>
sealed record Dialog(string Title, string Message, DialogField[] Fields, string[] Buttons, Action<string, string[]> Closed);

/// <param name="IsSecret">Whether the field shows dots instead of its text.</param>
sealed record DialogField(string Placeholder, bool IsSecret);
