using System;
using Engine;

namespace Norq;

/// <summary>
/// Marks a class whose public static methods "OnGameLaunch" and "OnPlatformAwake",
/// as far as it has them, get the object of that moment.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class LifeTimeAttribute(int order = 0) : Attribute
{
    public readonly int order = order;

    /// <summary>The lowest order first.</summary>
    public static Type[] GetTypes()
    {
        Type[] types = ReflectionUtils.GetTypes(static type => type.IsDefined(typeof(LifeTimeAttribute), inherit: true));
        Array.Sort(types, static (a, b) => Order(a).CompareTo(Order(b)));
        return types;
    }

    static int Order(Type type) => ((LifeTimeAttribute)type.GetCustomAttributes(typeof(LifeTimeAttribute), inherit: true)[0]).order;
}

/// <summary>Moments of the program's life, for listeners and for classes marked <see cref="LifeTimeAttribute"/>.</summary>
public static class BehavioursLifeTime
{
    public static Action<SceneObject> OnGameLaunch;
    public static Action<SceneObject> OnPlatformAwake;

    static BehavioursLifeTime()
    {
        Log.Info("", "BahavioursTime init!!");
        OnGameLaunch = static obj => Tell("OnGameLaunch", obj);
        OnPlatformAwake = static obj => Tell("OnPlatformAwake", obj);
    }

    static void Tell(string moment, SceneObject obj)
    {
        Type[] types = LifeTimeAttribute.GetTypes();
        Log.Info("", $"BehavioursLifeTime {moment} num {types.Length}");
        foreach (Type type in types)
            ReflectionUtils.CallStatic(type, moment, obj);
    }
}
