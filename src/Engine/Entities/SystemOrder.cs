using System;

namespace Engine.Entities;

/// <summary>The group that a system runs in; without it that is the <see cref="SimulationGroup"/>.</summary>
[AttributeUsage(AttributeTargets.Class)]
public abstract class InGroupAttribute(Type group) : Attribute
{
    public Type Group { get; } = group;
}

public sealed class InGroupAttribute<T>() : InGroupAttribute(typeof(T)) where T : SystemGroup;

/// <summary>An order between two systems or groups. It also holds against what stands in a neighbouring group.</summary>
[AttributeUsage(AttributeTargets.Class, AllowMultiple = true)]
public abstract class OrderAttribute(Type other, bool isAfter) : Attribute
{
    public Type Other { get; } = other;
    public bool IsAfter { get; } = isAfter;
}

public sealed class AfterAttribute<T>() : OrderAttribute(typeof(T), isAfter: true) where T : GameSystem;
public sealed class BeforeAttribute<T>() : OrderAttribute(typeof(T), isAfter: false) where T : GameSystem;

/// <summary>Before all of its group that don't ask for a place before it.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class RunsFirstAttribute : Attribute;

/// <summary>After all of its group that don't ask for a place after it.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class RunsLastAttribute : Attribute;

/// <summary>The system isn't there until somebody asks the world for it.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class OnRequestAttribute : Attribute;
