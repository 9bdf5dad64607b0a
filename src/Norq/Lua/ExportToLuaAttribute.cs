using System;

namespace Norq.Lua;

/// <summary>
/// Marks a type of the game that scripts reach, and what of it besides its members. A note for readers: the declarations decide.
/// </summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class ExportToLuaAttribute(bool ctor = true, bool extensions = true, bool events = true) : Attribute
{
    public readonly bool ctor = ctor, extensions = extensions, events = events;
}

/// <summary>Marks a class whose Bind registers hand-written members with a context.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class CustomExportToLuaAttribute : Attribute;
