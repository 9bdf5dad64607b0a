using System.Collections.Generic;
using System.Linq;
using System.Text;
using Microsoft.CodeAnalysis;

namespace Generators;

/// <summary>One overload that Lua can call: a C# method and the Lua arguments for its parameters.</summary>
sealed class Form(IMethodSymbol method)
{
    public readonly IMethodSymbol Method = method;
    public readonly List<Argument> Arguments = [];
    /// <summary>Number of Lua values that the caller passes, including the receiver.</summary>
    public int Count;
}

sealed class Argument(IParameterSymbol parameter, string notation, int index)
{
    public readonly IParameterSymbol Parameter = parameter;
    public readonly int Index = index;
    public readonly bool Nil = notation.EndsWith("?") || notation.StartsWith("List");
    /// <summary>Whether overload resolution accepts a Lua table in place of an array for this argument.</summary>
    public readonly bool Plain = notation.StartsWith("plain ");
    public ITypeSymbol Type => Parameter.Type;
}

/// <summary>Writes the function that Lua calls for a member. It selects an overload, calls the C# method and pushes the results.</summary>
sealed class WrapperWriter(StringBuilder code, Symbols symbols, Conversions conversions)
{
    /// <summary>
    /// Finds the C# method for an overload that is declared in an .api file; null if there is none.
    /// If several methods match, returns the one with the fewest parameters.
    /// </summary>
    public static Form? Resolve(IEnumerable<IMethodSymbol> methods, List<string> notations, int firstIndex)
    {
        Form? best = null;
        foreach (IMethodSymbol method in methods)
        {
            if (method.IsGenericMethod || Match(method, notations, firstIndex) is not { } form) continue;
            if (best == null || method.Parameters.Length < best.Method.Parameters.Length) best = form;
        }
        return best;
    }

    static Form? Match(IMethodSymbol method, List<string> notations, int firstIndex)
    {
        Form form = new(method);
        int at = 0;
        foreach (IParameterSymbol parameter in method.Parameters)
        {
            if (parameter.RefKind == RefKind.Out)
            {
                if (at < notations.Count && notations[at] == "out") at++;
            }
            else if (at < notations.Count)
            {
                string type = notations[at].StartsWith("plain ") ? notations[at].Substring(6) : notations[at];
                if (!Symbols.Matches(type, parameter.Type)) return null;
                form.Arguments.Add(new Argument(parameter, notations[at], firstIndex + at++));
            }
            else if (!parameter.IsOptional && !parameter.IsParams) return null;
        }
        form.Count = firstIndex - 1 + notations.Count;
        return at == notations.Count ? form : null;
    }

    /// <param name="receiver">For an instance method, the type of the first Lua value; otherwise null.</param>
    public void Write(string wrapper, List<Form> forms, ITypeSymbol? receiver)
    {
        IMethodSymbol first = forms[0].Method;
        bool constructor = first.MethodKind == MethodKind.Constructor;
        // Scripts don't know generic base types, so error texts name the receiver's type instead.
        string type = Symbols.ShortName(first.ContainingType.IsGenericType && receiver != null ? receiver : first.ContainingType);
        string label = constructor ? type + "::.ctor" : $"{type}::{first.Name}";
        code.Append($"    static int {wrapper}(nint L)\n    {{\n");
        if (forms.Count == 1 && !constructor) Call(forms[0], receiver, "        ");
        else
        {
            code.Append("        switch (Stack.Count(L))\n        {\n");
            foreach (IGrouping<int, Form> sameCount in forms.GroupBy(form => form.Count))
            {
                code.Append($"            case {sameCount.Key}:\n            {{\n");
                Decide([.. sameCount], 0, receiver, label, "                ");
                code.Append("            }\n");
            }
            string called = constructor ? "constructor " + type : "method " + label;
            code.Append($"            default: return Stack.Raise(L, \"failed to match arguments of {called}\");\n        }}\n");
        }
        code.Append("    }\n\n");
    }

