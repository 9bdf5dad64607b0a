/*
 * Maps the type of a field to the text of a C# expression that creates its StoredForm. Of tries
 * its cases in a fixed order and the first match wins, so moving a case can change the form that a
 * type gets. Arrays and lists go through OfMany, which calls Of again for the element, so nested
 * collections give nested expressions. A null for the innermost element passes up through each
 * level and makes the whole type unstorable.
 */
using System.Collections.Generic;
using Microsoft.CodeAnalysis;

namespace Generators;

/// <summary>Chooses the StoredForm that reads and writes a field, by the type of the field.</summary>
static class StoredFieldsForm
{
    /// <summary>Types that only consist of numbers, with the type of these numbers.</summary>
    static readonly Dictionary<string, string> s_rows = new()
    {
        ["Vector2"] = "float", ["Vector3"] = "float", ["Vector4"] = "float", ["Quaternion"] = "float", ["Matrix4x4"] = "float",
        ["Color"] = "float", ["Rect"] = "float", ["Bounds"] = "float", ["Plane"] = "float", ["Ray"] = "float",
        ["Keyframe"] = "float", ["GradientColorKey"] = "float", ["GradientAlphaKey"] = "float", ["BezierKnot"] = "float",
        ["Vector2Int"] = "int", ["Vector3Int"] = "int", ["RectInt"] = "int", ["Color32"] = "byte",
    };

    /// <summary>
    /// Maps type names to StoredForms methods. Of looks here only after InEngine, so a type of the
    /// same name in another namespace doesn't match.
    /// </summary>
    static readonly Dictionary<string, string> s_special = new()
    {
        ["AnimationCurve"] = "Curve", ["Gradient"] = "Gradient", ["Spline"] = "Spline", ["RectOffset"] = "Offset",
    };

    /// <summary>
    /// The format writes "global::" before namespaces, so the name resolves whatever the generated
    /// code declares or imports.
    /// </summary>
    public static string NameOf(ITypeSymbol type) => type.ToDisplayString(SymbolDisplayFormat.FullyQualifiedFormat);

    /// <summary>Returns C# code that creates the StoredForm for fields of this type, or null if the type can't be stored.</summary>
    public static string? Of(ITypeSymbol type, bool shared)
    {
        string name = NameOf(type);
        if (type is ITypeParameterSymbol) return Call($"Given<{name}>");
        // Only one-dimensional arrays match. For int[][], the inner call returns
        // Numbers<int>(Number<int>()), and the outer one wraps it as Array<int[]>(...).
        if (type is IArrayTypeSymbol { Rank: 1 } array) return OfMany(array.ElementType, shared, "Numbers", "Array");
        if (type is INamedTypeSymbol { Name: "List", TypeArguments.Length: 1 } list)
            return OfMany(list.TypeArguments[0], shared, "NumberList", "List");
        if (type.SpecialType == SpecialType.System_Boolean) return Call("Flag");
        if (type.SpecialType == SpecialType.System_String) return Call("Text");
        if (IsNumber(type)) return Call($"Number<{name}>");
        if (type.TypeKind == TypeKind.Enum) return Call($"Enumeration<{name}>");
        if (RowOf(type) is { } number) return Call($"Row<{name}, {number}>");
        // Must precede the shared case, which would otherwise claim these reference types whenever
        // shared is true.
        if (IsEngineObject(type)) return Call($"Reference<{name}>");
        if (InEngine(type) && s_special.TryGetValue(type.Name, out string? special)) return Call(special);
        if (type.IsReferenceType && (shared || IsShared(type))) return Call($"Shared<{name}>");
        // Comes after the shared case, so an abstract class can be stored as shared but not as
        // owned.
        if (!StoredFieldsWriter.Has(type, "Stored") || type.IsAbstract) return null;
        // Generic types aren't in the TypeTable, so the expression hands over their Make method
        // directly.
        string entry = type is INamedTypeSymbol { IsGenericType: true } ? $"{name}.StoredEntry.Make" : "";
        return $"global::Engine.StoredForms.{(type.IsValueType ? "Struct" : "Owned")}<{name}>({entry})";
    }

    static string? OfMany(ITypeSymbol element, bool shared, string numbers, string others)
    {
        if (Of(element, shared) is not { } form) return null;
        // The element's type decides, not its form: bool and enum elements aren't numbers here, so
        // a List<bool> gets "List".
        bool isNumeric = IsNumber(element) || RowOf(element) != null || StandsAsBytes(element);
        return $"global::Engine.StoredForms.{(isNumeric ? numbers : others)}<{NameOf(element)}>({form})";
    }

    /// <summary>Whether the type or one of its base types is marked [Shared].</summary>
    static bool IsShared(ITypeSymbol? type)
    {
        for (; type != null; type = type.BaseType)
            if (StoredFieldsWriter.Has(type, "Shared")) return true;
        return false;
    }

    /// <summary>Whether this is a simple type, whose values are copied by assignment.</summary>
    public static bool IsPlain(ITypeSymbol type) =>
        type.SpecialType is SpecialType.System_Boolean or SpecialType.System_String
        || IsNumber(type) || type.TypeKind == TypeKind.Enum || RowOf(type) != null;

    public static bool IsEngineObject(ITypeSymbol? type)
    {
        for (; type != null; type = type.BaseType)
            if (type.Name == "Object" && InEngine(type)) return true;
        return false;
    }

    /// <summary>
    /// An unmanaged type parameter qualifies at once. Other types need a [Stored] attribute whose
    /// first named argument is true; without named arguments the result is false.
    /// </summary>
    static bool StandsAsBytes(ITypeSymbol type)
    {
        if (!type.IsUnmanagedType) return false;
        if (type is ITypeParameterSymbol) return true;
        foreach (AttributeData mark in type.GetAttributes())
            if (mark.AttributeClass?.Name == "StoredAttribute" && mark.NamedArguments.Length > 0)
                return mark.NamedArguments[0].Value.Value is true;
        return false;
    }

    static string Call(string form) => $"global::Engine.StoredForms.{form}()";
    static string? RowOf(ITypeSymbol type) =>
        type.IsValueType && InEngine(type) && s_rows.TryGetValue(type.Name, out string? number) ? number : null;
    /// <summary>
    /// Only top-level types directly in the namespace Engine count, not nested types or those in a
    /// namespace below it.
    /// </summary>
    static bool InEngine(ITypeSymbol type) =>
        type.ContainingType == null && type.ContainingNamespace is { Name: "Engine", ContainingNamespace.IsGlobalNamespace: true };
    /// <summary>
    /// Relies on the order of the SpecialType values: Decimal lies between SByte and Double and
    /// must be excluded, while Char and Boolean come before SByte.
    /// </summary>
    static bool IsNumber(ITypeSymbol type) =>
        type.SpecialType is >= SpecialType.System_SByte and <= SpecialType.System_Double and not SpecialType.System_Decimal;
}
