/*
 * Drives one native web view per component and reports what happens in it. OnCreate takes the
 * instance ID as the view's tag, registers with WebViewNative and then sends the initial settings;
 * later commands go to the plugin with that tag. Replies return through WebViewNative, which calls
 * the internal On... methods. For loads and scripts these run the view's own callback, write a log
 * line and then raise a static event. Load and script callbacks are used once, whereas the events
 * are raised every time.
 */
using System;
using Engine;

namespace Norq.PlatformServices;

enum eWebviewControlType { NO_CONTROLS, CLOSE_BUTTON, TOOLBAR }

/// <summary>Shows web pages on top of the game, in a native web view of the phone.</summary>
sealed class WebView : Component
{
    const string TAG = "WebView";

    /// <summary>
    /// Static, so a handler hears of all web views and tells them apart by the first argument. It
    /// stays subscribed after a view is gone until it is removed.
    /// </summary>
    public static event Action<WebView>? DidShowEvent, DidHideEvent, DidDestroyEvent, DidStartLoadEvent, DidFinishLoadEvent;
    public static event Action<WebView, string?>? DidFailLoadWithErrorEvent;
    public static event Action<WebView, string?>? DidFinishEvaluatingJavaScriptEvent, DidReceiveScriptMessageEvent;
    public static event Action<WebView, WebViewMessage>? DidReceiveMessageEvent;

    /// <summary>Tags of the view's callbacks, as returned by <see cref="Platform.CacheCallback"/>; empty for none.</summary>
    string _startLoad = "", _finishLoad = "", _loadError = "", _script = "", _jsNotify = "";
    Rect _frame = new(0, 0, -1, -1);

    /// <summary>
    /// Key of this view in WebViewNative and its tag in native calls. Empty until OnCreate has run.
    /// </summary>
    public string UniqueID { get; private set; } = "";
    /// <summary>The page's address, as last reported by the phone.</summary>
    public string? URL { get; private set; }

    /// <summary>
    /// Looked up at each use; null without a platform instance, in which case commands have no
    /// effect.
    /// </summary>
    static WebViewNative? Native => Platform.Instance?.WebViewNative;

    protected override void OnCreate()
    {
        // The tag has to exist before Create, which registers the view under it and names the
        // native view by it.
        UniqueID = instanceId.ToString(System.Globalization.CultureInfo.InvariantCulture);
        _frame = FillScreen(_frame);
        // The settings below address the native view by its tag, so it has to be created before
        // they are sent.
        Native?.Create(this, _frame);
        CanHide = true;
        CanBounce = true;
        ControlType = eWebviewControlType.NO_CONTROLS;
        ShowSpinnerOnLoad = false;
        AutoShowOnLoadFinish = false;
        ScalesPageToFit = true;
        BackgroundColor = default;
    }

    /// <summary>In pixels, relative to the upper left corner. A width or height of -1 stands for that of the screen.</summary>
    public Rect Frame
    {
        get => _frame;
        set
        {
            // Sizes of -1 are replaced before storing, so the getter returns real pixels. The
            // result is fixed at this moment: after a change of screen size, the frame has to be
            // assigned again.
            _frame = FillScreen(value);
            Native?.SetFrame(this, _frame);
        }
    }

    /// <summary>
    /// This and the next settings can only be written: the value goes to the phone and isn't kept
    /// here.
    /// </summary>
    public bool CanHide { set => Call("setCanHide", value, UniqueID); }
    public bool CanBounce { set => Call("setCanBounce", value, UniqueID); }
    public bool ShowSpinnerOnLoad { set => Call("setShowLoadingSpinner", value, UniqueID); }
    public bool AutoShowOnLoadFinish { set => Call("setAutoShowWhenLoadComplete", value, UniqueID); }
    public bool ScalesPageToFit { set => Call("setScalesPageToFit", value, UniqueID); }
    public Color BackgroundColor { set => Call("setBackgroundColor", value.r, value.g, value.b, value.a, UniqueID); }
    public eWebviewControlType ControlType
    {
        set
        {
            // The phone expects its own option names, not those of the enum. NO_CONTROLS and
            // undefined values both become "NONE".
            string name = value switch
            {
                eWebviewControlType.CLOSE_BUTTON => "CLOSE_OPTION",
                eWebviewControlType.TOOLBAR => "TOOLBAR_OPTION",
                _ => "NONE",
            };
            Call("setControlType", name, UniqueID);
        }
    }

    public void SetFullScreenFrame() => Frame = new Rect(0, 0, -1, -1);
    public void Show() => Call("showWebViewWithTag", UniqueID);
    /// <summary>
    /// Only asks the phone to close the view. The scene object lives on until the phone confirms
    /// and WebViewNative.WebViewDidDestroy removes it.
    /// </summary>
    public void Destroy() => Call("destoryWebViewWithTag", UniqueID);
    public void Reload() => Call("reloadWebViewWithTag", UniqueID);
    public void StopLoading() => Call("stopLoadingWebViewWithTag", UniqueID);
    /// <summary>
    /// Sends no tag, so unlike its neighbours this request doesn't name a particular view.
    /// </summary>
    public void ClearCache() => Call("clearCache");

    public void Hide()
    {
        // Later messages of the hidden page then no longer reach the callbacks of SetCallbacks. A
        // callback waiting for a script result is kept.
        ClearCallbacks();
        Call("hideWebViewWithTag", UniqueID);
    }

