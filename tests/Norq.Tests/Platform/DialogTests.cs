/*
 * Opens dialogs, web pages and toasts through Platform, UIService and Toast, and operates them
 * with simulated keys and clicks. Each test runs inside Services.Run and calls Game.OpenResources
 * first. Nothing happens between frames: a test advances the program with TestEngine.Frame, finds
 * objects in the scene by name, presses buttons with Press, and compares the answers that
 * callbacks have collected. The object "_Phone" holds what is shown and disappears when nothing is
 * left.
 */
using System.Collections.Generic;
using Engine;
using Norq.Client;
using Norq.PlatformServices;
using Norq.Tests.App;
using Text;
using Xunit;

namespace Norq.Tests.Platforms;

/// <summary>Tests the dialogs, web pages and short messages that the desktop program shows on top of the game.</summary>
public class DialogTests
{
    [Fact]
    public void Each_alert_reports_only_its_own_pressed_button() => Services.Run(() =>
    {
        Game.OpenResources();
        var answers = new List<string?>();
        Platform.ShowAlertDialog("Leave?", "The <b>boats</b> are loading.", "Leave", "Stay", answers.Add);
        // An empty label becomes "Ok", and null means that there is no second button, so "Ok" is
        // alone in its row.
        Platform.ShowAlertDialog("Really?", "", "", null, text => answers.Add("second " + text));
        // A hundred lines in both title and text don't fit on the screen. Press fails if they push
        // the button out of it.
        string endless = new string('\n', 99) + "The end";
        Platform.ShowAlertDialog(endless, endless, "Enough", answers.Add);
        // The alerts are answered from the newest to the oldest, and each callback must get the
        // label of its own alert.
        Press("Enough");
        Assert.Equal(1, SceneObject.Find("Ok")!.transform.parent!.childCount);
        Press("Ok");
        Press("Stay");
        Assert.Equal(["Enough", "second Ok", "Stay"], answers);
        TestEngine.Frame();
        Assert.Null(SceneObject.Find("_Phone"));
    });

    [Fact]
    public void Players_sign_in_with_a_local_account() => Services.Run(() =>
    {
        Game.OpenResources();
        var answers = new List<string?>();
        Platform.SignIn(SocialPlatform.Google, "", answers.Add);
        TestEngine.Frame();
        // The field accepts typing without a click once a frame has passed. The space at the end
        // is trimmed from the reported name.
        TestInput.Type("Ida ");
        TestEngine.Frame();
        Press("Sign in");
        // The comparison stops before the token, whose value isn't tested.
        Assert.StartsWith("""{"PassportType":"Google","Passport":"Ida","Token":""", answers[0]);
        Assert.True(Platform.IsAuthenticated(SocialPlatform.Google));
        Platform.SignIn(SocialPlatform.PhoneNumber, "", answers.Add);
        Press("Cancel");
        // Cancelling also gives an answer, with an error in place of the name and token, so a
        // caller isn't left waiting.
        Assert.Equal("""{"PassportType":"PhoneNumber","Error":"canceled"}""", answers[1]);
        Platform.SignOut(SocialPlatform.Google, null);
        Assert.False(Platform.IsAuthenticated(SocialPlatform.Google));
    });

    [Fact]
    public void Players_type_what_a_QR_code_says() => Services.Run(() =>
    {
        Game.OpenResources();
        var answers = new List<string?>();
        Platform.ScanQRCode(answers.Add);
        TestEngine.Frame();
        TestInput.Type("boat 7");
        TestEngine.Frame();
        Press("Ok");
        // A cancelled scan answers with an empty string, not with null.
        Platform.ScanQRCode(answers.Add);
        Press("Cancel");
        Assert.Equal(["boat 7", ""], answers);
    });

    [Fact]
    public void Web_pages_stay_until_they_are_closed_and_toasts_disappear_automatically() => Services.Run(() =>
    {
        Game.OpenResources();
        int id = Platform.ShowWebViewFrom("http://example.com/news");
        Platform.OpenURL("http://127.0.0.1/"); // there is no browser in tests
        Platform.OpenURL("news");
        TestEngine.Frame();
        Assert.NotNull(SceneObject.Find("Open in browser"));
        Transform toasts = SceneObject.Find("Toasts")!.transform;
        // Each of the two OpenURL calls leaves a toast, and the toasts must be placed without
        // covering each other.
        Assert.Equal(2, toasts.childCount);
        Assert.False(((RectTransform)toasts.GetChild(0)).GetWorldRect().Overlaps(((RectTransform)toasts.GetChild(1)).GetWorldRect()));
        Press("Close");
        // The closed page's id is used again for the next page.
        Assert.Equal(id, Platform.ShowWebView("<p>The boats are back</p>", 0, 0, 200, 100));
        TestEngine.Frame(4);
        TestEngine.Frame();
        Assert.Null(SceneObject.Find("Toasts"));
        // The page is shown as plain text, without its tags.
        Assert.Equal("The boats are back", SceneObject.Find("Words/Text")!.GetComponent<RichTextUI>()!.text);
        Platform.HideWebView(id);
        TestEngine.Frame();
        Assert.Null(SceneObject.Find("_Phone"));
        Platform.ShowWebViewFrom("news"); // not a web address
        // An address that isn't one opens a page without text instead of failing.
        Assert.Equal("", SceneObject.Find("Words/Text")!.GetComponent<RichTextUI>()!.text);
    });

