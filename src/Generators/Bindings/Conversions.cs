using System.Collections.Generic;
using System.Linq;
using System.Text;
using Microsoft.CodeAnalysis;

namespace Generators;

/// <summary>
/// Writes the code that converts values to Lua and back. Functions that create delegates are collected in <see cref="Callbacks"/>.
/// </summary>
sealed class Conversions(Symbols symbols, ISet<ITypeSymbol> tables)
{
    /// <summary>The generated methods that create C# delegates from Lua functions: the name and the source code of each method.</summary>
    public readonly SortedDictionary<string, string> Callbacks = [];

    public string Read(ITypeSymbol type, string index, bool nil = false)
    {
        string name = symbols.Code(type);
        if (type is IArrayTypeSymbol array)
        {
            if (array.ElementType.SpecialType == SpecialType.System_Byte) return $"Stack.CheckByteArray(L, {index})";
            string element = Read(array.ElementType, "i", array.ElementNullableAnnotation == NullableAnnotation.Annotated);
            return $"Stack.CheckArray<{symbols.Code(array.ElementType)}>(L, {index}, static (L, i) => {element})";
        }
        if (type.OriginalDefinition.SpecialType == SpecialType.System_Nullable_T)
            return $"(Stack.IsNil(L, {index}) ? default({name}) : {Read(((INamedTypeSymbol)type).TypeArguments[0], index)})";
        if (type.TypeKind == TypeKind.Enum) return $"({name})Stack.CheckInt32(L, {index})";
        if (type.TypeKind == TypeKind.Delegate)
            return $"Stack.CheckDelegate<{name}>(L, {index}, Callbacks.{Callback((INamedTypeSymbol)type)})";
        if (Primitive(type) is { } primitive) return $"Stack.Check{primitive}(L, {index})";
        if (tables.Contains(type)) return $"CodeGenStack.CheckUserdata<{name}>(L, {index})";
        if (type.IsValueType) return $"Stack.CheckStructUserdata<{name}>(L, {index})";
        if (type.Name is "LuaTable" or "LuaFunction")
        {
            string read = $"Stack.Check{type.Name}(L, {index})";
            return nil ? $"(Stack.IsNil(L, {index}) ? null : {read})" : read;
        }
        return $"Stack.{(nil ? "CheckReferenceOrNil" : "CheckReferenceUserdata")}<{name}>(L, {index})";
    }

    /// <summary>
    /// Returns code that reads the value of a parameter or a property.
    /// The code throws an error for nil if the type is a non-nullable reference type.
    /// </summary>
    public string Read(ITypeSymbol type, string name, string index, bool nil)
    {
        string read = Read(type, index, nil);
        bool givesNone = nil || type.TypeKind is TypeKind.Array or TypeKind.Delegate || type.SpecialType == SpecialType.System_String;
        bool needsOne = type is { IsReferenceType: true, NullableAnnotation: NullableAnnotation.NotAnnotated };
        return givesNone && needsOne ? $"Stack.Require(L, {index}, {read}, \"{name}\")" : read;
    }

    public string ReadReceiver(ITypeSymbol type) =>
        type.TypeKind == TypeKind.Interface ? $"Stack.CheckUserdata<{symbols.Code(type)}>(L, 1)" : Read(type, "1");

    /// <summary>Returns code that writes a changed copy of a struct back to the Lua value from which it was read.</summary>
    public string WriteBack(ITypeSymbol type) => $"{(tables.Contains(type) ? "CodeGenStack" : "Stack")}.SetUserdata(L, 1, self);";

    /// <summary>
    /// Returns code that checks whether an argument has this type, to select an overload. It can't distinguish different types of numbers,
    /// nor of functions.
    /// </summary>
    public string Test(ITypeSymbol type, string index, bool plain)
    {
        string userdata = $"Stack.IsUserdata<{symbols.Code(type)}>(L, {index})", orNil = $"Stack.IsNil(L, {index}) || ";
        if (plain) orNil += $"Stack.IsPlainTable(L, {index}) || ";
        if (type is IArrayTypeSymbol { ElementType.SpecialType: SpecialType.System_Byte })
            return $"{(plain ? orNil : "")}Stack.IsStr(L, {index}) || {userdata}";
        if (type.TypeKind == TypeKind.Delegate) return $"Stack.IsLuaFunction(L, {index}) || {orNil}{userdata}";
        if (type.OriginalDefinition.SpecialType == SpecialType.System_Nullable_T)
            return orNil + Test(((INamedTypeSymbol)type).TypeArguments[0], index, false);
        if (type.TypeKind == TypeKind.Enum) return $"Stack.IsFloat(L, {index})";
        switch (Primitive(type))
        {
            case "Boolean": return $"Stack.IsBoolean(L, {index})";
            case "Str" or "StrSlice": return $"Stack.IsStr(L, {index})";
            case "Type": return $"Stack.IsType(L, {index})";
            case not null: return $"Stack.IsFloat(L, {index})";
        }
        if (type.IsValueType) return userdata;
        return type.Name is "LuaTable" or "LuaFunction" ? $"Stack.Is{type.Name}(L, {index})" : orNil + userdata;
    }

