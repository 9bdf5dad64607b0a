using System;
using Engine;

namespace Norq;

/// <summary>Status that the entry script reports. Any number that isn't listed here requests a repair of the game's files.</summary>
public enum PreludeContextStatus { RUNNING, SUCCESS, NEED_UPDATE }

/// <summary>Lets the entry script use the start screen, and report whether the game has started, or needs an update or a repair.</summary>
public sealed class PreludeContext(Framework.PreludeCanvas screen)
{
    Framework.PreludeCanvas? _canvas = screen;

    public RectTransform? transform => _canvas != null ? _canvas!.transform as RectTransform : null;
    /// <summary>The status that the entry script has reported. <see cref="PreludeContextStatus"/> explains the numbers.</summary>
    public int status { get; private set; }
    public string? ip => null;
    public int port => 0;

    Framework.PreludeCanvas Screen => _canvas != null ? _canvas : throw new InvalidOperationException("The start screen is gone.");

    public void UpdateText(string? text) => Screen.UpdateText(text);
    public void UpdateProgress(float value) => Screen.UpdateProgress(value);
    public void UpdateMinorProgress(float value) { }
    public void ResetAnchor(float ratio, bool clean = false) => Screen.ResetAnchor(ratio, clean);
    public void ForceUpdateProgress() => Screen.ForceUpdateProgress();
    public void SetUIVisible(bool visible) => Screen.SetUIVisible(visible);

    public void PlayBGM()
    {
        if (_canvas != null) _canvas!.PlayBGM();
    }

    public void StopBGM()
    {
        if (_canvas != null) _canvas!.StopBGM();
    }

    public void Finish(int status) => this.status = status;

    /// <summary>Called when the game has taken over. Removes the start screen.</summary>
    public void ClearPrelude()
    {
        _canvas = null;
        Framework.ClearPrelude();
    }
}
