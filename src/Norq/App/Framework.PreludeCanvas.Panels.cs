/*
 * Fills and toggles panels that already exist in the start screen's template. FindAlert, FindInfo
 * and FindAgreement run once from OnCreate, look up the elements and leave the panels hidden;
 * before that the fields are null, so nothing may be shown earlier. The alert and the information
 * panel exist once, and showing one again overwrites its texts and button actions. ShowAlert
 * passes through ShowCustomAlert, and the agreement uses ShowAlert to remind the player of the
 * privacy checkbox.
 */
using System;
using System.Globalization;
using System.Text;
using Engine;
using Engine.UI;
using Norq.PlatformServices;
using Norq.Utils;
using Text;

namespace Norq;

// Panels on the start screen: alerts, information texts, and the user agreement. An alert can appear on top of the agreement.
public partial class Framework
{
    public sealed partial class PreludeCanvas
    {
        /// <summary>
        /// Length of the period in which the user agreement shows a privacy checkbox, in seconds. The packaged file check.bin contains the
        /// start time of this period.
        /// </summary>
        const int PRIVACY_CHECK_TIME = 5 * 3600;

        /// <summary>
        /// Button and Sprites sit on the same element, and Label on its child "text"; see
        /// FindButton.
        /// </summary>
        sealed record CustomButton(Button Button, SpriteList Sprites, RichTextUI Label);

        /// <summary>
        /// _custom and _maintenance are alternative contents inside _alert, so ShowCustomAlert
        /// switches one off and the other on.
        /// </summary>
        SceneObject _alert = null!, _custom = null!, _maintenance = null!, _info = null!, _agreement = null!;
        RichTextUI _alertTitle = null!, _alertContent = null!, _infoTitle = null!, _infoContent = null!;
        CustomButton _button1 = null!, _button2 = null!;
        Button _infoConfirm = null!, _agree = null!, _disagree = null!;
        Toggle _privacy = null!;

        /// <param name="confirm">Called when the player confirms; null hides the button. The same applies to cancel.</param>
        public void ShowAlert(string title, string content, Action? confirm, Action? cancel) => ShowCustomAlert(title, content,
            ("blue", Text("LC_YES"), CloseThen(confirm)), ("red", Text("LC_NO"), CloseThen(cancel)));

        /// <summary>
        /// Shows an alert with up to two buttons. A button without an action is hidden.
        /// The alert stays open unless an action closes it.
        /// </summary>
        public void ShowCustomAlert(string title, string content,
            (string sprite, string label, Action? action) button1, (string sprite, string label, Action? action) button2)
        {
            // If an alert is already open, its texts and actions are replaced here, and the
            // earlier actions are dropped without being called.
            _alertTitle.text = title;
            _alertContent.text = content;
            Show(_button1, button1);
            Show(_button2, button2);
            _maintenance.SetActive(false);
            _custom.SetActive(true);
            _alert.SetActive(true);
        }

        /// <summary>
        /// Only hides the panel. The buttons keep their actions until the next alert sets new ones.
        /// </summary>
        public void HideAlert() => _alert.SetActive(false);

        /// <summary>
        /// Unlike ShowAlert, this doesn't wrap the action: confirm has to hide the panel itself, as
        /// the action passed by FindFooter does.
        /// </summary>
        public void ShowInfo(string title, string content, Action? confirm)
        {
            _infoTitle.text = title;
            _infoContent.text = content;
            SetBtnClick(_infoConfirm, confirm);
            _info.SetActive(true);
        }

        /// <summary>
        /// Neither button closes the agreement, so the caller's actions must call HideAgreement
        /// when it should disappear.
        /// </summary>
        public void ShowAgreement(Action? close, Action? confirm, Action? cancel)
        {
            _agreement.SetActive(true);
            SetBtnClick(_agree, () =>
            {
                // Evaluated at each click. An unticked checkbox blocks the confirmation only while
                // it is shown; if FindAgreement has hidden it, confirm runs at once. The reminder
                // passes an empty action instead of null, because null would hide its only button,
                // and CloseThen still makes that button close the alert.
                if (_privacy.sceneObject.activeSelf && !_privacy.isOn)
                    ShowAlert("", Text("LC_NEED_AGREE_AGREEMENT"), static () => { }, null);
                else confirm?.Invoke();
            });
            SetBtnClick(_disagree, cancel);
        }

        public void HideAgreement() => _agreement.SetActive(false);

        static void Show(CustomButton button, (string sprite, string label, Action? action) content)
        {
            button.Button.sceneObject.SetActive(content.action != null);
            // A hidden button keeps its previous label, sprite and action, which the next call
            // with an action replaces.
            if (content.action == null) return;
            button.Label.text = content.label;
            button.Sprites.Use(content.sprite);
            SetBtnClick(button.Button, content.action);
        }

