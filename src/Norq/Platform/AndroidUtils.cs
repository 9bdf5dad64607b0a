using System;
using System.Collections.Generic;
using Engine;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>Calls the phone's native code, and passes its messages to the components of the object <see cref="SERVICES"/>.</summary>
public static partial class AndroidUtils
{
    /// <summary>
    /// Name of the object whose components receive the phone's messages.
    /// Their methods need different names, because a message calls all methods with its name.
    /// </summary>
    public const string SERVICES = "_PlatformServices";

    static readonly Dictionary<string, PhoneClass?> s_androidInstances = [];

    public static void Initialize(SceneObject parent)
    {
        parent.AddComponent<LifecycleService>();
        parent.AddComponent<FilesystemService>();
    }

    /// <summary>
    /// Returns the singleton of one of the phone's classes. Calls the class's accessor method only once, and then caches the instance.
    /// </summary>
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
    /// Sends a message to the components of the object <see cref="SERVICES"/>.
    /// Can be called from any thread, because the message is delivered later on the main thread.
    /// </summary>
    /// <param name="message">Name of the method that receives the text.</param>
    public static void Reply(string message, string text) => MainThread.Post(() =>
    {
        if (SceneObject.Find(SERVICES) is not { } services || !services.Notify(message, text))
            Log.Warning("AndroidService", $"No component receives the message {message}");
    });

    /// <summary>Sends the given keys and values to the components of the object <see cref="SERVICES"/>, as a JSON text.</summary>
    /// <param name="message">Name of the method that receives the text.</param>
    public static void Reply(string message, params (string Key, object? Value)[] values)
    {
        var reply = new Dictionary<string, object?>(values.Length);
        foreach ((string key, object? value) in values) reply[key] = value;
        Reply(message, Json.Write(reply));
    }

    internal static string NewTag() => Guid.NewGuid().ToString();
}
