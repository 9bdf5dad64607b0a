/*
 * Connects WebView components with the single native handler that draws their pages. A view
 * registers in Create under its UniqueID, and the phone passes this ID back as the tag of each
 * message, either alone or inside a JSON object. The WebViewDid... methods look the view up with
 * Find and hand the content to its matching On... method. An entry lasts until the phone reports
 * the view as destroyed.
 */
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>Finds web views by tag and forwards the phone's messages to them. Messages for unknown views have no effect.</summary>
[Stored]
sealed partial class WebViewNative : Component
{
    const string TAG = "WebView";

    readonly Dictionary<string, WebView> _webviewCollection = [];

    /// <summary>The phone's class that draws the pages. It expects areas as fractions of the screen size.</summary>
    internal readonly PhoneClass? plugin = AndroidUtils.GetInstance("webview.WebViewHandler");

    public void Create(WebView view, Rect frame)
    {
        // Registered before the native call, so that messages sent during creation already find
        // the view.
        _webviewCollection[view.UniqueID] = view;
        Rect fractions = ToScreenFractions(frame);
        plugin?.Call("createNativeWebView", view.UniqueID, fractions.x, fractions.y, fractions.width, fractions.height);
    }

    public void SetFrame(WebView view, Rect frame)
    {
        Rect fractions = ToScreenFractions(frame);
        // The tag comes last here, but first in createNativeWebView.
        plugin?.Call("setFrame", fractions.x, fractions.y, fractions.width, fractions.height, view.UniqueID);
    }

    static Rect ToScreenFractions(Rect frame)
    {
        Vector2 screen = Platform.GetScreenSize();
        // On a screen of 1080 by 1920, the lower half (0, 960, 1080, 960) becomes (0, 0.5, 1,
        // 0.5). Sizes of -1 must have been replaced before, as WebView does.
        return new Rect(frame.x / screen.x, frame.y / screen.y, frame.width / screen.x, frame.height / screen.y);
    }

    public void WebViewDidShow(string tag) => Find(tag, "Received showing web view event.")?.OnDidShow();
    public void WebViewDidHide(string tag) => Find(tag, "Received dismissed web view event.")?.OnDidHide();

    public void WebViewDidDestroy(string tag)
    {
        if (Find(tag, "Received destroyed web view event.") is not { } view) return;
        // Taken out before the handlers run, so that further messages with this tag find nothing.
        _webviewCollection.Remove(tag);
        view.OnDidDestroy();
        // Comes last, because the handlers still receive the view. It removes the whole scene
        // object, including other components on it.
        Object.Destroy(view.sceneObject);
    }

    public void WebViewDidStartLoad(string tag) => Find(tag, "Received webpage loading started event.")?.OnDidStartLoad();

    public void WebViewDidFinishLoad(string json)
    {
        Dictionary<string, object?> reply = Json.ReadObject(json);
        Find(reply, "Received webpage loading finished event.")?.OnDidFinishLoad(reply.GetText("url"));
    }

    public void WebViewDidFailLoadWithError(string json)
    {
        Dictionary<string, object?> reply = Json.ReadObject(json);
        Find(reply, "Received webpage loading failed event.")?.OnDidFailLoad(reply.GetText("url"), reply.GetText("error"));
    }

    public void WebViewDidFinishEvaluatingJS(string json)
    {
        Dictionary<string, object?> reply = Json.ReadObject(json);
        Find(reply, "Received JavaScript execution finished event.")?.OnDidFinishScript(reply.GetText("result"));
    }

    public void WebViewDidReceiveMessage(string json)
    {
        Dictionary<string, object?> reply = Json.ReadObject(json);
        // Needs both a known view and a JSON object under "message-data"; otherwise the message is
        // dropped.
        if (Find(reply, "Received web view message event.") is { } view
            && reply.GetValueOrDefault("message-data") is Dictionary<string, object?> message)
            view.OnDidReceiveMessage(WebViewMessage.Read(message));
    }

    public void WebViewDidReceiveScriptMessage(string json)
    {
        Dictionary<string, object?> reply = Json.ReadObject(json);
        Find(reply, "Received web view script message event.")?.OnDidReceiveScriptMessage(reply.GetText("body"));
    }

    /// <summary>
    /// A missing tag is looked up as "", because a dictionary throws on a null key.
    /// </summary>
    WebView? Find(Dictionary<string, object?> reply, string logText) => Find(reply.GetText("tag") ?? "", logText);

    WebView? Find(string tag, string logText)
    {
        // Logs only for known views; otherwise the result is null and the callers' "?." skips the
        // message.
        if (_webviewCollection.TryGetValue(tag, out WebView? view)) Log.Info(TAG, logText);
        return view;
    }
}