    /// <summary>
    /// Writes the code that selects one of the overloads, by the first argument whose type differs between them. The types are tried in the
    /// order of declaration.
    /// </summary>
    void Decide(List<Form> forms, int at, ITypeSymbol? receiver, string label, string indent)
    {
        int count = forms[0].Arguments.Count;
        while (at < count && forms.TrueForAll(form => Same(form.Arguments[at].Type, forms[0].Arguments[at].Type))) at++;
        if (forms.Count == 1 || at == count)
        {
            Call(forms[0], receiver, indent);
            return;
        }

        List<Argument> kinds = [];
        foreach (Form form in forms)
            if (!kinds.Exists(kind => Same(kind.Type, form.Arguments[at].Type))) kinds.Add(form.Arguments[at]);
        HashSet<string> tests = [];
        foreach (Argument kind in kinds)
        {
            string test = conversions.Test(kind.Type, kind.Index.ToString(), kind.Plain);
            if (!tests.Add(test)) continue; // an earlier type has the same test, so the code for this type would never run
            code.Append($"{indent}if ({test})\n{indent}{{\n");
            Decide(forms.FindAll(form => Same(form.Arguments[at].Type, kind.Type)), at + 1, receiver, label, indent + "    ");
            code.Append($"{indent}}}\n");
        }
        string expected = string.Join(" or ", kinds.Select(kind => Symbols.ShortName(kind.Type)));
        string message = $"bad argument #{kinds[0].Parameter.Ordinal + 1} to '{label}' ({expected} expected, got {{0}})";
        code.Append($"{indent}return Stack.BadArgument(L, {kinds[0].Index}, \"{message}\");\n");
    }

    /// <summary>
    /// Writes the code that reads the receiver and the arguments, calls the method, and pushes its result, then the ref and out parameters.
    /// </summary>
    void Call(Form form, ITypeSymbol? receiver, string indent)
    {
        IMethodSymbol method = form.Method;
        bool writeBack = receiver is { IsValueType: true }, byReference = method.Parameters.Any(p => p.RefKind == RefKind.Ref);
        string self = "";
        if (receiver != null)
        {
            self = conversions.ReadReceiver(receiver);
            if (writeBack || byReference)
            {
                code.Append($"{indent}var self = {self};\n");
                self = "self";
            }
        }

        List<string> arguments = [];
        List<IParameterSymbol> returned = [.. method.Parameters.Where(p => p.RefKind is RefKind.Ref or RefKind.Out)];
        foreach (IParameterSymbol parameter in method.Parameters)
        {
            string name = "a" + parameter.Ordinal;
            if (parameter.RefKind == RefKind.Out) arguments.Add($"out {symbols.Code(parameter.Type)} {name}");
            else if (form.Arguments.Find(argument => argument.Parameter.Ordinal == parameter.Ordinal) is { } argument)
            {
                string read = conversions.Read(argument.Type, parameter.Name, argument.Index.ToString(), argument.Nil);
                if (byReference)
                {
                    code.Append($"{indent}{symbols.Code(parameter.Type)} {name} = {read};\n");
                    read = parameter.RefKind == RefKind.Ref ? "ref " + name : name;
                }
                arguments.Add(read);
            }
        }

        string call = Expression(method, self, arguments);
        ITypeSymbol? result = method.MethodKind == MethodKind.Constructor ? method.ContainingType
            : method.ReturnsVoid ? null : method.ReturnType;
        code.Append($"{indent}{(result == null ? call + ";" : conversions.Push(result, call))}\n");
        foreach (IParameterSymbol parameter in returned)
            code.Append($"{indent}{conversions.Push(parameter.Type, "a" + parameter.Ordinal)}\n");
        if (writeBack) code.Append($"{indent}{conversions.WriteBack(receiver!)}\n");
        code.Append($"{indent}return {returned.Count + (result == null ? 0 : 1)};\n");
    }

    string Expression(IMethodSymbol method, string self, List<string> arguments)
    {
        string list = string.Join(", ", arguments);
        if (method.MethodKind == MethodKind.Constructor) return $"new {symbols.Code(method.ContainingType)}({list})";
        if (method.MethodKind == MethodKind.UserDefinedOperator)
        {
            string sign = Operators.Signs[method.Name];
            return arguments.Count == 1 ? $"{sign}{arguments[0]}" : $"{arguments[0]} {sign} {arguments[1]}";
        }
        return $"{(method.IsStatic ? symbols.Code(method.ContainingType) : self)}.{method.Name}({list})";
    }

    static bool Same(ITypeSymbol a, ITypeSymbol b) => SymbolEqualityComparer.Default.Equals(a, b);
}

static class Operators
{
    public static readonly Dictionary<string, string> Signs = new()
    {
        ["op_Addition"] = "+",
        ["op_Subtraction"] = "-",
        ["op_Multiply"] = "*",
        ["op_Division"] = "/",
        ["op_Modulus"] = "%",
        ["op_UnaryNegation"] = "-",
        ["op_Equality"] = "==",
        ["op_LessThan"] = "<",
        ["op_LessThanOrEqual"] = "<=",
    };

    /// <summary>Returns the name of an operator's C# method, such as "op_Addition" for "+"; null if the operator isn't supported.</summary>
    public static string? Name(string sign, int operands) =>
        sign == "-" && operands == 1 ? "op_UnaryNegation" : Signs.FirstOrDefault(pair => pair.Value == sign).Key;
}