    public string Push(ITypeSymbol type, string value)
    {
        if (type.OriginalDefinition.SpecialType == SpecialType.System_Nullable_T)
            return $"if ({value} is {{ }} some) {Push(((INamedTypeSymbol)type).TypeArguments[0], "some")} else Stack.PushNil(L);";
        if (type.TypeKind == TypeKind.Enum) return $"Stack.PushInt64(L, (long){value});";
        if (Primitive(type) is { } primitive and not "Type") return $"Stack.Push{primitive}(L, {value});";
        if (tables.Contains(type)) return $"CodeGenStack.PushUserdata(L, {value});";
        if (IsOrDerives(type, "Engine.Object")) return $"Stack.PushObject(L, {value});";
        if (IsOrDerives(type, "Norq.Lua.LuaVariable")) return $"Stack.PushVariable(L, {value});";
        return $"Stack.PushUserdata<{symbols.Code(type)}>(L, {value});";
    }

    /// <summary>
    /// Writes a function that creates a delegate from a Lua function. The delegate may outlive the Lua state, and does nothing then.
    /// </summary>
    string Callback(INamedTypeSymbol type)
    {
        string code = symbols.Code(type);
        StringBuilder name = new();
        foreach (char letter in code.Replace("global::", "")) name.Append(char.IsLetterOrDigit(letter) ? letter : '_');
        if (Callbacks.ContainsKey(name.ToString())) return name.ToString();
        Callbacks[name.ToString()] = ""; // ends the recursion through Read below if the delegate returns its own type

        IMethodSymbol invoke = type.DelegateInvokeMethod!;
        string parameters = string.Join(", ", invoke.Parameters.Select((_, i) => "a" + i));
        string pushes = string.Concat(invoke.Parameters.Select((p, i) => Push(p.Type, "a" + i) + " "));
        int count = invoke.Parameters.Length;
        string call = invoke.ReturnsVoid
            ? $"f.Call(L, {count}, 0);"
            : $"f.Call(L, {count}, 1); try {{ return {Read(invoke.ReturnType, "-1", nil: true)}; }} finally {{ Stack.Pop(L, 1); }}";
        Callbacks[name.ToString()] = $$"""
                public static {{code}} {{name}}(LuaFunction f) => ({{parameters}}) =>
                {
                    nint L = f.Ctx.L;
                    if (L == 0) return{{(invoke.ReturnsVoid ? "" : " default")}};
                    {{pushes}}{{call}}
                };


            """;
        return name.ToString();
    }

    /// <summary>
    /// Returns the name suffix of the Stack methods for a simple type, such as "Int32" for PushInt32. Returns null for other types.
    /// </summary>
    static string? Primitive(ITypeSymbol type) => type.SpecialType switch
    {
        SpecialType.System_Single => "Float",
        SpecialType.System_Double => "Double",
        SpecialType.System_SByte => "SByte",
        SpecialType.System_Byte => "Byte",
        SpecialType.System_Int16 => "Int16",
        SpecialType.System_UInt16 => "UInt16",
        SpecialType.System_Int32 => "Int32",
        SpecialType.System_UInt32 => "UInt32",
        SpecialType.System_Int64 => "Int64",
        SpecialType.System_UInt64 => "UInt64",
        SpecialType.System_Boolean => "Boolean",
        SpecialType.System_String => "Str",
        _ => type.Name is "StrSlice" ? "StrSlice" : type.Name is "Type" && type.ContainingNamespace.Name is "System" ? "Type" : null,
    };

    static bool IsOrDerives(ITypeSymbol type, string name)
    {
        for (ITypeSymbol? at = type; at != null; at = at.BaseType)
            if (name.EndsWith(at.Name) && at.ToDisplayString() == name) return true;
        return false;
    }
}