    public void LoadRequest(string? url)
    {
        // Only the presence of "://" is tested, so a bare host name or a relative path is refused
        // with a log entry and the current page stays.
        if (url != null && url.Contains("://")) Call("loadRequest", url, UniqueID);
        else Log.Error(TAG, "Load request failed, please use a valid URL");
    }

    public void LoadHTMLString(string? html, string? baseURL = null)
    {
        if (string.IsNullOrEmpty(html)) Log.Error(TAG, "Failed to load HTML contents, HTMLString=" + html);
        else Call("loadHTMLString", html, baseURL, UniqueID);
    }

    /// <summary>
    /// The script is appended to the page as it is, so it must bring its own script tags. Empty
    /// HTML is passed on without the script, so that LoadHTMLString still rejects it.
    /// </summary>
    public void LoadHTMLStringWithJavaScript(string? html, string? script, string? baseURL = null) =>
        LoadHTMLString(string.IsNullOrEmpty(html) ? html : html + script, baseURL);

    public void LoadData(byte[]? bytes, string? mimeType, string? encoding, string? baseURL)
    {
        // Only null is refused; an empty array is sent with length 0.
        if (bytes == null) Log.Error(TAG, "Load data failed");
        else Call("loadData", bytes, bytes.Length, mimeType, encoding, baseURL, UniqueID);
    }

    public void AddNewURLSchemeName(string? scheme)
    {
        if (string.IsNullOrEmpty(scheme)) Log.Error(TAG, "Failed to add URL scheme");
        else Call("addNewScheme", scheme, UniqueID);
    }

    public void EvaluateJavaScriptFromString(string? script, Action<string?>? callback)
    {
        // Registered before the call, so that the callback is in place when the result arrives.
        // The view holds one script callback, so a new one replaces another that is still waiting.
        Platform.ReplaceCallback(ref _script, callback);
        Call("evaluateJavaScriptFromString", script, UniqueID);
    }

    /// <summary>Sets the callbacks for the view's current page. Earlier ones are removed without being called.</summary>
    public void SetCallbacks(Action<string?>? startLoad, Action<string?>? finishLoad, Action<string?>? loadError, Action<string?>? jsNotify)
    {
        Platform.ReplaceCallback(ref _startLoad, startLoad);
        Platform.ReplaceCallback(ref _finishLoad, finishLoad);
        Platform.ReplaceCallback(ref _loadError, loadError);
        Platform.ReplaceCallback(ref _jsNotify, jsNotify);
    }

    /// <summary>Removes the callbacks of <see cref="SetCallbacks"/>, so that they aren't called for the view's next page.</summary>
    public void ClearCallbacks() => SetCallbacks(null, null, null, null);

    internal void OnDidShow() => DidShowEvent?.Invoke(this);
    internal void OnDidHide() => DidHideEvent?.Invoke(this);
    internal void OnDidDestroy() => DidDestroyEvent?.Invoke(this);
    internal void OnDidReceiveMessage(WebViewMessage message) => DidReceiveMessageEvent?.Invoke(this, message);

    internal void OnDidStartLoad()
    {
        // Runs for the first load after SetCallbacks only, since the tag is used up;
        // DidStartLoadEvent follows on every load.
        CallOnce(ref _startLoad, "start_load");
        Log.Info("", "Webview did start loading request.");
        DidStartLoadEvent?.Invoke(this);
    }

    internal void OnDidFinishLoad(string? url)
    {
        // Stored first, so that the callback and the event handlers already read the new address.
        URL = url;
        CallOnce(ref _finishLoad, "success");
        Log.Info("", "Webview did finish loading request.");
        DidFinishLoadEvent?.Invoke(this);
    }

    internal void OnDidFailLoad(string? url, string? error)
    {
        URL = url;
        // A failed load leaves the finishLoad callback registered, so it can still run when a
        // later load succeeds.
        CallOnce(ref _loadError, error);
        Log.Info("", "Webview did fail with error: " + error);
        DidFailLoadWithErrorEvent?.Invoke(this, error);
    }

    internal void OnDidFinishScript(string? result)
    {
        CallOnce(ref _script, result);
        Log.Info("", "Webview did evaluating java script " + result);
        DidFinishEvaluatingJavaScriptEvent?.Invoke(this, result);
    }

    /// <summary>The callback stays registered, because a page may send any number of messages.</summary>
    internal void OnDidReceiveScriptMessage(string? body)
    {
        Platform.ConsumeCallback(_jsNotify, keep: true)?.Invoke(body);
        Log.Info("", "Webview did receive script message " + body);
        DidReceiveScriptMessageEvent?.Invoke(this, body);
    }

    /// <summary>Removes the callback with this tag, and calls it. Clears the tag first, because the callback may set a new tag.</summary>
    static void CallOnce(ref string tag, string? text)
    {
        Action<string?>? callback = Platform.ConsumeCallback(tag);
        tag = "";
        callback?.Invoke(text);
    }

    /// <summary>
    /// Does nothing without a platform or plugin. The arguments are matched by position, and the
    /// tag comes last where there is one.
    /// </summary>
    static void Call(string method, params object?[] arguments) => Native?.plugin?.Call(method, arguments);

    static Rect FillScreen(Rect frame)
    {
        Vector2 screen = Platform.GetScreenSize();
        // Width and height are tested separately. On a screen of 1080 by 1920, (10, 20, -1, 300)
        // becomes (10, 20, 1080, 300): the full screen width, not what is left beside x.
        return new Rect(frame.x, frame.y, frame.width == -1 ? screen.x : frame.width, frame.height == -1 ? screen.y : frame.height);
    }
}
