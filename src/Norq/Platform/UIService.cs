using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

enum eToastMessageLength { SHORT, LONG }

/// <summary>Shows the phone's native dialogs on top of the game, and passes the player's answers to callbacks.</summary>
[Stored]
sealed partial class UIService : Component
{
    public delegate void SingleFieldPromptCompletion(string? buttonPressed, string? input);
    public delegate void LoginPromptCompletion(string? buttonPressed, string? username, string? password);

    const string kDefaultTextForButton = "Ok";

    readonly PhoneClass? _plugin = AndroidUtils.GetInstance("ui.UiHandler");
    readonly Dictionary<string, Action<string?>> _alerts = [];

    SingleFieldPromptCompletion? _onSingleFieldPromptClosed;
    LoginPromptCompletion? _onLoginPromptClosed;

    public void ShowToast(string message, eToastMessageLength length) =>
        _plugin?.Call("showToast", message, length == eToastMessageLength.SHORT ? "SHORT" : "LONG");

    public void ShowAlertDialogWithMultipleButtons(string? title, string? message, string?[]? buttons, Action<string?>? completion)
    {
        string tag = "";
        if (completion != null) _alerts.Add(tag = AndroidUtils.NewTag(), completion);
        _plugin?.Call("showAlertDialogWithMultipleButtons", title, message, ComposeButtons(buttons), tag);
    }

    public void ShowAlertDialogWithSingleButton(string? title, string? message, string? button, Action<string?>? completion) =>
        ShowAlertDialogWithMultipleButtons(title, message, [button], completion);

    public void ShowSingleFieldPromptDialog(string? title, string? message, string? placeholder, bool useSecureText, string?[]? buttons,
        SingleFieldPromptCompletion? completion)
    {
        _onSingleFieldPromptClosed = completion;
        _plugin?.Call("showSingleFieldPromptDialog", title, message, placeholder, useSecureText, ComposeButtons(buttons));
    }

    public void ShowSingleFieldPromptDialogWithPlainText(string? title, string? message, string? placeholder, string?[]? buttons,
        SingleFieldPromptCompletion? completion) =>
        ShowSingleFieldPromptDialog(title, message, placeholder, useSecureText: false, buttons, completion);

    public void ShowSingleFieldPromptDialogWithSecuredText(string? title, string? message, string? placeholder, string?[]? buttons,
        SingleFieldPromptCompletion? completion) =>
        ShowSingleFieldPromptDialog(title, message, placeholder, useSecureText: true, buttons, completion);

    public void ShowLoginPromptDialog(string? title, string? message, string? usernamePlaceholder, string? passwordPlaceholder,
        string?[]? buttons, LoginPromptCompletion? completion)
    {
        _onLoginPromptClosed = completion;
        _plugin?.Call("showLoginPromptDialog", title, message, usernamePlaceholder, passwordPlaceholder, ComposeButtons(buttons));
    }

    public bool GetKeyboardVisible() => Window.isKeyboardShown;

    // The public methods below are called by name when the phone's native code sends a message. They must not log what the player typed.

    public void AlertDialogClosed(string json)
    {
        Dictionary<string, object?> reply = Json.ReadObject(json);
        string? button = reply.GetText("button-pressed");
        Log.Info("UI", "Alert dialog closed, ButtonPressed=" + button);
        if (_alerts.Remove(reply.GetText("caller") ?? "", out Action<string?>? completion)) completion(button);
    }

    public void SingleFieldPromptDialogClosed(string json)
    {
        Log.Info("UI", "Single field prompt was dismissed");
        if (_onSingleFieldPromptClosed == null) return;
        Dictionary<string, object?> reply = Json.ReadObject(json);
        _onSingleFieldPromptClosed(reply.GetText("button-pressed"), reply.GetText("input"));
    }

    public void LoginPromptDialogClosed(string json)
    {
        Log.Info("UI", "Login prompt was dismissed");
        if (_onLoginPromptClosed == null) return;
        Dictionary<string, object?> reply = Json.ReadObject(json);
        _onLoginPromptClosed(reply.GetText("button-pressed"), reply.GetText("username"), reply.GetText("password"));
    }

    /// <summary>There is always at least one button, because the player must be able to close the dialog.</summary>
    static string ComposeButtons(string?[]? buttons)
    {
        string?[] texts = buttons is { Length: > 0 } ? [.. buttons] : [null];
        if (string.IsNullOrEmpty(texts[0])) texts[0] = kDefaultTextForButton;
        return Json.Write(texts);
    }
}
