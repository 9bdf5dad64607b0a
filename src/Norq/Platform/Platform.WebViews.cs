using System;
using System.Collections.Generic;
using Engine;
using Norq.PlatformServices;

namespace Norq;

// Web pages on top of the game. Hidden views are reused for later pages.
public partial class Platform
{
    readonly List<WebView> _freeWebViews = [];
    readonly Dictionary<int, WebView> _webViews = [];
    SceneObject? _webViewParent;

    /// <summary>The object that the canvases reserve for web views. Nothing uses it, because the phone draws web pages itself.</summary>
    public static Transform? webviewTransform;

    public static int ShowWebView(string? html, int x, int y, int width, int height) => ShowPage(html, new Rect(x, y, width, height));
    public static int ShowWebView(string? html, RectTransform transform) => ShowPage(html, TransformToCoords(transform));

    public static int ShowWebViewFrom(string? url)
    {
        WebView view = Instance!.GetFreeWebView();
        view.SetFullScreenFrame();
        view.ControlType = eWebviewControlType.CLOSE_BUTTON;
        return Open(view, url);
    }

    public static int ShowWebViewFrom(string? url, int x, int y, int width, int height) =>
        Open(GetViewFor(new Rect(x, y, width, height)), url);
    public static int ShowWebViewFrom(string? url, RectTransform transform) => Open(GetViewFor(TransformToCoords(transform)), url);

    public static int ShowAdvanceWebViewFrom(string? url, RectTransform transform,
        Action<string?>? startLoad, Action<string?>? loadFinish, Action<string?>? loadFail, Action<string?>? notify)
    {
        WebView view = GetViewFor(TransformToCoords(transform));
        int id = Open(view, url);
        view.SetCallbacks(startLoad, loadFinish, loadFail, notify);
        return id;
    }

    internal static WebView? GetWebView(int id) => Instance!._webViews.GetValueOrDefault(id);

    public static void MoveWebView(int id, int x, int y)
    {
        if (GetWebView(id) is { } view) view.Frame = new Rect(x, y, view.Frame.width, view.Frame.height);
    }

    public static void HideWebView(int id) => GetWebView(id)?.Hide();

    public static void HideWebViewAll()
    {
        foreach (WebView view in Instance!._webViews.Values)
            if (!Instance._freeWebViews.Contains(view)) view.Hide();
    }

    /// <summary>The callback receives the script's result.</summary>
    public static void EvaluateWebViewJavaScript(int id, string? script, Action<string?>? callback) =>
        GetWebView(id)?.EvaluateJavaScriptFromString(script, callback);

    static int ShowPage(string? html, Rect frame)
    {
        WebView view = GetViewFor(frame);
        view.LoadHTMLString(html);
        return Show(view);
    }

    static int Open(WebView view, string? url)
    {
        view.LoadRequest(url);
        return Show(view);
    }

    static int Show(WebView view)
    {
        view.Show();
        Log.Info("WebViewService", $"ShowWebView. Has {Instance!._webViews.Count} instances.");
        return view.instanceId;
    }

    static WebView GetViewFor(Rect frame)
    {
        WebView view = Instance!.GetFreeWebView();
        view.Frame = frame;
        return view;
    }

    /// <summary>Returns a hidden view, which keeps its previous settings, or creates one if none is hidden.</summary>
    WebView GetFreeWebView()
    {
        if (_freeWebViews.Count > 0)
        {
            WebView free = _freeWebViews[^1];
            _freeWebViews.RemoveAt(_freeWebViews.Count - 1);
            free.ClearCallbacks();
            return free;
        }
        if (_webViewParent == null)
        {
            _webViewParent = new SceneObject("_WebViews");
            _webViewParent.transform.SetParent(_root.transform);
        }
        var holder = new SceneObject("_WebView");
        holder.transform.SetParent(_webViewParent.transform);
        WebView view = holder.AddComponent<WebView>();
        holder.name = $"_WebView [{view.instanceId}]";
        _webViews.Add(view.instanceId, view);
        return view;
    }

    /// <summary>Makes a hidden view available for reuse. The phone may report several times that it was hidden.</summary>
    void OnWebViewHide(WebView view)
    {
        if (!_freeWebViews.Contains(view)) _freeWebViews.Add(view);
    }

    void OnWebViewDestroy(WebView view)
    {
        _freeWebViews.Remove(view);
        _webViews.Remove(view.instanceId);
    }

    /// <summary>The screen area of an interface element in whole pixels, relative to the upper left corner.</summary>
    static Rect TransformToCoords(RectTransform transform)
    {
        Rect area = transform.GetWorldRect();
        return new Rect(
            MathF.Truncate(area.x), MathF.Truncate(GetScreenSize().y - area.yMax),
            MathF.Truncate(area.width), MathF.Truncate(area.height));
    }
}
