using System;
using System.Collections.Concurrent;
using System.Collections.Generic;
using System.Reflection;
using Engine.Events;

namespace Engine;

/// <summary>A component that the class needs on the same object. AddComponent adds it first if it is missing.</summary>
[AttributeUsage(AttributeTargets.Class, AllowMultiple = true)]
public sealed class RequiresAttribute(Type type) : Attribute
{
    public Type type { get; } = type;
}

/// <summary>Marks a component class whose OnUpdate is called first in each frame, before that of unmarked components.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class UpdatesFirstAttribute : Attribute;

/// <summary>What the engine needs to know about a component class. Found by reflection once, then cached.</summary>
sealed class ComponentType
{
    static readonly ConcurrentDictionary<Type, ComponentType> s_types = new();

    public readonly bool starts, updates, updatesLate, updatesFirst, hasCallbacks;
    public readonly Type[] required;
    /// <summary>The type table's entry for the class, or for its nearest base class that has one.</summary>
    readonly StoredType _stored;
    readonly Type _type;
    /// <summary>The class's event and delegate fields, which may contain listeners of other objects.</summary>
    readonly FieldInfo[] _listenerFields;
    bool _isReported;

    ComponentType(Type type)
    {
        if (type.IsAbstract || !typeof(Component).IsAssignableFrom(type))
            throw new ArgumentException($"{type} can't be added: it is abstract or no component");
        _type = type;
        starts = Overrides("OnStart");
        updates = Overrides("OnUpdate");
        updatesLate = Overrides("OnLateUpdate");
        hasCallbacks = starts || updates || updatesLate
            || Overrides("OnCreate") || Overrides("OnEnable") || Overrides("OnDisable") || Overrides("OnDestroy")
            || Overrides("OnQuit") || Overrides("OnPause", typeof(bool)) || typeof(IReleasedOnDisable).IsAssignableFrom(type);
        updatesFirst = type.IsDefined(typeof(UpdatesFirstAttribute), inherit: true);
        Type? known = type;
        while (TypeTable.Find(known!) is null) known = known!.BaseType;
        _stored = TypeTable.Get(known!);
        _listenerFields = FindListenerFields(type);
        required = Array.ConvertAll((RequiresAttribute[])type.GetCustomAttributes(typeof(RequiresAttribute), inherit: true), r => r.type);
    }

    public static ComponentType Of(Type type) => s_types.TryGetValue(type, out ComponentType? known)
        ? known
        : s_types.GetOrAdd(type, static t => new ComponentType(t));

    public Component Make() => (Component)(_stored.Type == _type ? _stored.Create() : Activator.CreateInstance(_type, nonPublic: true)!);

    public bool Call(Component target, string method, in CallArgument argument) => _stored.Call(target, method, argument);

    public void CopyFields(Component from, Component to, StoredCopier copier)
    {
        if (_stored.Type != _type && !_isReported)
        {
            _isReported = true;
            Log.Warning("Copy", $"{_type} isn't marked [Stored]: its own fields aren't copied");
        }
        _stored.Copy(from, to, copier);
    }

    public void ForgetListeners(Component component)
    {
        foreach (FieldInfo field in _listenerFields)
            if (field.GetValue(component) is EngineEventBase engineEvent) engineEvent.RemoveAllListeners();
            else field.SetValue(component, null);
    }

    static FieldInfo[] FindListenerFields(Type type)
    {
        List<FieldInfo> found = [];
        for (Type? t = type; t != typeof(Object); t = t!.BaseType)
            foreach (FieldInfo field in t!.GetFields(
                BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly))
                if (typeof(EngineEventBase).IsAssignableFrom(field.FieldType)
                    || typeof(Delegate).IsAssignableFrom(field.FieldType) && !field.IsInitOnly && !field.IsAssembly) found.Add(field);
        return [.. found];
    }

    bool Overrides(string name, params Type[] parameters)
    {
        MethodInfo? method = _type.GetMethod(name, BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic, parameters);
        return method is not null && method.DeclaringType != typeof(Component) && method.DeclaringType != typeof(Object);
    }
}
