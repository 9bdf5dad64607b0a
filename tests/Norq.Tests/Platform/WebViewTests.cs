/*
 * Checks how web views are reused, placed and reported. Platform returns a number for each view it
 * shows, and the phone's messages carry this number as a tag, so that replies find their view. The
 * tests show views through Platform, send the phone's reports with Services.Send and compare ids,
 * recorded calls or events. A view becomes free for another page only after the phone has reported
 * it hidden, so the order of reports and frames matters throughout.
 */
using System;
using System.Collections.Generic;
using Engine;
using Norq.PlatformServices;
using Xunit;

namespace Norq.Tests.Platforms;

public class WebViewTests
{
    [Fact]
    public void A_hidden_web_view_is_reused_for_one_new_page() => Services.Run(() =>
    {
        using var phone = new PhoneCalls("webview.WebViewHandler", "loadRequest");
        // Both views are visible at the same time, so they need different ids.
        int first = Platform.ShowWebViewFrom("http://a"), second = Platform.ShowWebView("<b>", 0, 0, 10, 10);
        Assert.NotEqual(first, second);
        // The hiding is reported twice, but the view may become free only once: the next page
        // takes it, and the page after that needs another view.
        Services.Send("WebViewDidHide", first.ToString());
        Services.Send("WebViewDidHide", first.ToString());
        Assert.Equal(first, Platform.ShowWebViewFrom("http://b"));
        int third = Platform.ShowWebViewFrom("http://c");
        Assert.NotEqual(first, third);
        Services.Send("WebViewDidHide", third.ToString());
        // A destroyed view must also leave the free ones. Otherwise the next page would get the id
        // of a view that no longer exists on the phone.
        Services.Send("WebViewDidDestroy", third.ToString());
        Assert.NotEqual(third, Platform.ShowWebViewFrom("http://d"));

        // Even if the game hides a view twice, the phone must report this only once.
        // A second report could free the view when it is in use again.
        Platform.HideWebView(first);
        TestEngine.Frame();
        Platform.HideWebView(first);
        Assert.Equal(first, Platform.ShowWebView("<b>", 0, 0, 10, 10));
        // A second report, if there were one, would be delivered in this frame and free the view
        // while it is in use. The different id below shows that it was not freed.
        TestEngine.Frame();
        Assert.NotEqual(first, Platform.ShowWebView("<b>", 0, 0, 10, 10));

        using var log = new LogLines();
        // An address that is not a valid URL is logged and not sent to the phone. The four
        // recorded requests are those for a, b, c and d; pages given as HTML do not use
        // loadRequest.
        Platform.ShowWebViewFrom("no address");
        Assert.Contains("[WebView] Load request failed, please use a valid URL", log);
        Assert.Equal(4, phone.Count);
    });

    [Fact]
    public void Frames_are_sent_as_fractions_of_the_screen_from_its_upper_left_corner() => Services.Run(() =>
    {
        using var phone = new PhoneCalls("webview.WebViewHandler", "setFrame");
        var area = (RectTransform)new SceneObject("area", typeof(RectTransform)).transform;
        // The area is centred at a quarter of the screen height, counted from the bottom, and is
        // half the screen high, so it fills the lower half. Measured from the top it starts at
        // 0.5, which gives the frame 0, 0.5, 1, 0.5.
        area.sizeDelta = new Vector2(TestEngine.WIDTH, TestEngine.HEIGHT / 2);
        area.position = new Vector3(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 4, 0);
        int id = Platform.ShowWebViewFrom("http://a", area);
        // Moving changes only the position: a quarter of the width becomes 0.25, and the size
        // stays 1 by 0.5. An unknown id makes no call.
        Platform.MoveWebView(id, TestEngine.WIDTH / 4, 0);
        Platform.MoveWebView(12345, 1, 1);
        Assert.Equal([$"setFrame[0,0.5,1,0.5,'{id}']", $"setFrame[0.25,0,1,0.5,'{id}']"], phone);
    });

