using System;
using System.Collections;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.EventSystems;

namespace Norq;

// From nothing, or from whatever the last run left, to the start-up machine.
// The first start, every restart and the repair take the same way.
public partial class Framework
{
    public const int MIN_PIXEL_DRAG_THRESHOLD = 5;
    const string START_SCRIPT = "Setup.lua";

    /// <summary>While the old run is taken down and the new one isn't up, nobody can restart.</summary>
    bool _transition;
    internal bool isRestarting => _transition;

    Routine? _run;
    SceneObject? _mask, _canvases;
    /// <summary>What stands in the start scene beside the start screen, while the game is on.</summary>
    readonly List<SceneObject> _hidden = [];
    Prelude? _prelude;
    PreludeCanvas? _screen;

    void StartRun(bool isRepair)
    {
        _run?.Stop(); // it may wait for ever, behind an alert
        if (_prelude != null) _prelude.Abort();
        _transition = true;
        _run = StartRoutine(Run(isRepair));
    }

    IEnumerator Run(bool isRepair)
    {
        try
        {
            yield return Rebuild();
        }
        finally
        {
            if (_transition && ReferenceEquals(Instance, this)) OfferRestart();
        }

        // In the same piece, so that no restart falls between.
        PreludeCanvas screen = _screen!;
        _prelude = sceneObject.AddComponent<Prelude>();
        if (GetComponent<FrameworkCustomSetup>() is { } custom)
        {
            yield return _prelude.Run(null, screen, false);
            custom.Setup();
            Object.Destroy(screen.sceneObject);
            DestroyPrelude();
        }
        else
        {
            yield return _prelude.Run(START_SCRIPT, screen, isRepair);
        }
    }

    /// <summary>Takes down what the last run left, and opens the start screen.</summary>
    IEnumerator Rebuild()
    {
        if (GetComponent<AudioListener>() == null) sceneObject.AddComponent<AudioListener>();
        _mask = Show("_Mask");
        yield return null; // whoever asked for this may be a script: its state can't be closed before it returns

        yield return RenewScripts();
        DestroyPrelude();
        Object.Destroy(_canvases);
        yield return Wait.EndOfFrame; // now the old ones are gone

        Localization.SetImmutableLocale(Platform.Lan);
        OpenCanvases();
        Object.Destroy(_mask);
        _transition = false;
    }

    /// <summary>A new script state, and nothing left of what the last one made.</summary>
    IEnumerator RenewScripts()
    {
        Clear();
        yield return CloseScenes();
        yield return Globals.Reset();
        yield return GpuAsset.UnloadUnused();
        RestartLua();
    }

    /// <summary>
    /// Takes away what scripts have made, also where no scene takes it along: an old login would lie over the new one.
    /// The program's own objects can't be edited. Scripts that go on, as after a repair, keep what nobody sees: their timers must run.
    /// </summary>
    IEnumerator CloseScenes()
    {
        yield return null; // a scene that the scripts asked for at last opens first
        foreach (Scene scene in OtherScenes()) yield return Scene.UnloadAsync(scene);
        foreach (SceneObject lasting in FindLasting())
            if (lasting != null && !lasting.flags.HasFlag(ObjectFlags.NotEditable) && (_lua is null || IsSeen(lasting)))
                Object.DestroyNow(lasting);
    }

    static bool IsSeen(SceneObject root) =>
        Array.Exists(root.GetComponentsInChildren<Component>(true), static part => part is Canvas or Renderer or Engine.Camera);

    /// <summary>What no scene takes along: in the start scene, over all scenes, and below this object, which the entry script gets.</summary>
    SceneObject[] FindLasting() =>
    [
        .. _scene.GetRootObjects(), .. sceneObject.scene.GetRootObjects(),
        .. transform.Cast<Transform>().Select(static child => child.sceneObject),
    ];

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
        SceneObject original = Resources.Load<SceneObject>(template)
            ?? throw new InvalidOperationException($"There is no built-in template \"{template}\"");
        SceneObject copy = Object.Instantiate(original, transform)!;
        (copy.name, copy.flags) = (template, ObjectFlags.NotEditable);
        return copy;
    }

    void OpenCanvases()
    {
        Transform? present = transform.Find("_Canvases");
        _canvases = present != null ? present.sceneObject : Show("_Canvases");
        if (_canvases.GetComponentInChildren<EventSystem>(true) is { } events)
            events.pixelDragThreshold = DragThreshold(Platform.GetDevicePixelRatio());
        Transform prelude = _canvases.transform.Find("_Overlays/_Prelude")
            ?? throw new InvalidOperationException("The canvases have no \"_Overlays/_Prelude\"");
        _screen = prelude.sceneObject.AddComponent<PreludeCanvas>();
        _screen.UpdateLocaleText();
        foreach (SceneObject root in _hidden)
            if (root != null) root.SetActive(true);
        _hidden.Clear();
        if (_canvases.transform.Find("_Overlays/_Webview") is not { } webview) return;
        webview.sceneObject.SetActive(false);
        Platform.webviewTransform = webview;
    }

    /// <summary>The start screen as it was at first, whatever scripts have hidden there or laid on it.</summary>
    PreludeCanvas RenewScreen()
    {
        Object.DestroyNow(_canvases);
        OpenCanvases();
        return _screen!;
    }

    /// <summary>In pixels: a fingertip on a fine screen covers more of them.</summary>
    internal static int DragThreshold(float pixelRatio)
    {
        float threshold = pixelRatio * MIN_PIXEL_DRAG_THRESHOLD;
        return float.IsInfinity(threshold) ? MIN_PIXEL_DRAG_THRESHOLD : Math.Max(MIN_PIXEL_DRAG_THRESHOLD, Numbers.ToInt32(threshold));
    }

    /// <summary>The run failed on its way, and the log says why. When to try again is the player's choice.</summary>
    void OfferRestart()
    {
        _transition = false;
        Object.Destroy(_mask);
        DestroyPrelude();
        RenewScreen().ShowAlert(Text("LC_WARNING"), Text("LC_SERVER_CONNECT_ERROR_9"), Restart, null);
    }

    /// <summary>Also ends the run that still waits for it.</summary>
    public static void DestroyPrelude()
    {
        if (!Instance!._transition) Instance._run?.Stop();
        if (Instance._prelude is not { } prelude) return;
        Instance._prelude = null;
        if (prelude == null) return;
        prelude.Dispose();
        Object.Destroy(prelude);
    }

    /// <summary>The game has taken over: the start-up and its scene step back.</summary>
    public static void ClearPrelude()
    {
        DestroyPrelude();
        foreach (SceneObject root in Scene.Find(Setup.SCENE).GetRootObjects())
        {
            if (root.activeSelf) Instance!._hidden.Add(root);
            root.SetActive(false);
        }
    }
}
