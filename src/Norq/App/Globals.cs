using System;
using System.Collections;
using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>
/// The program's long-lived services. They are initialised in the order of registration, and reset and ended in reverse order.
/// </summary>
public static class Globals
{
    static readonly List<(Type Key, Type Instance)> s_systems = [];
    static readonly Dictionary<Type, IGlobalSystem> s_instances = [];
    static SceneObject? s_root;

    public static bool Active => s_root != null;

    static SceneObject root
    {
        get
        {
            if (s_root == null)
            {
                s_root = new SceneObject("_Globals") { flags = ObjectFlags.NotEditable };
                Object.DontDestroyOnLoad(s_root);
            }
            return s_root;
        }
    }

    public static void Register<T>() where T : IGlobalSystem => Register(typeof(T), typeof(T));

    /// <summary>Registers a service of type "instance", which <see cref="Get"/> finds by the type "key". Both may be the same.</summary>
    public static void Register(Type key, Type instance) => s_systems.Add((key, instance));

    /// <summary>
    /// Initialises all services, including those that are registered meanwhile. <see cref="Get"/> finds a service once it is initialised.
    /// </summary>
    public static void Initialize()
    {
        for (int i = 0; i < s_systems.Count; i++)
        {
            (Type key, Type type) = s_systems[i];
            Log.Info("Globals", "Initialize " + Describe(s_systems[i]));
            var system = (IGlobalSystem)(type.IsSubclassOf(typeof(Component)) ? root.AddComponent(type) : Activator.CreateInstance(type)!);
            system.OnInitialize();
            s_instances.Add(key, system);
        }
        root.SetActive(true);
    }

    /// <summary>Resets the services one after another. The caller must run each enumerator that this yields.</summary>
    public static IEnumerator Reset()
    {
        for (int i = s_systems.Count - 1; i >= 0; i--)
            if (s_instances.TryGetValue(s_systems[i].Key, out IGlobalSystem? system)) yield return system.OnReset();
    }

    public static void Revoke()
    {
        for (int i = s_systems.Count - 1; i >= 0; i--)
        {
            Log.Info("Globals", "Revoke " + Describe(s_systems[i]));
            if (s_instances.TryGetValue(s_systems[i].Key, out IGlobalSystem? system)) system.OnRevoke();
        }
        s_instances.Clear();
        s_systems.Clear();
        Object.Destroy(s_root);
        s_root = null;
    }

    /// <summary>Returns a service. Code that may run before Initialize or after Revoke must first check <see cref="Active"/>.</summary>
    public static T? Get<T>() where T : class => root.activeSelf ? s_instances[typeof(T)] as T : null;

    static string Describe((Type Key, Type Instance) system) =>
        system.Key == system.Instance ? system.Key.FullName! : $"{system.Instance.FullName} as {system.Key.FullName}";
}
