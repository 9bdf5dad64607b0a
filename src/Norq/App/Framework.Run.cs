using System;
using System.Collections;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.EventSystems;

namespace Norq;

// Cleans up after the previous run, and begins the start-up. The first start, restarts and repairs all use this code.
public partial class Framework
{
    public const int MIN_PIXEL_DRAG_THRESHOLD = 5;
    const string START_SCRIPT = "Setup.lua";

    /// <summary>
    /// True while the previous run is being removed, until the new start-up begins. Further restarts are ignored during this time.
    /// </summary>
    bool _transition;
    internal bool isRestarting => _transition;

    Routine? _run;
    SceneObject? _mask, _canvases;
    /// <summary>Root objects of the start scene that <see cref="ClearPrelude"/> has hidden. The next start-up shows them again.</summary>
    readonly List<SceneObject> _hidden = [];
    Prelude? _prelude;
    PreludeCanvas? _screen;

    void StartRun(bool isRepair)
    {
        _run?.Stop(); // the previous run may still wait for the player to answer an alert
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

    /// <summary>Cleans up after the previous run, and opens the start screen.</summary>
    IEnumerator Rebuild()
    {
        if (GetComponent<AudioListener>() == null) sceneObject.AddComponent<AudioListener>();
        _mask = InstantiateTemplate("_Mask");
        yield return null; // if a script requested the restart, it must return first: its state can't be closed while it runs

        yield return ResetScripts();
        DestroyPrelude();
        Object.Destroy(_canvases);
        yield return Wait.EndOfFrame; // at the end of the frame, the old objects are destroyed

        Localization.SetImmutableLocale(Platform.Lan);
        OpenCanvases();
        Object.Destroy(_mask);
        _transition = false;
    }

    /// <summary>Removes what the previous scripts have created, and creates a new script state.</summary>
    IEnumerator ResetScripts()
    {
        Clear();
        yield return CloseScenes();
        yield return Globals.Reset();
        yield return GpuAsset.UnloadUnused();
        RestartLua();
    }

    /// <summary>
    /// Unloads all scenes except the start scene. Also destroys objects that scripts have created outside the unloaded scenes.
    /// </summary>
    IEnumerator CloseScenes()
    {
        yield return null; // scenes that scripts have just requested open in the next frame, and must be unloaded, too
        foreach (Scene scene in OtherScenes()) yield return Scene.UnloadAsync(scene);
        // Objects with the flag NotEditable belong to the program, and aren't destroyed. While scripts are running, their invisible objects
        // aren't destroyed either, because these may run timers.
        foreach (SceneObject persistent in FindPersistentObjects())
            if (persistent != null && !persistent.flags.HasFlag(ObjectFlags.NotEditable) && (_lua is null || IsVisible(persistent)))
                Object.DestroyNow(persistent);
    }

    static bool IsVisible(SceneObject root) =>
        Array.Exists(root.GetComponentsInChildren<Component>(true), static part => part is Canvas or Renderer or Engine.Camera);

    /// <summary>
    /// Returns the root objects of the scenes that stay loaded, and this object's children. Scripts can add objects to both.
    /// </summary>
    SceneObject[] FindPersistentObjects() =>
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

    /// <summary>Creates a copy of a built-in template as a child of the framework's object.</summary>
    SceneObject InstantiateTemplate(string template)
    {
        SceneObject original = Resources.Load<SceneObject>(template)
            ?? throw new InvalidOperationException($"There is no built-in template \"{template}\"");
        SceneObject copy = Object.Instantiate(original, transform)!;
        copy.name = template;
        copy.flags = ObjectFlags.NotEditable;
        return copy;
    }

    void OpenCanvases()
    {
        Transform? existing = transform.Find("_Canvases");
        _canvases = existing != null ? existing.sceneObject : InstantiateTemplate("_Canvases");
        if (_canvases.GetComponentInChildren<EventSystem>(true) is { } events)
            events.pixelDragThreshold = DragThreshold(Platform.GetDevicePixelRatio());
        Transform prelude = _canvases.transform.Find("_Overlays/_Prelude")
            ?? throw new InvalidOperationException("The template \"_Canvases\" has no \"_Overlays/_Prelude\"");
        _screen = prelude.sceneObject.AddComponent<PreludeCanvas>();
        _screen.UpdateLocaleText();
        foreach (SceneObject root in _hidden)
            if (root != null) root.SetActive(true);
        _hidden.Clear();
        if (_canvases.transform.Find("_Overlays/_Webview") is not { } webview) return;
        webview.sceneObject.SetActive(false);
        Platform.webviewTransform = webview;
    }

    /// <summary>Destroys the start screen and creates it again, because scripts may have changed it.</summary>
    PreludeCanvas RecreateScreen()
    {
        Object.DestroyNow(_canvases);
        OpenCanvases();
        return _screen!;
    }

    /// <summary>
    /// Returns how many pixels a pointer must move to begin a drag: more on dense screens, because a fingertip covers more pixels there.
    /// </summary>
    internal static int DragThreshold(float pixelRatio)
    {
        float threshold = pixelRatio * MIN_PIXEL_DRAG_THRESHOLD;
        return float.IsInfinity(threshold) ? MIN_PIXEL_DRAG_THRESHOLD : Math.Max(MIN_PIXEL_DRAG_THRESHOLD, Numbers.ToInt32(threshold));
    }

    /// <summary>
    /// Shows an alert that lets the player restart the game. Called if a start or restart fails before the start screen is ready.
    /// </summary>
    void OfferRestart()
    {
        _transition = false;
        Object.Destroy(_mask);
        DestroyPrelude();
        RecreateScreen().ShowAlert(Text("LC_WARNING"), Text("LC_SERVER_CONNECT_ERROR_9"), Restart, null);
    }

    /// <summary>Ends the start-up, and destroys the start screen.</summary>
    public static void DestroyPrelude()
    {
        if (!Instance!._transition) Instance._run?.Stop();
        if (Instance._prelude is not { } prelude) return;
        Instance._prelude = null;
        if (prelude == null) return;
        prelude.Dispose();
        Object.Destroy(prelude);
    }

    /// <summary>Called when the scripts have started the game. Ends the start-up and hides the objects of the start scene.</summary>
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
