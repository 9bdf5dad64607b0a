using Engine;
using Engine.UI;

namespace Norq;

// Buttons for help and repair, which appear after a few taps on the screen, and a footer for the language "cn".
public partial class Framework
{
    public sealed partial class PreludeCanvas
    {
        const float HELP_TIMES = 4;
        const int HELP_CLICKS = 3;

        CanvasGroup _help = null!;
        SceneObject _redPoint = null!;
        /// <summary>
        /// Seconds until the help buttons are hidden; 0 while they are hidden. After HELP_CLICKS taps, this restarts in every frame, so the
        /// buttons stay visible.
        /// </summary>
        float _helpTimes;
        int _helpClickTimes;
        bool _helpVisible;

        public void OnUpdateAIHelpRedPoint() => _redPoint.SetActive(Preferences.GetInt("AIHELP_UNREAD_MSG_NUM") > 0);

        void FindHelp()
        {
            _help = FindRequired<CanvasGroup>("top/help");
            _redPoint = FindRequired("top/help/btn_info/red_point").sceneObject;
            _redPoint.SetActive(false);
            _help.alpha = 0;
            _help.blocksRaycasts = false;
            _help.sceneObject.SetActive(false);
            SetBtnClick(FindRequired<Button>("top/help/btn_info"), ShowHelp);
            SetBtnClick(FindRequired<Button>("top/help/btn_repair"), OfferRepair);
        }

        void FindFooter()
        {
            _cn = FindRequired("visuals/logo/bottom/cn").sceneObject;
            _cn.SetActive(Envs.Lan == "cn");
            SetLink(FindRequired<Button>("visuals/logo/bottom/cn/text/btn_number"), Settings.Get("registrationPage"));
            SetBtnClick(FindRequired<Button>("visuals/logo/bottom/cn/btn_cadpa"),
                () => ShowInfo(Text("LC_CADPA_TITLE"), Text("LC_CADPA_DESC"), () => _info.SetActive(false)));
        }

        void AdvanceHelp()
        {
            if (Input.GetMouseButtonUp(0)) _helpClickTimes++;
            _helpTimes = _helpClickTimes >= HELP_CLICKS ? HELP_TIMES : System.Math.Max(_helpTimes - Time.unscaledDeltaTime, 0);
            if (_helpTimes > 0 == _helpVisible) return;
            _help.blocksRaycasts = _helpVisible = !_helpVisible; // without raycasts, hidden buttons can't be pressed
            Fade(_help, _helpVisible ? 1 : 0);
        }

        void ShowHelp()
        {
            Platform.ShowAIHelp("Login", "");
            OnUpdateAIHelpRedPoint();
            if (Platform.VersionHaveFeature("cloud")) ShowAlert("", Text("LC_CLOUD_SHOW_CUSTOMER_SERVICE"), static () => { }, null);
        }

        void OfferRepair() => ShowCustomAlert(Text("LC_REPAIR_CLIENT"), Text("LC_REPAIR_ASK"),
            ("blue", Text("LC_CANCEL"), HideAlert),
            ("blue", Text("LC_CONFIRM"), () =>
            {
                HideAlert();
                Log.Warning("", "will start to repair client data");
                Platform.LogAppEventAll("c_click_repair_data");
                RestartToRepair();
            }));
    }
}
