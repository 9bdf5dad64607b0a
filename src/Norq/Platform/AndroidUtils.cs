using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>
/// The bridge to the phone's side. Calls are answered at once; whatever takes longer comes back as a message with
/// one text to a method of that name on the components of the services' object, so those names are unique there.
/// </summary>
public static partial class AndroidUtils
{
    public const string SERVICES = "_PlatformServices";

    static readonly Dictionary<string, PhoneClass?> s_androidInstances = [];

    public static void Initialize(SceneObject parent)
    {
        parent.AddComponent<LifecycleService>();
        parent.AddComponent<FilesystemService>();
    }

    /// <summary>The one object of a class, as its own accessor gives it. It is asked for once.</summary>
    public static PhoneClass? GetInstance(string className, string accessor = "getInstance")
    {
        if (s_androidInstances.TryGetValue(className, out PhoneClass? known)) return known;
        return GetClass(className) is { } found ? s_androidInstances[className] = found.Call<PhoneClass>(accessor) : null;
    }

    public static PhoneClass? GetClass(string className)
    {
        PhoneClass? found = PhoneClass.Find(className);
        if (found == null) Log.Error("AndroidService", $"Class={className} not found!");
        return found;
    }

    /// <summary>
    /// For the phone's side: a message that arrives in one of the next frames, never inside the call that it answers. From any thread.
    /// </summary>
    public static void Reply(string message, string text) => MainThread.Post(() =>
    {
        if (SceneObject.Find(SERVICES) is not { } services || !services.Notify(message, text))
            Log.Warning("AndroidService", $"Nobody hears {message}");
    });

    /// <summary>The same with a JSON object.</summary>
    public static void Reply(string message, params (string Key, object? Value)[] values)
    {
        var reply = new Dictionary<string, object?>(values.Length);
        foreach ((string key, object? value) in values) reply[key] = value;
        Reply(message, Json.Write(reply));
    }

    internal static string NewTag() => Guid.NewGuid().ToString();
}
