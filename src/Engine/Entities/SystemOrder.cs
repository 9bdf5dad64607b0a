using System;

namespace Engine.Entities;

/// <summary>The group that a system runs in; by default the <see cref="SimulationGroup"/>.</summary>
[AttributeUsage(AttributeTargets.Class)]
public abstract class InGroupAttribute(Type group) : Attribute
{
    public Type Group { get; } = group;
}

public sealed class InGroupAttribute<T>() : InGroupAttribute(typeof(T)) where T : SystemGroup;

/// <summary>Orders a system or group relative to another one, which may be in a different group.</summary>
[AttributeUsage(AttributeTargets.Class, AllowMultiple = true)]
public abstract class OrderAttribute(Type other, bool isAfter) : Attribute
{
    public Type Other { get; } = other;
    public bool IsAfter { get; } = isAfter;
}

public sealed class AfterAttribute<T>() : OrderAttribute(typeof(T), isAfter: true) where T : GameSystem;
public sealed class BeforeAttribute<T>() : OrderAttribute(typeof(T), isAfter: false) where T : GameSystem;

/// <summary>Normally runs the system first in its group. Other rules for the order have priority.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class RunsFirstAttribute : Attribute;

/// <summary>Normally runs the system last in its group. Other rules for the order have priority.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class RunsLastAttribute : Attribute;

/// <summary>The system is created only when code requests it from the world.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class OnRequestAttribute : Attribute;
