using System;
using System.Collections.Generic;
using Engine;
using Norq.PlatformServices;
using Xunit;

namespace Norq.Tests.Platforms;

public class WebViewTests
{
    [Fact]
    public void A_hidden_view_shows_the_next_page_and_only_one() => Services.Run(() =>
    {
        using var phone = new PhoneCalls("webview.WebViewHandler", "loadRequest");
        int first = Platform.ShowWebViewFrom("http://a"), second = Platform.ShowWebView("<b>", 0, 0, 10, 10);
        Assert.NotEqual(first, second);
        Services.Say("WebViewDidHide", first.ToString());
        Services.Say("WebViewDidHide", first.ToString());
        Assert.Equal(first, Platform.ShowWebViewFrom("http://b"));
        int third = Platform.ShowWebViewFrom("http://c");
        Assert.NotEqual(first, third);
        Services.Say("WebViewDidHide", third.ToString());
        Services.Say("WebViewDidDestroy", third.ToString());
        Assert.NotEqual(third, Platform.ShowWebViewFrom("http://d"));

        // The view is hidden twice, and is in use again before the second notification arrives.
        Platform.HideWebView(first);
        TestEngine.Frame();
        Platform.HideWebView(first);
        Assert.Equal(first, Platform.ShowWebView("<b>", 0, 0, 10, 10));
        TestEngine.Frame();
        Assert.NotEqual(first, Platform.ShowWebView("<b>", 0, 0, 10, 10));

        using var log = new LogLines();
        Platform.ShowWebViewFrom("no address");
        Assert.Contains("[WebView] Load request failed, please use a valid URL", log);
        Assert.Equal(4, phone.Count);
    });

    [Fact]
    public void Frames_go_out_as_parts_of_the_screen_from_its_upper_left_corner() => Services.Run(() =>
    {
        using var phone = new PhoneCalls("webview.WebViewHandler", "setFrame");
        var place = (RectTransform)new SceneObject("place", typeof(RectTransform)).transform;
        place.sizeDelta = new Vector2(TestEngine.WIDTH, TestEngine.HEIGHT / 2);
        place.position = new Vector3(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 4, 0);
        int id = Platform.ShowWebViewFrom("http://a", place);
        Platform.MoveWebView(id, TestEngine.WIDTH / 4, 0);
        Platform.MoveWebView(12345, 1, 1);
        Assert.Equal([$"setFrame[0,0.5,1,0.5,'{id}']", $"setFrame[0.25,0,1,0.5,'{id}']"], phone);
    });

    [Fact]
    public void A_page_tells_its_followers_until_it_is_hidden() => Services.Run(() =>
    {
        var heard = new List<string?>();
        var place = (RectTransform)new SceneObject("place", typeof(RectTransform)).transform;
        using var phone = new PhoneCalls(
            "webview.WebViewHandler", "loadRequest", "showWebViewWithTag", "hideWebViewWithTag", "evaluateJavaScriptFromString");
        int id = Platform.ShowAdvanceWebViewFrom("http://a", place, heard.Add, heard.Add, heard.Add, heard.Add);
        Services.Say("WebViewDidStartLoad", $"{id}");
        Services.Say("WebViewDidFinishLoad", $"{{'tag': '{id}', 'url': 'u'}}");
        Services.Say("WebViewDidFinishLoad", $"{{'tag': '{id}', 'url': 'u'}}");
        Services.Say("WebViewDidReceiveScriptMessage", $"{{'tag': '{id}', 'body': 'one'}}");
        Services.Say("WebViewDidReceiveScriptMessage", $"{{'tag': '{id}', 'body': 'two'}}");
        Platform.EvaluateWebViewJavaScript(id, "1 + 1", heard.Add);
        Services.Say("WebViewDidFinishEvaluatingJS", $"{{'tag': '{id}', 'result': '2'}}");
        Platform.HideWebViewAll();
        Services.Say("WebViewDidReceiveScriptMessage", $"{{'tag': '{id}', 'body': 'three'}}");
        Assert.Equal(["start_load", "success", "one", "two", "2"], heard);
        Services.Say("WebViewDidHide", $"{id}");
        Platform.HideWebViewAll();
        Assert.Single(phone, call => call.StartsWith("hide"));
    });

    [Fact]
    public void Everybody_can_hear_what_views_do() => Services.Run(() =>
    {
        var heard = new List<string?>();
        Action<WebView> Note(string what) => view => heard.Add($"{what} {view.URL}");
        Action<WebView, string?> NoteText(string what) => (_, text) => heard.Add($"{what} {text}");
        Action<WebView> shown = Note("shown"), started = Note("started"), finished = Note("finished");
        Action<WebView, string?> failed = NoteText("failed"), evaluated = NoteText("evaluated"), received = NoteText("received");
        WebView.DidShowEvent += shown;
        WebView.DidStartLoadEvent += started;
        WebView.DidFinishLoadEvent += finished;
        WebView.DidFailLoadWithErrorEvent += failed;
        WebView.DidFinishEvaluatingJavaScriptEvent += evaluated;
        WebView.DidReceiveScriptMessageEvent += received;
        using var phone = new PhoneCalls("webview.WebViewHandler", "loadRequest", "showWebViewWithTag");
        int id = Platform.ShowWebViewFrom("http://a");
        void Say(string message, string values) => Services.Say(message, $"{{'tag': '{id}', {values}}}");
        Services.Say("WebViewDidShow", $"{id}");
        Services.Say("WebViewDidStartLoad", $"{id}");
        Say("WebViewDidFinishLoad", "'url': 'u'");
        Say("WebViewDidFailLoadWithError", "'url': 'u', 'error': 'e'");
        Say("WebViewDidFinishEvaluatingJS", "'result': '2'");
        Say("WebViewDidReceiveScriptMessage", "'body': 'b'");
        Assert.Equal(["shown ", "started ", "finished u", "failed e", "evaluated 2", "received b"], heard);
        WebView.DidShowEvent -= shown;
        WebView.DidStartLoadEvent -= started;
        WebView.DidFinishLoadEvent -= finished;
        WebView.DidFailLoadWithErrorEvent -= failed;
        WebView.DidFinishEvaluatingJavaScriptEvent -= evaluated;
        WebView.DidReceiveScriptMessageEvent -= received;
    });
}
