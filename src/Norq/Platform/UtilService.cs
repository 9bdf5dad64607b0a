/*
 * Forwards requests from the game to a native helper class of the phone and turns its replies into
 * plain C# values. Commands go straight to the plugin and are dropped when it is null, while
 * questions mostly go through Ask or AskText, which supply a neutral answer in that case. Native
 * methods are found by the string passed to the call, so those strings and the order of the
 * arguments must match the phone's class. Screen areas come back as text and are parsed by
 * ReadArea.
 */
using System.Globalization;
using Engine;

namespace Norq.PlatformServices;

/// <summary>
/// Small services of the phone and its app stores, such as logins and analytics. Without a phone, they return neutral values.
/// </summary>
[Stored]
sealed partial class UtilService : Component
{
    /// <summary>
    /// Null where no native class is available, so calls on it go through "?." or a null test.
    /// </summary>
    readonly PhoneClass? _plugin = AndroidUtils.GetInstance("utils.NativeUtils");

    protected override void OnCreate() => sceneObject.AddComponent<DeviceChange>();

    public bool SetShareData(string? key, string? value) => Ask<bool>("SetShareData", key, value);
    public string GetShareData(string? key) => AskText("GetShareData", key);

    public bool CanRequestPhoneNumber() => Ask<bool>("CanRequestPhoneNumber");
    /// <summary>
    /// Gives -1 rather than the 0 of Ask, so that a missing plugin can be told from a state 0
    /// reported by the phone.
    /// </summary>
    public int GetNetworkState() => _plugin?.Call<int>("GetNetworkState") ?? -1;
    public string GetNetworkLog() => AskText("GetNetworkLog");
    public int GetPhoneLoginSize() => Ask<int>("GetPhoneLoginSize");
    public void QuitQuickLogin() => _plugin?.Call("QuitQuickLogin");
    public void NotifyGameInit() => _plugin?.Call("NotifyGameInit");

    public void FacebookLogin() => _plugin?.Call("FacebookLogin");
    public void FacebookLogout() => _plugin?.Call("FacebookLogout");
    public bool FacebookIsAuthenticated() => Ask<bool>("FacebookIsAuthenticated");
    public bool IsWxAppInstalled() => Ask<bool>("IsWxAppInstalled");
    public void WechatLogin() => _plugin?.Call("WechatLogin");
    public void WechatCloudLogin() => _plugin?.Call("WechatCloudLogin");

    public void LogAppEvent(string? key, string? text, string? info) => _plugin?.Call("LogAppEvent", key, text, info);
    public void LogCustomEvent(string? key) => _plugin?.Call("LogCustomEvent", key);
    public void LogToutiaoEvent(string? name, string? content) => _plugin?.Call("LogToutiaoEvent", name, content);
    public void TrackPurchase(string? orderId, string? paymentType, string? productId, string? currency, float price) =>
        _plugin?.Call("TrackPurchase", orderId, paymentType, productId, currency, price);
    public void TrackCNYPurchase(string? productId, string? currency, float price) =>
        _plugin?.Call("TrackCNYPurchase", productId, currency, price);
    public void TrackGDTPurchase(string? uniqueKey, string? userId, string? productId, string? currency, float price) =>
        _plugin?.Call("TrackGDTPurchase", uniqueKey, userId, productId, currency, price);
    /// <summary>
    /// Hands the token back unchanged without a plugin. Unlike with AskText, a null from the plugin
    /// is passed on to the caller.
    /// </summary>
    public string? CustomAdjustClueToken(string? token) => _plugin == null ? token : _plugin.Call<string>("CustomAdjustClueToken", token);

    /// <summary>Returns the usable part of the screen as corrected by the phone, or the given area if there is no correction.</summary>
    public Rect CustomAdjustSafeArea(Rect area) => ReadArea(AskText("CustomAdjustSafeArea", area.x, area.y, area.width, area.height), area);
    /// <summary>Returns the part of the screen that the phone reports as unusable; empty if there is none.</summary>
    public Rect CustomDisabledArea() => ReadArea(AskText("CustomDisabledArea"), default);

    public string GetClipboardText() => AskText("GetClipboardText");
    public void SetClipboardText(string? text) => _plugin?.Call("SetClipboardText", text);

    /// <summary>
    /// Counts as granted without a plugin, whereas a question asked through Ask would give false.
    /// </summary>
    public bool CheckExternalStoragePermission() => _plugin?.Call<bool>("CheckExternalStoragePermission") ?? true;
    public void OpenPermissionSetting() => _plugin?.Call("OpenPermissionSetting");
    public void RequestPermissions() => _plugin?.Call("RequestPermissions");

    public void StartCheckUserConsent()
    {
        // Without a plugin no native check can run, so consent is marked as complete at once.
        if (_plugin == null) Platform.MarkCompleteUserConsent();
        else _plugin.Call("StartCheckUserConsent");
    }

    public void ScanQRCode() => _plugin?.Call("ScanQRCode");
    public bool IsInAppReviewAvailable() => Ask<bool>("IsInAppReviewAvaliable");
    public void ShowAppReview() => _plugin?.Call("ShowAppReview");
    public void SendDeviceToken(string token) => _plugin?.Call("SendDeviceToken", token);

    /// <summary>
    /// The default is false for bool, 0 for int and null for string.
    /// </summary>
    T? Ask<T>(string method, params object?[] arguments) => _plugin == null ? default : _plugin.Call<T>(method, arguments);
    /// <summary>
    /// Null becomes "" both for a missing plugin and for a null reply, so callers can split or
    /// compare the text without a test.
    /// </summary>
    string AskText(string method, params object?[] arguments) => Ask<string>(method, arguments) ?? "";

    /// <summary>Parses the text "x_y_width_height". Returns <paramref name="otherwise"/> if the text has fewer than four parts.</summary>
    static Rect ReadArea(string text, Rect otherwise)
    {
        // The text "0_50_1080_2000" gives x 0, y 50, width 1080 and height 2000. An empty reply
        // splits into a single part and so yields the fallback; parts after the fourth are
        // ignored.
        string[] parts = text.Split('_');
        return parts.Length < 4 ? otherwise : new Rect(Number(parts[0]), Number(parts[1]), Number(parts[2]), Number(parts[3]));
        // The invariant culture reads "0.5" alike on phones whose language writes a decimal comma.
        // A part that isn't a number throws a FormatException.
        static float Number(string part) => float.Parse(part, CultureInfo.InvariantCulture);
    }
}