    /// <summary>For example, many reminders may arrive overnight while the window is minimized.</summary>
    [Fact]
    public void Many_toasts_take_turns_and_wait_while_the_window_is_minimized() => Services.Run(() =>
    {
        Game.OpenResources();
        TestInput.Minimize(true);
        TestEngine.Frame();
        for (int i = 1; i <= 12; i++) Toast.Show($"Barracks {i} are finished", isLong: true);
        // Time that passes while the window is minimized mustn't use up the toasts, or the player
        // would miss them.
        TestEngine.Frame(9);
        TestInput.Minimize(false);
        var shown = new List<int>();
        // Each pass counts the toasts on the screen and then lets enough time pass for them to go.
        // Twelve toasts appear as 5, 5 and 2, so at most five are shown together and the others
        // wait. The loop ends when the last group has gone and "Toasts" no longer exists.
        for (; SceneObject.Find("Toasts") is { } toasts; TestEngine.Frame(4))
        {
            TestEngine.Frame();
            shown.Add(toasts.transform.childCount);
            for (int i = 0; i < toasts.transform.childCount; i++)
            {
                var card = (RectTransform)toasts.transform.GetChild(i);
                // The card must be higher than its content, so that the text stays inside it.
                Assert.True(card.rect.height > ((RectTransform)card.GetChild(0)).rect.height);
            }
        }
        Assert.Equal([5, 5, 2], shown);
    });

    [Theory]
    [InlineData(false, "Ida")]
    [InlineData(true, "•••")]
    public void A_prompt_returns_the_text_that_was_entered(bool isSecret, string expected) => Services.Run(() =>
    {
        Game.OpenResources();
        string? answer = null;
        UIService service = SceneObject.Find(AndroidUtils.SERVICES)!.GetComponent<UIService>()!;
        UIService.SingleFieldPromptCompletion completion = (button, input) => answer = $"{button} {input}";
        if (isSecret) service.ShowSingleFieldPromptDialogWithSecuredText("Name", "", "yours", ["Take it"], completion);
        else service.ShowSingleFieldPromptDialogWithPlainText("Name", "", "yours", ["Take it"], completion);
        RichInputField field = SceneObject.Find("Dialog")!.GetComponentInChildren<RichInputField>()!;
        field.text = "Ida";
        TestEngine.Frame();
        // The field's text component holds what the player sees: three dots for the three letters
        // of a secret. The answer below still contains the real text.
        Assert.Equal(expected, field.textComponent!.text);
        Press("Take it");
        Assert.Equal("Take it Ida", answer);
        Assert.False(service.GetKeyboardVisible());
    });

    [Fact]
    public void A_password_is_neither_shown_nor_logged() => Services.Run(() =>
    {
        Game.OpenResources();
        // Capturing starts before the dialog opens, so it covers typing as well as the answer.
        using var log = new LogLines();
        string? answer = null;
        UIService service = SceneObject.Find(AndroidUtils.SERVICES)!.GetComponent<UIService>()!;
        // Without button labels, the dialog offers "Ok", which the answer below names.
        service.ShowLoginPromptDialog("t", "", "name", "password", null,
            (button, name, password) => answer = $"{button} {name} {password}");
        RichInputField[] fields = SceneObject.Find("Dialog")!.GetComponentsInChildren<RichInputField>();
        fields[0].text = "Ida";
        // Typed characters go to the active field, and the activation needs a frame before typing
        // starts.
        fields[1].ActivateInputField();
        TestEngine.Frame();
        TestInput.Type("hidden");
        TestEngine.Frame();
        Assert.Equal("••••••", fields[1].textComponent!.text);
        // Return confirms the dialog like a click on its button. The key stays down for two
        // frames, as it does when a person presses it.
        TestInput.Key(true, SDL.SDL_Scancode.SDL_SCANCODE_RETURN, SDL.SDL_Keycode.SDLK_RETURN);
        TestEngine.Frame();
        TestEngine.Frame();
        TestInput.Key(false, SDL.SDL_Scancode.SDL_SCANCODE_RETURN, SDL.SDL_Keycode.SDLK_RETURN);
        TestEngine.Frame();
        Assert.Equal("Ok Ida hidden", answer);
        Assert.DoesNotContain(log, line => line.Contains("hidden"));
    });

    /// <summary>Clicks the centre of a button.</summary>
    static void Press(string button)
    {
        // A dialog that was just opened needs a frame before its button can be found at its final
        // position.
        TestEngine.Frame();
        Vector2 center = ((RectTransform)SceneObject.Find(button)!.transform).GetWorldRect().center;
        // A button outside the screen couldn't be clicked by a player, so this fails with the
        // position instead of a missing answer later.
        Assert.InRange(center.y, 0, TestEngine.HEIGHT);
        TestInput.Click(center.x, center.y);
        TestEngine.Frame(); // the answer arrives in this frame
    }
}