    [Fact]
    public void The_callbacks_of_a_page_are_called_until_it_is_hidden() => Services.Run(() =>
    {
        var events = new List<string?>();
        var area = (RectTransform)new SceneObject("area", typeof(RectTransform)).transform;
        // The replaced methods only record, so the phone sends no reports of its own and the test
        // decides when each one arrives.
        using var phone = new PhoneCalls(
            "webview.WebViewHandler", "loadRequest", "showWebViewWithTag", "hideWebViewWithTag", "evaluateJavaScriptFromString");
        // The callbacks all write to one list, so it shows the order of the events as well as
        // their texts.
        int id = Platform.ShowAdvanceWebViewFrom("http://a", area, events.Add, events.Add, events.Add, events.Add);
        Services.Send("WebViewDidStartLoad", $"{id}");
        Services.Send("WebViewDidFinishLoad", $"{{'tag': '{id}', 'url': 'u'}}");
        // A repeated report of the finished page must not call the success callback again, whereas
        // script messages are passed on as often as they come.
        Services.Send("WebViewDidFinishLoad", $"{{'tag': '{id}', 'url': 'u'}}");
        Services.Send("WebViewDidReceiveScriptMessage", $"{{'tag': '{id}', 'body': 'one'}}");
        Services.Send("WebViewDidReceiveScriptMessage", $"{{'tag': '{id}', 'body': 'two'}}");
        Platform.EvaluateWebViewJavaScript(id, "1 + 1", events.Add);
        Services.Send("WebViewDidFinishEvaluatingJS", $"{{'tag': '{id}', 'result': '2'}}");
        // From here on the page's callbacks are silent, even though the phone has not yet reported
        // the view as hidden. This is why "three" is missing from the events.
        Platform.HideWebViewAll();
        Services.Send("WebViewDidReceiveScriptMessage", $"{{'tag': '{id}', 'body': 'three'}}");
        Assert.Equal(["start_load", "success", "one", "two", "2"], events);
        Services.Send("WebViewDidHide", $"{id}");
        // The view is now known to be hidden, so this call sends nothing and a single hide request
        // remains.
        Platform.HideWebViewAll();
        Assert.Single(phone, call => call.StartsWith("hide"));
    });

    [Fact]
    public void Static_events_report_what_all_web_views_do() => Services.Run(() =>
    {
        var events = new List<string?>();
        Action<WebView> Record(string what) => view => events.Add($"{what} {view.URL}");
        Action<WebView, string?> RecordText(string what) => (_, text) => events.Add($"{what} {text}");
        // The handlers are kept in variables because each call of Record creates a new delegate,
        // and unsubscribing with another one would remove nothing.
        Action<WebView> shown = Record("shown"), started = Record("started"), finished = Record("finished");
        Action<WebView, string?> failed = RecordText("failed"), evaluated = RecordText("evaluated"), received = RecordText("received");
        WebView.DidShowEvent += shown;
        WebView.DidStartLoadEvent += started;
        WebView.DidFinishLoadEvent += finished;
        WebView.DidFailLoadWithErrorEvent += failed;
        WebView.DidFinishEvaluatingJavaScriptEvent += evaluated;
        WebView.DidReceiveScriptMessageEvent += received;
        Action<WebView, WebViewMessage> opened = (_, message) => events.Add($"{message.Host} {message.Arguments["item"]}");
        WebView.DidReceiveMessageEvent += opened;
        using var phone = new PhoneCalls("webview.WebViewHandler", "loadRequest", "showWebViewWithTag");
        int id = Platform.ShowWebViewFrom("http://a");
        // Adds the tag that leads the message to its view.
        void Send(string message, string values) => Services.Send(message, $"{{'tag': '{id}', {values}}}");
        Services.Send("WebViewDidShow", $"{id}");
        Services.Send("WebViewDidStartLoad", $"{id}");
        Send("WebViewDidFinishLoad", "'url': 'u'");
        Send("WebViewDidFailLoadWithError", "'url': 'u', 'error': 'e'");
        Send("WebViewDidFinishEvaluatingJS", "'result': '2'");
        Send("WebViewDidReceiveScriptMessage", "'body': 'b'");
        Send("WebViewDidReceiveMessage", "'message-data': {'url-scheme': 'game', 'host': 'shop', 'arguments': {'item': 7}}");
        // The view's URL is still empty when it is shown and starts loading, hence the trailing
        // spaces. It becomes u with the report of the finished page.
        Assert.Equal(["shown ", "started ", "finished u", "failed e", "evaluated 2", "received b", "shop 7"], events);
        // The events are static, so handlers left here would also record the views of later tests.
        WebView.DidShowEvent -= shown;
        WebView.DidStartLoadEvent -= started;
        WebView.DidFinishLoadEvent -= finished;
        WebView.DidFailLoadWithErrorEvent -= failed;
        WebView.DidFinishEvaluatingJavaScriptEvent -= evaluated;
        WebView.DidReceiveScriptMessageEvent -= received;
        WebView.DidReceiveMessageEvent -= opened;
    });
}
