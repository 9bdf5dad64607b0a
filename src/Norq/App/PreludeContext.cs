using System;
using Engine;

namespace Norq;

/// <summary>Any other number asks for a repair.</summary>
public enum PreludeContextStatus { RUNNING, SUCCESS, NEED_UPDATE }

/// <summary>
/// Through it the entry script uses the start screen and says how its own start ended.
/// The start-up reads that once a frame, so a script that has finished lets a frame pass before it clears the start-up away.
/// </summary>
public sealed class PreludeContext(Framework.PreludeCanvas screen)
{
    Framework.PreludeCanvas? _canvas = screen;

    public RectTransform? transform => _canvas != null ? _canvas!.transform as RectTransform : null;
    /// <summary>A <see cref="PreludeContextStatus"/>.</summary>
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

    /// <summary>The game has taken over.</summary>
    public void ClearPrelude()
    {
        _canvas = null;
        Framework.ClearPrelude();
    }
}