        /// <summary>
        /// Null must stay null, because Show hides a button by that. A wrapper around null would
        /// leave a visible button.
        /// </summary>
        Action? CloseThen(Action? action) => action == null ? null : () =>
        {
            // Hides first, so that an action can open another alert. In the opposite order, that
            // new alert would be closed immediately.
            HideAlert();
            action();
        };

        void FindAlert()
        {
            _alert = FindRequired("top/alert").sceneObject;
            _alertTitle = FindRequired<RichTextUI>("top/alert/mid/title/text");
            _alertContent = FindRequired<RichTextUI>("top/alert/mid/content/text");
            _custom = FindRequired("top/alert/mid/content/custom").sceneObject;
            _button1 = FindButton("btn_custom_1");
            _button2 = FindButton("btn_custom_2");
            _maintenance = FindRequired("top/alert/mid/content/maintenance").sceneObject;
            // The results of these three lookups aren't kept. They only make a template without
            // the maintenance elements fail here.
            FindRequired<Button>("top/alert/mid/content/maintenance/buttons/btn_goto");
            FindRequired<Button>("top/alert/mid/content/maintenance/buttons/btn_refresh");
            FindRequired<RichTextUI>("top/alert/mid/content/maintenance/timecontent/time");
            _custom.SetActive(false);
            _maintenance.SetActive(false);
            _alert.SetActive(false);

            CustomButton FindButton(string name)
            {
                string path = "top/alert/mid/content/custom/" + name;
                return new CustomButton(
                    FindRequired<Button>(path), FindRequired<SpriteList>(path), FindRequired<RichTextUI>(path + "/text"));
            }
        }

        void FindInfo()
        {
            _info = FindRequired("top/info").sceneObject;
            _infoTitle = FindRequired<RichTextUI>("top/info/mid/top/text");
            _infoContent = FindRequired<RichTextUI>("top/info/mid/content/list/Viewport/Content/text");
            _infoConfirm = FindRequired<Button>("top/info/mid/content/btn_yes");
            _info.SetActive(false);
        }

        void FindAgreement()
        {
            _agreement = FindRequired("top/agreement").sceneObject;
            _agree = FindRequired<Button>("top/agreement/mid/content/btn_yes");
            _disagree = FindRequired<Button>("top/agreement/mid/content/btn_no");
            _privacy = FindRequired<Toggle>("top/agreement/mid/content/info/privacy");
            // The player has to tick the box anew on each newly created start screen.
            _privacy.isOn = false;
            // Trimming the slash avoids a double one when "/statics/..." is appended. Without the
            // setting, site is null and SetLink hides both buttons.
            string? site = Settings.Get("webSite")?.TrimEnd('/');
            SetLink(FindRequired<Button>("top/agreement/mid/content/info/btn_tos"), site == null ? null : site + "/statics/ToS.html");
            SetLink(FindRequired<Button>("top/agreement/mid/content/info/btn_privacy"),
                site == null ? null : site + "/statics/PrivacyPolicy.html");

            // Stays 0 if check.bin is missing or isn't a whole number. The checkbox then keeps the
            // state it has in the template.
            long end = 0;
            if (long.TryParse(ReadPackaged("check.bin"), NumberStyles.Integer, CultureInfo.InvariantCulture, out long time))
            {
                // With a start time of 1000, end is 1000 + 18000 = 19000, and the checkbox is
                // shown up to and including 19000. The time is compared just once, so a screen
                // left open beyond the end keeps its checkbox.
                end = time + PRIVACY_CHECK_TIME;
                _privacy.sceneObject.SetActive(DateTimeExtensions.GetTimeStamp() <= end);
            }
            // Written whenever the screen is created, also as "0", so a value from an earlier run
            // doesn't remain.
            Preferences.SetString("!PRIVACY_CHECK_TIME", end.ToString(CultureInfo.InvariantCulture));
            _agreement.SetActive(false);
        }

        /// <summary>Returns an empty text if the application package lacks the file.</summary>
        static string ReadPackaged(string name)
        {
            try
            {
                return Encoding.UTF8.GetString(AndroidUtils.ReadFile(name)).Trim();
            }
            catch (Exception error) when (error is System.IO.IOException or InvalidOperationException)
            {
                // Only these kinds of exception count as a missing file; others reach OnCreate.
                // The empty text makes TryParse in FindAgreement fail, which is the intended path
                // without a period.
                Log.Info("Prelude", error.Message);
                return "";
            }
        }

        /// <summary>Makes a button open a web page, or hides it if there is no address.</summary>
        static void SetLink(Button button, string? address)
        {
            // The address is fixed when the button is set up; a later change of the setting has no
            // effect on it.
            button.sceneObject.SetActive(address != null);
            SetBtnClick(button, () => Platform.OpenURL(address));
        }
    }
}
