using System;
using System.Collections.Generic;
using System.Reflection;

namespace Norq;

/// <summary>Finds types, and accesses their members by name. This is slow.</summary>
public static class ReflectionUtils
{
    /// <summary>Finds public types in this assembly and in the loaded assemblies that reference it.</summary>
    public static Type[] GetTypes(Predicate<Type> predicate)
    {
        var types = new List<Type>();
        foreach (Assembly assembly in AppDomain.CurrentDomain.GetAssemblies())
            if (ReferencesGame(assembly)) types.AddRange(Array.FindAll(assembly.GetExportedTypes(), predicate));
        return [.. types];
    }

    /// <summary>Calls a public static method. Returns null if the type has no such method.</summary>
    public static object? CallStatic(Type type, string method, params object?[] arguments) =>
        type.GetMethod(method, BindingFlags.Public | BindingFlags.Static)
            ?.Invoke(null, BindingFlags.DoNotWrapExceptions, null, arguments, null);

    /// <summary>Finds a type by its full name, in the first assembly that has one. Returns null if there is none.</summary>
    public static Type? GetType(string fullName)
    {
        foreach (Assembly assembly in AppDomain.CurrentDomain.GetAssemblies())
            if (assembly.GetType(fullName) is { } type) return type;
        return null;
    }

    /// <summary>Sets a field that isn't public. Does nothing if there is none of that name.</summary>
    public static void SetField(Type type, object instance, string name, object? value) =>
        type.GetField(name, BindingFlags.NonPublic | BindingFlags.Instance)?.SetValue(instance, value);

    static bool ReferencesGame(Assembly assembly)
    {
        string game = typeof(ReflectionUtils).Assembly.GetName().Name!;
        return !assembly.IsDynamic
            && (assembly.GetName().Name == game || Array.Exists(assembly.GetReferencedAssemblies(), name => name.Name == game));
    }
}
