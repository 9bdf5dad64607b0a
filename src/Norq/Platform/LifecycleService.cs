using Engine;

namespace Norq.PlatformServices;

/// <summary>Notifies the phone's native code when the game is paused, resumed or closed.</summary>
sealed class LifecycleService : Component
{
    readonly PhoneClass? _lifecycle = AndroidUtils.GetClass("ApplicationLifecycle");

    protected override void OnStart() => _lifecycle?.Call("enableDebug", false);
    protected override void OnPause(bool isPaused) => _lifecycle?.Call(isPaused ? "onApplicationPause" : "onApplicationResume");
    protected override void OnQuit() => _lifecycle?.Call("onApplicationQuit");
}
