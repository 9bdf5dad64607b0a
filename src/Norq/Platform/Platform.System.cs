/*
 * Sets up the platform and takes it down again. OnInitialize builds the object with the service
 * components that the static methods of Platform use, and subscribes this instance to the web view
 * events; OnRevoke ends these subscriptions. Events of the device and of notification registration
 * are connected once per process, in the static constructor, and reach the game through static
 * callbacks.
 */
using System;
using System.Collections;
using System.Globalization;
using Engine;
using Norq.PlatformServices;

namespace Norq;

// The services are components of one object, to which the phone sends its messages. This object is kept across all scenes and restarts.
public partial class Platform : IGlobalSystem
{
    SceneObject _root = null!;
    NotificationService _notification = null!;
    UtilService _util = null!;
    UIService _ui = null!;
    SocialService _social = null!;

    public static Platform? Instance => Globals.Get<Platform>();
    internal WebViewNative WebViewNative { get; private set; } = null!;

    public static Action<string?>? OnGetDeviceToken, OnRequestAdvertiseId, OnSaveScreenshot, OnScanQRCode, AppReviewCallback;
    public static Action<int>? OnOrientationChange;
    public static Action<Vector2>? OnResolutionChange;
    public static Action? OnUpdateAIHelpRedPoint;

    static Platform()
    {
        NotificationService.DidFinishRegisterForRemoteNotificationEvent += KeepDeviceToken;
        // The lambda reads the field at each event, so a callback that is assigned or replaced
        // later is still called. While it is null, the event is ignored.
        DeviceChange.OnOrientationChange += orientation => OnOrientationChange?.Invoke(orientation);
        DeviceChange.OnResolutionChange += size => OnResolutionChange?.Invoke(size);
    }

    public void OnInitialize()
    {
        _root = new SceneObject(AndroidUtils.SERVICES) { flags = ObjectFlags.NotEditable };
        Object.DontDestroyOnLoad(_root);
        _notification = _root.AddComponent<NotificationService>();
        WebViewNative = _root.AddComponent<WebViewNative>();
        _web = _root.AddComponent<WebService>();
        _util = _root.AddComponent<UtilService>();
        _ui = _root.AddComponent<UIService>();
        // The client program must have created this class with PhoneClass.Of before now, because
        // the choice isn't repeated later. Otherwise the stand-alone service is used.
        _social = PhoneClass.Find(SocialServiceAndroid.HANDLER) != null
            ? _root.AddComponent<SocialServiceAndroid>()
            : _root.AddComponent<SocialServiceStandAlone>();
        AndroidUtils.Initialize(_root);
        WebView.DidHideEvent += OnWebViewHide;
        WebView.DidDestroyEvent += OnWebViewDestroy;
        BehavioursLifeTime.OnPlatformAwake(_root);

        // Numbers and dates are formatted in the same way on all devices.
        CultureInfo.CurrentCulture = CultureInfo.CurrentUICulture = CultureInfo.InvariantCulture;
        // The line above affects just the current thread. These defaults cover threads that set no
        // culture of their own.
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.DefaultThreadCurrentUICulture = CultureInfo.InvariantCulture;
    }

    /// <summary>Closes all web pages: the restarted scripts don't know them, and the player may have no button to close them.</summary>
    public IEnumerator OnReset()
    {
        // Runs when the caller first advances the enumerator, not when OnReset is called.
        HideWebViewAll();
        yield break;
    }

    public void OnRevoke()
    {
        // These events are static and would otherwise keep calling this instance after it is
        // revoked.
        WebView.DidHideEvent -= OnWebViewHide;
        WebView.DidDestroyEvent -= OnWebViewDestroy;
    }

    static void KeepDeviceToken(string? token, string? error)
    {
        if (error != null)
        {
            Log.Warning("NotificationService", $"Failed to register remote notification. {error}");
            // An empty token overwrites the stored one and isn't sent, but OnGetDeviceToken still
            // learns of the failure.
            token = "";
        }
        Preferences.SetString(DEVICE_TOKEN, token);
        SendDeviceToken(token);
        OnGetDeviceToken?.Invoke(token);
    }
}
