using System;

namespace Norq;

/// <summary>
/// Marks a service that is registered in <see cref="Globals"/> after the framework's own services. The class must be public.
/// </summary>
[AttributeUsage(AttributeTargets.Class, Inherited = false)]
public sealed class GlobalSystemAttribute : Attribute
{
    public static Type[] GetTypes() => ReflectionUtils.GetTypes(static type =>
        type.IsDefined(typeof(GlobalSystemAttribute), inherit: false) && type.IsAssignableTo(typeof(IGlobalSystem)));
}
