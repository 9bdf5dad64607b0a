using System.Collections;
using Engine;
using Norq.Archive;

namespace Norq;

public partial class Framework
{
    public enum PreludeStatus { FAILED, SUCCESS, RUNNING }

    /// <summary>
    /// Leads from the first frame to the hand-over to the entry script:
    /// consent, packaged files, a look at all files, the version check, downloads, the launch.
    /// Each state ends by entering the next, so one runs at a time; every failure ends in an alert whose buttons lead back to a start.
    /// </summary>
    public sealed partial class Prelude : Component
    {
        const int MIN_MEMORY = 4;

        PreludeCanvas _canvas = null!;
        ArchivePrelude _archivePrelude = null!;
        PreludeStatus _status;
        string? _entrance;
        /// <summary>A second update in one run would go round in circles.</summary>
        bool _alreadyUpdateFiles;
        /// <summary>A repair has found nothing wrong with the files: another one wouldn't help either.</summary>
        bool _isSound;
        bool _isClosing;

        public PreludeStatus Status => _status;

        /// <summary>Ends when the entry script has taken over, or at once on a device that is too small.</summary>
        /// <param name="entrance">The entry script; none when somebody else takes over.</param>
        /// <param name="needRepair">Looks at every file anew.</param>
        public IEnumerator Run(string? entrance, PreludeCanvas screen, bool needRepair)
        {
            _status = PreludeStatus.RUNNING;
            _alreadyUpdateFiles = _isSound = false;
            _archivePrelude = new ArchivePrelude();
            _canvas = screen;
            _entrance = entrance;

            Trace("015_check_memory_start");
            int memory = (Platform.GetMemorySize() + 1023) / 1024;
            Log.Info("", $"debug memory size {memory} G Bytes");
            if (memory < MIN_MEMORY)
            {
                _canvas.ShowCustomAlert(Text("LC_WARNING"), Text("LC_DEVICE_UPDATE"), ("blue", Text("LC_EXIT_GAME"), static () =>
                {
                    Log.Warning("", "memory too low, quit game");
                    Platform.Quit();
                }), default);
                Platform.LogAppEventAll("c_memory_too_low");
                yield break;
            }
            Trace("015_check_memory_end");
            Enter(StateCheckUserConsent(needRepair));

            Window.staysAwake = true;
            try
            {
                while (_status == PreludeStatus.RUNNING) yield return null;
            }
            finally
            {
                Window.staysAwake = false;
            }
        }

        /// <summary>Takes the start screen along.</summary>
        public void Dispose()
        {
            if (_canvas != null) Object.Destroy(_canvas.sceneObject);
        }

        /// <summary>The game begins anew: what is still under way must not touch what is taken down.</summary>
        internal void Abort()
        {
            _isClosing = true;
            StopAllRoutines();
        }

        protected override void OnDestroy() => _isClosing = true;

        void Enter(IEnumerator state) => StartRoutine(Watch(state));

        /// <summary>An error that nobody foresaw would leave the player before a screen that never changes.</summary>
        IEnumerator Watch(IEnumerator state)
        {
            bool isOver = false;
            try
            {
                yield return state;
                isOver = true;
            }
            finally
            {
                if (!isOver && !_isClosing) AlertLaunch();
            }
        }

        IEnumerator StateCheckUserConsent(bool needRepair)
        {
            Log.Info("", "PRELUDE StateCheckUserConsent");
            Trace("020_consent_start");
            Platform.NotifyGameInit();
            Trace("020_consent_end");
            Platform.RequestAdvertiseId(null);
            Enter(StateExtractAssets(needRepair));
            yield break;
        }

        /// <summary>In the cloud a device is assigned to the player first.</summary>
        static IEnumerator WaitGetOpenID()
        {
            while (string.IsNullOrEmpty(Platform.GetDeviceUniverseUniqueIdentifier())) yield return null;
            Log.Info("", "wait to get open id in cloud platform success " + BalanceExchange.ShortDeviceIdentifier());
        }

        IEnumerator Restart(float seconds)
        {
            yield return Wait.RealSeconds(seconds);
            Framework.Restart(false);
        }


        /// <summary>A step of the funnel from the first frame to the game.</summary>
        static void Trace(string step) => Platform.LogAppEventAll("c_p_" + step);
    }
}
