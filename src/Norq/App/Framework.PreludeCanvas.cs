/*
 * Finds the screen's elements in OnCreate, and then advances the progress bar, version text and
 * help buttons from OnUpdate in each frame. The panels, footer and help buttons share the helpers
 * at the end for lookups, fades and button actions. PlayBGM and StopBGM control the sound and fade
 * the content in and out. A restart creates a new instance, so state kept here lasts for one start
 * screen only.
 */
using System;
using Engine;
using Engine.UI;
using Engine.Video;
using Text;

namespace Norq;

public partial class Framework
{
    /// <summary>
    /// The start screen, with a progress bar, help buttons, and panels for alerts and the user agreement.
    /// Its template must contain all elements that FindRequired looks up.
    /// </summary>
    public sealed partial class PreludeCanvas : Component
    {
        Slider _major = null!, _minor = null!;
        CanvasGroup _content = null!;
        RichTextUI _status = null!, _progress = null!, _version = null!;
        SceneObject _cn = null!;
        AudioSource? _audio;
        /// <summary>
        /// The default value has a null Address, while ShowVersion uses "" without an admin level,
        /// so the first comparison differs and the text is built.
        /// </summary>
        VersionLine _shownVersion;

        /// <summary>Values on which the version text depends. The text is only rebuilt when one of them changes.</summary>
        readonly record struct VersionLine(int Minor, string Role, int AdminLevel, string Address, int Port);

        protected override void OnCreate()
        {
            Platform.OnUpdateAIHelpRedPoint += OnUpdateAIHelpRedPoint;
            // Must be set before PlayBGM below, which starts the video.
            _video = GetComponentInChildren<VideoPlayer>();
            FindAlert();
            FindInfo();
            FindAgreement();
            FindFooter();
            FindHelp();

            _major = FindRequired<Slider>("major");
            _minor = FindRequired<Slider>("minor");
            _content = FindRequired<CanvasGroup>("content");
            _content.alpha = 1;
            _status = FindRequired<RichTextUI>("content/text");
            _progress = FindRequired<RichTextUI>("content/progress");
            _version = FindRequired<RichTextUI>("version");
            _status.text = _version.text = "";
            // Needs both sliders and the progress text, so it follows their lookups.
            ClearProgress();
            // The sound is optional, hence no FindRequired.
            Transform? sound = transform.Find("sound");
            _audio = sound != null ? sound!.GetComponent<AudioSource>() : null;
            PlayBGM();
        }

        protected override void OnDestroy()
        {
            // Platform outlives this screen. Without this, it would go on calling a destroyed
            // instance after a restart.
            Platform.OnUpdateAIHelpRedPoint -= OnUpdateAIHelpRedPoint;
            ReleaseVideo();
        }

        protected override void OnUpdate()
        {
            AdvanceProgress();
            ShowVersion();
            AdvanceHelp();
        }

        /// <summary>
        /// Updates the start screen's texts to the current language, by disabling and enabling them: they don't notice when the language
        /// changes.
        /// </summary>
        public void UpdateLocaleText()
        {
            // FindHelp has deactivated this object, and AdvanceHelp changes only its alpha and
            // raycasts, so the help buttons can't appear before this call. Activating it doesn't
            // reveal them, as their alpha is still 0 then.
            _help.sceneObject.SetActive(true);
            foreach (LocalizationText text in GetComponentsInChildren<LocalizationText>(true))
            {
                text.enabled = false;
                text.enabled = true;
            }
        }

        public void UpdateText(string? text) => _status.text = text;

        public void SetUIVisible(bool visible)
        {
            // Overrides the state set by ClearProgress and UpdateProgress: true shows both bars
            // even without progress.
            foreach (Component part in (ReadOnlySpan<Component>)[_status, _progress, _major, _minor])
                if (part != null) part.sceneObject.SetActive(visible);
            // The footer must stay hidden in other languages, even when everything else is shown
            // again.
            if (_cn != null) _cn.SetActive(visible && Envs.Lan == "cn");
        }

        public void PlayBGM()
        {
            if (_audio != null) _audio!.Play();
            PlayVideo();
            Fade(_content, 1);
        }

        /// <summary>
        /// Silences the sound and fades out the content, but the video goes on looping.
        /// </summary>
        public void StopBGM()
        {
            if (_audio != null) _audio!.Stop();
            _helpTimes = 0;
            AdvanceHelp();
            Fade(_content, 0);
        }

        void ShowVersion()
        {
            // Without an admin level, address and port are replaced by "" and 0, so changes to the
            // stored server neither show nor rebuild the text. With minor version 7, role 42 and
            // level 1, the text is the version, ".7", the graphics API, " RID 42", and " GS" with
            // address and port.
            int adminLevel = Preferences.GetInt("LAST_GAME_ADMIN_LEVEL");
            var line = new VersionLine(Envs.BundleMinorVersion, Preferences.GetString("AIHELP_ROLE_ID"), adminLevel,
                adminLevel > 0 ? Preferences.GetString("LAST_LOGIN_GS_IP") : "",
                adminLevel > 0 ? Preferences.GetInt("LAST_LOGIN_GS_PORT") : 0);
            if (line == _shownVersion) return;
            _shownVersion = line;
            string text = $"{Envs.Version}.{line.Minor} {SystemInfo.graphicsDeviceType}";
            if (line.Role.Length > 0) text += " RID " + line.Role;
            if (adminLevel > 0) text += $" GS {line.Address} {line.Port}";
            _version.text = text;
        }

        /// <summary>
        /// Changes only the alpha over half a second. A group that must not take clicks while
        /// invisible needs blocksRaycasts set separately, as in AdvanceHelp.
        /// </summary>
        static void Fade(CanvasGroup group, float alpha) => Tweener.alphaCanvas(group, alpha, 0.5f);

        /// <summary>
        /// Paths are relative to this object, with a slash between parent and child.
        /// </summary>
        Transform FindRequired(string path) => transform.Find(path)
            ?? throw new InvalidOperationException($"The start screen has no \"{path}\".");
        T FindRequired<T>(string path) where T : Component => FindRequired(path).GetComponent<T>()
            ?? throw new InvalidOperationException($"\"{path}\" of the start screen has no {typeof(T).Name}.");

        /// <summary>Replaces the button's action.</summary>
        static void SetBtnClick(Button? button, Action? action)
        {
            if (button == null) return;
            // Without this, earlier actions would pile up and run together at one click. A null
            // action leaves the button without any.
            button!.onClick!.RemoveAllListeners();
            if (action != null) button.onClick.AddListener(action);
        }
    }
}
