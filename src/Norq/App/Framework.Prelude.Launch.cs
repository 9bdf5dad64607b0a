using System;
using System.Collections;
using Engine;
using Norq.Archive;
using Norq.Lua;
using Stack = Norq.Lua.Stack;

namespace Norq;

// Starts the entry script, and continues with the update or repair that it may request.
public partial class Framework
{
    public sealed partial class Prelude
    {
        IEnumerator StateLaunch(ArchiveManifest manifest)
        {
            Log.Info("", $"PRELUDE StateLaunch Version {Envs.Version} Minor Version {manifest.minorVersion}");
            if (Platform.VersionHaveFeature("cloud"))
            {
                _canvas.UpdateText(Text("LC_WAITING_ASSIGN_DEVICE_ID"));
                yield return WaitGetOpenID();
            }
            _canvas.UpdateText("...");
            // Scripts that requested a repair may still be running when the game is launched again after the repair.
            // Their sounds and scenes must be removed before the content is initialised.
            Audio!.Clear();
            yield return Instance!.CloseScenes();
            yield return Archives.Initialize(manifest);
            Envs.BundleMinorVersion = manifest.minorVersion;
            AdaptiveQuality.Initialize();
            _canvas.UpdateText(Text("LC_PRELUDE_CONNECT_GAME_SERVER"));
            if (string.IsNullOrEmpty(_entrance))
            {
                _status = PreludeStatus.SUCCESS;
                yield break;
            }

            var context = new PreludeContext(_canvas);
            if (!StartScript(context))
            {
                yield return RestoreScreen();
                AlertLaunch();
                yield break;
            }
            while (context.status == (int)PreludeContextStatus.RUNNING) yield return null;
            if (context.status == (int)PreludeContextStatus.SUCCESS)
            {
                _status = PreludeStatus.SUCCESS;
                yield break;
            }
            bool needRepair = context.status != (int)PreludeContextStatus.NEED_UPDATE;
            if (!needRepair) yield return Instance!.ResetScripts();
            yield return RestoreScreen();
            if (needRepair && _filesAreIntact) AlertLaunch();
            else Enter(StateConnectToCheckVersion(manifest, needRepair));
        }

        /// <summary>
        /// Closes the scenes that scripts have opened, and replaces the start screen by a new one, because scripts may have hidden or
        /// changed it.
        /// </summary>
        IEnumerator RestoreScreen()
        {
            yield return Instance!.CloseScenes();
            Localization.SetImmutableLocale(Platform.Lan);
            _canvas = Instance!.RecreateScreen();
        }

        /// <summary>
        /// Runs the entry script, then the function that it returns, with the scene object and the context. Returns false on an error.
        /// </summary>
        bool StartScript(PreludeContext context)
        {
            Context scripts = Lua!;
            try
            {
                using LuaFunction chunk = scripts.LoadFromFile(_entrance!);
                chunk.Call(scripts.L, 0, 1);
                using LuaFunction start = LuaFunction.Check(scripts.L, -1);
                Stack.Pop(scripts.L, 1);
                scripts.CheckStack();
                Stack.PushUserdata(scripts.L, sceneObject);
                Stack.PushUserdata(scripts.L, context);
                start.Call(scripts.L, 2, 0);
                scripts.CheckStack();
                return true;
            }
            catch (Exception error)
            {
                Log.Error("", error.ToString());
                return false;
            }
        }
    }
}
