using System;
using System.Collections;
using System.Collections.Generic;
using Engine;
using Norq.Localization;

namespace Norq;

// From nothing, or from whatever the last run left, to the start-up machine. The first start, every restart and the repair take the same way.
public partial class Framework
{
    public const int MIN_PIXEL_DRAG_THRESHOLD = 5;
    const string START_SCRIPT = "Setup.lua";

    /// <summary>While the old run is taken down and the new one isn't up, nobody can restart.</summary>
    bool _transition;
    Routine? _run;
    SceneObject? _mask, _canvases;
    Prelude? _prelude;

    void StartRun(bool isRepair)
    {
        _run?.Stop(); // it may wait for ever, behind an alert
        _transition = true;
        _run = StartRoutine(Run(isRepair));
    }

    IEnumerator Run(bool isRepair)
    {
        PreludeCanvas? screen = null;
        try
        {
            _mask = Show("_Mask");
            yield return null; // whoever asked for this may be a script: its state can't be closed before it returns

            Clear();
            foreach (Scene scene in OtherScenes()) yield return Scene.UnloadAsync(scene);
            yield return Globals.Reset();
            yield return UnloadAssets();

            RestartLua();
            DestroyPrelude();
            Object.Destroy(_canvases);
            _canvases = null;
            yield return Wait.EndOfFrame; // now the old ones are gone

            LocalizationSystem.Instance.SetImmutableLocale(Platform.Lan);
            screen = OpenCanvases();
            Object.Destroy(_mask);
            _transition = false;
        }
        finally
        {
            if (screen == null && ReferenceEquals(Instance, this)) OfferRestart();
        }

        _prelude = sceneObject.AddComponent<Prelude>();
        if (GetComponent<FrameworkCustomSetup>() is { } custom)
        {
            yield return _prelude.Run(null, screen!, false);
            custom.Setup();
            Object.Destroy(screen!.sceneObject);
            DestroyPrelude();
        }
        else
        {
            yield return _prelude.Run(START_SCRIPT, screen!, isRepair);
        }
    }

    List<Scene> OtherScenes()
    {
        var scenes = new List<Scene>();
        for (int i = 0; i < Scene.count; i++)
            if (Scene.GetSceneAt(i) is { isLoaded: true } scene && scene != _scene) scenes.Add(scene);
        return scenes;
    }

    /// <summary>A copy of a built-in template below the framework's object.</summary>
    SceneObject Show(string template)
    {
        SceneObject original = Resources.Load<SceneObject>(template) ?? throw new InvalidOperationException($"There is no built-in template \"{template}\"");
        SceneObject copy = Object.Instantiate(original, transform)!;
        copy.name = template;
        return copy;
    }

    PreludeCanvas OpenCanvases()
    {
        Transform? present = transform.Find("_Canvases");
        _canvases = present != null ? present!.sceneObject : Show("_Canvases");
        Transform overlays = _canvases.transform.Find("_Overlays")!;
        if (overlays.Find("_Webview") is { } webview)
        {
            webview.sceneObject.SetActive(false);
            Platform.webviewTransform = webview;
        }
        PreludeCanvas screen = overlays.Find("_Prelude")!.sceneObject.AddComponent<PreludeCanvas>();
        screen.UpdateLocaleText();
        return screen;
    }

    /// <summary>In pixels: a fingertip on a fine screen covers more of them.</summary>
    internal static int DragThreshold(float pixelRatio)
    {
        float threshold = pixelRatio * MIN_PIXEL_DRAG_THRESHOLD;
        return float.IsInfinity(threshold) ? MIN_PIXEL_DRAG_THRESHOLD : Math.Max(MIN_PIXEL_DRAG_THRESHOLD, Numbers.ToInt32(threshold));
    }

    /// <summary>The run failed on its way, and the log says why. Only the player can say when to try again.</summary>
    void OfferRestart()
    {
        _transition = false;
        Object.Destroy(_mask);
    }

    public static void DestroyPrelude()
    {
        if (Instance!._prelude is not { } prelude) return;
        Instance._prelude = null;
        if (prelude == null) return;
        prelude.Dispose();
        Object.Destroy(prelude);
    }

    /// <summary>The game has taken over: the start-up and its scene step back.</summary>
    public static void ClearPrelude()
    {
        DestroyPrelude();
        foreach (SceneObject root in Scene.Find(Setup.SCENE).GetRootObjects()) root.SetActive(false);
    }
}
