/*
 * Resolves the names and type notations of the .api files against the Roslyn compilation. Find
 * turns a full type name into a symbol, Members and Utilities look up what a member name refers
 * to, and Matches compares a notation with a C# type by calling itself on element types, type
 * arguments and delegate parameters. Code gives the spelling of a type for generated source. A
 * failed lookup yields null or an empty sequence, not an exception, so the caller has to report
 * it.
 */
using System.Collections.Generic;
using System.Linq;
using Microsoft.CodeAnalysis;

namespace Generators;

/// <summary>Finds the C# types and members that the .api files declare for scripts.</summary>
sealed class Symbols(Compilation compilation)
{
    /// <summary>
    /// The comparer ignores nullable annotations, so string and string? share an entry. That is
    /// fine because FullyQualifiedFormat doesn't write the annotation of a reference type either.
    /// </summary>
    readonly Dictionary<ITypeSymbol, string> _names = new(SymbolEqualityComparer.Default);
    /// <summary>
    /// Null until the first call of Utilities, because filling it goes through whole assemblies.
    /// </summary>
    ILookup<string, IMethodSymbol>? _utilities;

    /// <summary>
    /// Finds a type by its runtime name, which can contain type arguments. Returns null if the type or an argument doesn't exist.
    /// </summary>
    public ITypeSymbol? Find(string name)
    {
        int generic = name.IndexOf('<');
        if (generic < 0) return compilation.GetTypeByMetadataName(name);
        // For Norq.Utils.Handle<Norq.NavPath> this cuts out Norq.NavPath and, below, looks up
        // Norq.Utils.Handle`1 to construct it. The length assumes that the closing bracket is the
        // last character. SplitOutside keeps the commas of nested type arguments together.
        List<string> arguments = ApiText.SplitOutside(name.Substring(generic + 1, name.Length - generic - 2), ',');
        ITypeSymbol?[] types = [.. arguments.Select(argument => Find(argument.Trim()))];
        if (types.Any(type => type is null)) return null;
        return compilation.GetTypeByMetadataName(name.Substring(0, generic) + "`" + types.Length)?.Construct(types!);
    }

    /// <summary>Returns the name of the type in generated code.</summary>
    public string Code(ITypeSymbol type)
    {
        if (!_names.TryGetValue(type, out string? name))
            _names[type] = name = type.ToDisplayString(SymbolDisplayFormat.FullyQualifiedFormat);
        return name;
    }

    /// <summary>Returns the public members that this name refers to in the type, including inherited ones.</summary>
    public static IEnumerable<ISymbol> Members(ITypeSymbol type, string name)
    {
        // Stops at the nearest type with a public member of this name, so a member hides those of
        // the same name in base types, as in C#.
        for (ITypeSymbol? at = type; at != null; at = at.BaseType)
        {
            List<ISymbol> found = [.. at.GetMembers(name).Where(IsPublic)];
            if (found.Count == 0) continue;
            // Other overloads of a method may be declared in base types.
            if (found[0] is IMethodSymbol)
                for (ITypeSymbol? up = at.BaseType; up != null; up = up.BaseType)
                    found.AddRange(up.GetMembers(name).OfType<IMethodSymbol>().Where(m => IsPublic(m) && !m.IsOverride));
            return found;
        }
        // An interface has no BaseType, so the loop has seen only its own members. Inherited ones
        // come from AllInterfaces.
        return type.TypeKind == TypeKind.Interface ? type.AllInterfaces.SelectMany(face => face.GetMembers(name)) : [];
    }

    /// <summary>Returns public static methods of this name in classes with extension methods.</summary>
    public IEnumerable<IMethodSymbol> Utilities(string name)
    {
        // The methods needn't be extension methods themselves; it's enough that they are public,
        // static and in a class that may contain some. An unknown name gives an empty sequence.
        _utilities ??= compilation.SourceModule.ReferencedAssemblySymbols
            .Where(assembly => assembly.Name is "Engine" or "Norq").Append(compilation.Assembly)
            .SelectMany(assembly => Types(assembly.GlobalNamespace)).Where(type => type.MightContainExtensionMethods)
            .SelectMany(type => type.GetMembers().OfType<IMethodSymbol>()).Where(method => method.IsStatic && IsPublic(method))
            .ToLookup(method => method.Name);
        return _utilities[name];
    }

