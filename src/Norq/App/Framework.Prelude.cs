using System.Collections;
using Engine;
using Norq.Archive;

namespace Norq;

public partial class Framework
{
    public enum PreludeStatus { FAILED, SUCCESS, RUNNING }

    /// <summary>
    /// Runs the start-up: consent, packaged files, file check, version check, downloads, launch.
    /// Each state ends by entering the next one.
    /// </summary>
    public sealed partial class Prelude : Component
    {
        const int MIN_MEMORY = 4;

        PreludeCanvas _canvas = null!;
        ArchivePrelude _archivePrelude = null!;
        PreludeStatus _status;
        string? _entrance;
        /// <summary>
        /// Whether this run has already updated the files. A second update isn't allowed, because updates could then repeat endlessly.
        /// </summary>
        bool _alreadyUpdateFiles;
        /// <summary>Whether a repair has found all files intact, so that another repair wouldn't help.</summary>
        bool _filesAreIntact;
        bool _isClosing;

        public PreludeStatus Status => _status;

        /// <summary>Runs the start-up until the entry script has taken over. Ends early if the device has too little memory.</summary>
        /// <param name="entrance">The entry script; null if a <see cref="FrameworkCustomSetup"/> starts the game.</param>
        /// <param name="needRepair">Whether to read and check all files.</param>
        public IEnumerator Run(string? entrance, PreludeCanvas screen, bool needRepair)
        {
            _status = PreludeStatus.RUNNING;
            _alreadyUpdateFiles = _filesAreIntact = false;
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

        /// <summary>Destroys the start screen, but not this component.</summary>
        public void Dispose()
        {
            if (_canvas != null) Object.Destroy(_canvas.sceneObject);
        }

        /// <summary>Stops the start-up before a restart, because the restart removes objects that the start-up uses.</summary>
        internal void Abort()
        {
            _isClosing = true;
            StopAllRoutines();
        }

        protected override void OnDestroy() => _isClosing = true;

        void Enter(IEnumerator state) => StartRoutine(RunGuarded(state));

        /// <summary>
        /// Shows an alert if a state throws an unexpected error. Otherwise the player would see a start screen that never changes.
        /// </summary>
        IEnumerator RunGuarded(IEnumerator state)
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

        /// <summary>Waits until the cloud platform has assigned an identifier (open ID) to this device.</summary>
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

        /// <summary>Logs an analytics event for a step of the start-up.</summary>
        static void Trace(string step) => Platform.LogAppEventAll("c_p_" + step);
    }
}
