using System;

namespace Norq;

/// <summary>Marks a service that joins <see cref="Globals"/> after the framework's own ones.</summary>
[AttributeUsage(AttributeTargets.Class, Inherited = false)]
public sealed class GlobalSystemAttribute : Attribute
{
    public static Type[] GetTypes() => ReflectionUtils.GetTypes(static type =>
        type.IsDefined(typeof(GlobalSystemAttribute), inherit: false) && type.IsAssignableTo(typeof(IGlobalSystem)));
}