    /// <summary>
    /// Leaves out nested types, because C# allows extension methods only in top-level classes.
    /// </summary>
    static IEnumerable<INamedTypeSymbol> Types(INamespaceSymbol space) =>
        space.GetTypeMembers().Concat(space.GetNamespaceMembers().SelectMany(Types));

    static bool IsPublic(ISymbol symbol) => symbol.DeclaredAccessibility == Accessibility.Public;

    /// <summary>Returns the type's name for error texts: Single, Vector3[], List`1.</summary>
    public static string ShortName(ITypeSymbol type) =>
        type is IArrayTypeSymbol array ? ShortName(array.ElementType) + "[]" : type.MetadataName;

    /// <summary>Whether a type in the notation of .api files, such as "number" or "string[]", stands for this C# type.</summary>
    public static bool Matches(string notation, ITypeSymbol type)
    {
        // Nullability isn't compared: "int" and "int?" both match int as well as Nullable<int>.
        // TypeWriter looks at the question mark separately.
        notation = notation.TrimEnd('?');
        if (type.OriginalDefinition.SpecialType == SpecialType.System_Nullable_T) type = ((INamedTypeSymbol)type).TypeArguments[0];
        // Tested before functions, so that "function(int)[]" is an array of delegates.
        // "function(int[])" ends in a bracket of the other kind and goes on to the next test.
        if (notation.EndsWith("[]"))
            return type is IArrayTypeSymbol array && Matches(notation.Substring(0, notation.Length - 2), array.ElementType);
        // Has to come before the search for '<', or "function(List<int>)" would be taken for a
        // generic type. A bare "function" matches any delegate; with brackets, the parameter types
        // must match too. The return type isn't compared.
        if (notation.StartsWith("function"))
        {
            if (type.TypeKind != TypeKind.Delegate) return false;
            int open = notation.IndexOf('(');
            if (open < 0) return true;
            return MatchAll(notation.Substring(open), ((INamedTypeSymbol)type).DelegateInvokeMethod!.Parameters.Select(p => p.Type));
        }
        int generic = notation.IndexOf('<');
        if (generic >= 0)
            return type.Name == notation.Substring(0, generic)
                && type is INamedTypeSymbol named && MatchAll(notation.Substring(generic), named.TypeArguments);
        // "number" means Single; a Double needs "double". Other names are compared without their
        // namespace, and a nested type matches as Animation or UnitData.Animation. System.Object
        // is excluded from this last case, so that "Object" can only mean another class of that
        // name.
        return notation switch
        {
            "number" => type.SpecialType == SpecialType.System_Single,
            "double" => type.SpecialType == SpecialType.System_Double,
            "int" => type.SpecialType == SpecialType.System_Int32,
            "uint" => type.SpecialType == SpecialType.System_UInt32,
            "long" => type.SpecialType == SpecialType.System_Int64,
            "ulong" => type.SpecialType == SpecialType.System_UInt64,
            "short" => type.SpecialType == SpecialType.System_Int16,
            "ushort" => type.SpecialType == SpecialType.System_UInt16,
            "sbyte" => type.SpecialType == SpecialType.System_SByte,
            "byte" => type.SpecialType == SpecialType.System_Byte,
            "char" => type.SpecialType == SpecialType.System_Char,
            "bool" => type.SpecialType == SpecialType.System_Boolean,
            "string" => type.SpecialType == SpecialType.System_String,
            "object" => type.SpecialType == SpecialType.System_Object,
            "type" => type.Name == "Type",
            "bytes" => type.Name == "StrSlice",
            "table" => type.Name == "LuaTable",
            _ => type.SpecialType != SpecialType.System_Object
                && (type.Name == notation || type.ContainingType is { } outer && outer.Name + "." + type.Name == notation),
        };
    }

    static bool MatchAll(string bracketed, IEnumerable<ITypeSymbol> types)
    {
        // Takes off the outer brackets, round or angled. Empty brackets must give no notations at
        // all, so that "function()" matches only delegates without parameters.
        string inside = bracketed.Substring(1, bracketed.Length - 2).Trim();
        List<string> notations = inside.Length == 0 ? [] : ApiText.SplitOutside(inside, ',');
        List<ITypeSymbol> list = [.. types];
        // The counts are compared first because Zip stops at the shorter list and would ignore the
        // surplus.
        return notations.Count == list.Count
            && notations.Zip(list, (notation, type) => Matches(notation.Trim(), type)).All(matches => matches);
    }
}
