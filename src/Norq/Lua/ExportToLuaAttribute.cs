using System;

namespace Norq.Lua;

/// <summary>
/// Documents that scripts can use a type, and whether that includes constructors, extension methods and events. Has no effect:
/// the bindings are generated from the .api files.
/// </summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class ExportToLuaAttribute(bool ctor = true, bool extensions = true, bool events = true) : Attribute
{
    public readonly bool ctor = ctor, extensions = extensions, events = events;
}

/// <summary>Marks a class whose Bind method registers hand-written bindings.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class CustomExportToLuaAttribute : Attribute;
