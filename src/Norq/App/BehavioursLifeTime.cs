using System;
using Engine;

namespace Norq;

/// <summary>
/// Marks a public class that receives the events of <see cref="BehavioursLifeTime"/>.
/// Each event calls the class's public static method of the same name, if there is one, and passes a scene object.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class LifeTimeAttribute(int order = 0) : Attribute
{
    public readonly int order = order;

    /// <summary>Returns the public classes with this attribute, sorted by <see cref="order"/>, lowest first.</summary>
    public static Type[] GetTypes()
    {
        Type[] types = ReflectionUtils.GetTypes(static type => type.IsDefined(typeof(LifeTimeAttribute), inherit: true));
        Array.Sort(types, static (a, b) => Order(a).CompareTo(Order(b)));
        return types;
    }

    static int Order(Type type) => ((LifeTimeAttribute)type.GetCustomAttributes(typeof(LifeTimeAttribute), inherit: true)[0]).order;
}

/// <summary>
/// Events of the program's life cycle. Each event calls the static methods of the same name in the classes that are marked with
/// <see cref="LifeTimeAttribute"/>.
/// </summary>
public static class BehavioursLifeTime
{
    public static Action<SceneObject> OnGameLaunch;
    public static Action<SceneObject> OnPlatformAwake;

    static BehavioursLifeTime()
    {
        Log.Info("", "BahavioursTime init!!");
        OnGameLaunch = static obj => Notify("OnGameLaunch", obj);
        OnPlatformAwake = static obj => Notify("OnPlatformAwake", obj);
    }

    static void Notify(string moment, SceneObject obj)
    {
        Type[] types = LifeTimeAttribute.GetTypes();
        Log.Info("", $"BehavioursLifeTime {moment} num {types.Length}");
        foreach (Type type in types)
            ReflectionUtils.CallStatic(type, moment, obj);
    }
}
