using Engine;

namespace Norq.PlatformServices;

/// <summary>Tells the phone's side when the program is left, resumed and ended.</summary>
sealed class LifecycleService : Component
{
    readonly PhoneClass? _lifecycle = AndroidUtils.GetClass("ApplicationLifecycle");

    protected override void OnStart() => _lifecycle?.Call("enableDebug", false);
    protected override void OnPause(bool isPaused) => _lifecycle?.Call(isPaused ? "onApplicationPause" : "onApplicationResume");
    protected override void OnQuit() => _lifecycle?.Call("onApplicationQuit");
}
