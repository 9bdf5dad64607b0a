/*
 * Generates the C# source of one type's binding class from its declared members. The public Write
 * clears three text buffers, sends each member to the method for its kind, and joins the buffers:
 * wrappers first, then the body of Bind, then the handle types of events. Each member is checked
 * against the real C# symbols; one that can't be found or doesn't fit is reported through the
 * error delegate, and generation continues with the others. EventHandles keeps growing from one
 * Write to the next, and reading delegates adds to the Callbacks of Conversions, so both are
 * complete only after the last type is written.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using System.Text;
using Microsoft.CodeAnalysis;

namespace Generators;

/// <summary>
/// Writes the binding class of a type: the wrappers that Lua calls, and Bind, which passes the members to the type's builder.
/// </summary>
sealed class TypeWriter(Symbols symbols, Conversions conversions, Action<SourceLine, string> error)
{
    /// <summary>
    /// Wrappers, lines of Bind and event handle types of the current type. They are shared by the
    /// methods below, so one instance can write only one type at a time.
    /// </summary>
    readonly StringBuilder _code = new(), _bind = new(), _handles = new();

    /// <summary>For each event, the full name of its generated handle type, and the line that declares the event.</summary>
    public readonly Dictionary<string, SourceLine> EventHandles = [];

    public string Write(TypeRow row, ITypeSymbol type, IEnumerable<Member> members)
    {
        _code.Clear();
        _bind.Clear();
        _handles.Clear();
        bool values = false;
        foreach (Member member in members)
        {
            values |= member.Kind == Kind.Value;
            // A constructor has an empty list of names, so the loop below would skip it.
            if (member.Kind == Kind.Constructor) WriteMethod(row, type, member, "");
            foreach (string name in member.Names) Write(row, type, member, name);
        }
        // An enumeration without declared values gets all its constants. A single line of values
        // switches this off, and then only the listed ones are bound.
        if (type.TypeKind == TypeKind.Enum && !values)
            foreach (IFieldSymbol value in type.GetMembers().OfType<IFieldSymbol>().Where(field => field.HasConstantValue))
                BindValue(value.Name, Convert.ToInt64(value.ConstantValue));

        // The text in the buffers ends with a line break, which is why each placeholder shares its
        // line with the text that follows. An empty buffer leaves no gap.
        return $$"""
            static unsafe partial class {{row.BindingClass}}
            {
            {{_code}}    public static void Bind(UserData.Builder b)
                {
            {{_bind}}    }
            {{_handles}}}


            """;
    }

    void Write(TypeRow row, ITypeSymbol type, Member member, string name)
    {
        switch (member.Kind)
        {
            case Kind.Method or Kind.Static or Kind.Operator:
                WriteMethod(row, type, member, name);
                break;
            case Kind.Property or Kind.StaticProperty:
                WriteProperty(row, type, member, name);
                break;
            case Kind.Event:
                WriteEvent(row, type, member, name);
                break;
            case Kind.Field:
                if (Find(row, type, member, name, _ => true) == null) break;
                // Numbers runs parallel to Names: in "x, y, z fields 1, 2, 3", y is at position 1
                // and gets 2.
                long slot = member.Numbers[member.Names.IndexOf(name)];
                _bind.Append($"        b.SerializedProperty(\"{name}\", {slot}, null, null);\n");
                break;
            case Kind.Value:
                long number = member.Numbers[member.Names.IndexOf(name)];
                if (Find(row, type, member, name, _ => true) is not IFieldSymbol { HasConstantValue: true } value) break;
                // A wrong number is only reported; the line in Bind is still written, with the
                // declared number.
                if (Convert.ToInt64(value.ConstantValue) != number)
                    error(member.Source, $"{row.Name}.{name} is {value.ConstantValue}, not {number}");
                BindValue(name, number);
                break;
        }
    }

    void BindValue(string name, long number) => _bind.Append($"        b.Enumeration(\"{name}\", {number});\n");

    void WriteMethod(TypeRow row, ITypeSymbol type, Member member, string name)
    {
        // False for a method with a receiver, which is a static method in C# although scripts call
        // it on an instance.
        bool isMethod = member.Kind == Kind.Method && member.Receiver == null;
        List<Form> forms = [];
        foreach (List<string> notations in member.Forms)
        {
            // The receiver becomes the first argument, because the static method in C# declares it
            // as its first parameter.
            List<string> arguments = member.Receiver == null ? notations : [member.Receiver, .. notations];
            // The number of arguments is passed along since one operator sign can stand for a
            // unary and a binary operator. If no name is known, no method is found and the error
            // below is reported.
            string csharp = member.Kind switch
            {
                Kind.Constructor => ".ctor",
                Kind.Operator => Operators.Name(name, notations.Count) ?? "",
                _ => name,
            };
            // Constructors are looked up in the type alone. Symbols.Members would add those of
            // base types, which aren't inherited.
            IEnumerable<IMethodSymbol> own = type.GetMembers(csharp).OfType<IMethodSymbol>();
            IEnumerable<IMethodSymbol> methods = member.Receiver != null ? symbols.Utilities(name)
                : member.Kind == Kind.Constructor ? own.Where(method => method.DeclaredAccessibility == Accessibility.Public)
                : Symbols.Members(type, csharp).OfType<IMethodSymbol>().Where(method => method.IsStatic != isMethod);
            // Arguments start at 2 for instance methods, as index 1 holds the receiver. An
            // overload that isn't found is reported, and the others are still written.
            if (WrapperWriter.Resolve(methods, arguments, isMethod ? 2 : 1) is { } form) forms.Add(form);
            else error(member.Source, $"{row.Name} has no {member.Kind.ToString().ToLowerInvariant()} {name}({string.Join(", ", arguments)})");
        }
        if (forms.Count == 0) return;

        string method = forms[0].Method.Name;
        // The suffix _s keeps a static method apart from an instance method of the same name, as
        // both wrappers are in one class. A constructor's own name, .ctor, isn't a valid
        // identifier, so its wrapper is named after the binding class.
        string wrapper = member.Kind == Kind.Constructor ? row.BindingClass + "_ctor" : isMethod ? name : method + "_s";
        new WrapperWriter(_code, symbols, conversions).Write(wrapper, forms, isMethod ? type : null);
        // The declared kind decides here, not isMethod, so a method with a receiver is bound as a
        // Method although its wrapper ends in _s. For operators, Substring(3) drops "op_":
        // op_Addition gives MetaMethod.Addition.
        _bind.Append(member.Kind switch
        {
            Kind.Constructor => $"        b.Ctor(&{wrapper});\n",
            Kind.Operator => $"        b.MetaMethod(UserData.MetaMethod.{method.Substring(3)}, &{wrapper});\n",
            Kind.Static => $"        b.StaticMethod(\"{name}\", &{wrapper});\n",
            _ => $"        b.Method(\"{name}\", &{wrapper});\n",
        });
    }

    void WriteProperty(TypeRow row, ITypeSymbol type, Member member, string name)
    {
        bool isStatic = member.Kind == Kind.StaticProperty;
        // The "or" is part of the pattern, so the check for static applies to properties and
        // fields alike.
        ISymbol? symbol = Find(row, type, member, name, found => found.IsStatic == isStatic && found is IPropertySymbol or IFieldSymbol);
        if (symbol == null) return;

        (ITypeSymbol value, bool readable, bool writable) = symbol is IPropertySymbol property
            ? (property.Type, IsPublic(property.GetMethod), IsPublic(property.SetMethod) && !property.SetMethod!.IsInitOnly)
            : (((IFieldSymbol)symbol).Type, true, !((IFieldSymbol)symbol).IsReadOnly && !((IFieldSymbol)symbol).IsConst);
        // Only the access that is declared has to exist: a property with a private setter passes
        // if it is marked r/o. Setters that are init-only count as not writable, as do readonly
        // and const fields. Just the first problem is reported.
        string? wrong = !Symbols.Matches(member.Type, value) ? $"is a {value.Name}, not a {member.Type}"
            : member.CanRead && !readable ? "can't be read"
            : member.CanWrite && !writable ? "can't be set" : null;
        if (wrong != null)
        {
            error(member.Source, $"{row.Name}.{name} {wrong}");
            return;
        }

        string end = isStatic ? "_s" : "", getter = $"{name}_getter{end}", setter = $"{name}_setter{end}";
        // Either the name of the class that declares the member, which may be a base type, or an
        // expression that reads the receiver from index 1.
        string self = isStatic ? symbols.Code(symbol.ContainingType) : conversions.ReadReceiver(type);
        // The number that a wrapper returns tells Lua how many results it has pushed: 1 for a
        // getter, 0 for a setter.
        if (member.CanRead)
            _code.Append($"    static int {getter}(nint L)\n    {{\n        {conversions.Push(value, $"{self}.{name}")}\n        return 1;\n    }}\n\n");
        if (member.CanWrite)
        {
            // The compiler puts the attribute [AllowNull] of a property on the parameter of its setter.
            IParameterSymbol? given = (symbol as IPropertySymbol)?.SetMethod!.Parameters[0];
            // With the annotated type, Read doesn't wrap the value in Stack.Require, so nil can
            // reach a setter that accepts null. For a field, given is null and the type stays as
            // it is.
            bool takesNull = given?.GetAttributes().Any(mark => mark.AttributeClass?.Name == "AllowNullAttribute") == true;
            ITypeSymbol taken = takesNull ? value.WithNullableAnnotation(NullableAnnotation.Annotated) : value;
            string read = conversions.Read(taken, name, isStatic ? "1" : "2", member.Type.EndsWith("?"));
            // Reading a struct gives a copy, so the setter changes the copy in a local variable
            // and then writes it back to index 1. Without the last step the script's value would
            // stay unchanged.
            string set = !isStatic && type.IsValueType
                ? $"var self = {self};\n        self.{name} = {read};\n        {conversions.WriteBack(type)}"
                : $"{self}.{name} = {read};";
            _code.Append($"    static int {setter}(nint L)\n    {{\n        {set}\n        return 0;\n    }}\n\n");
        }
        string reads = member.CanRead ? "&" + getter : "null", writes = member.CanWrite ? "&" + setter : "null";
        // A missing accessor is passed as null: a property speed marked r/o gives
        // b.Property("speed", &speed_getter, null).
        _bind.Append($"        b.{(isStatic ? "StaticProperty" : "Property")}(\"{name}\", {reads}, {writes});\n");
    }

    /// <summary>
    /// In scripts, an event is a handle: a struct that contains the event's owner, with methods that add and remove listeners.
    /// </summary>
    void WriteEvent(TypeRow row, ITypeSymbol type, Member member, string name)
    {
        if (Find(row, type, member, name, found => found is IEventSymbol) is not IEventSymbol symbol) return;
        // An event onClick gets the handle OnClickEvent. The listener is at index 2, after the
        // handle itself, and reading it also registers the function that creates its delegate in
        // Callbacks.
        string handle = char.ToUpperInvariant(name[0]) + name.Substring(1) + "Event", listener = conversions.Read(symbol.Type, "2");
        // The name has the form of TypeRow.Name, and its prefix is what TypeRow.IsEventHandle
        // tests. Norq.Lua.CodeGen.Norq_UnitData+OnClickEvent thus gets the LuaName
        // Norq_UnitData.OnClickEvent, which is also valid in C# code.
        EventHandles[$"Norq.Lua.CodeGen.{row.BindingClass}+{handle}"] = member.Source;
        _code.Append($$"""
                static int {{name}}_event(nint L)
                {
                    Stack.PushUserdata(L, new {{handle}} { context = {{conversions.ReadReceiver(type)}} });
                    return 1;
                }


            """);
        _bind.Append($"        b.Property(\"{name}\", &{name}_event, null);\n");
        // The handle holds only the owner, so both methods act on the owner's event. Delegates are
        // removed by equality, so RemoveListener depends on Stack.CheckDelegate giving an equal
        // delegate for the same Lua function.
        _handles.Append($$"""

                public struct {{handle}}
                {
                    public {{symbols.Code(type)}} context;
                }

                public static class {{handle}}Binder
                {
                    static int AddListener(nint L)
                    {
                        Stack.CheckStructUserdata<{{handle}}>(L, 1).context.{{name}} += {{listener}};
                        return 0;
                    }

                    static int RemoveListener(nint L)
                    {
                        Stack.CheckStructUserdata<{{handle}}>(L, 1).context.{{name}} -= {{listener}};
                        return 0;
                    }

                    public static void Bind(UserData.Builder b)
                    {
                        b.Method("AddListener", &AddListener);
                        b.Method("RemoveListener", &RemoveListener);
                    }
                }

            """);
    }

    /// <summary>
    /// Returns the first public member that fits, from the nearest type that has the name. It
    /// reports a missing member itself, so callers just stop on null.
    /// </summary>
    ISymbol? Find(TypeRow row, ITypeSymbol type, Member member, string name, Func<ISymbol, bool> fits)
    {
        ISymbol? symbol = Symbols.Members(type, name).FirstOrDefault(fits);
        if (symbol == null) error(member.Source, $"{row.Name} has no {member.Kind.ToString().ToLowerInvariant()} {name}");
        return symbol;
    }

    /// <summary>
    /// An accessor that doesn't exist is null and counts as not public.
    /// </summary>
    static bool IsPublic(IMethodSymbol? accessor) => accessor?.DeclaredAccessibility == Accessibility.Public;
}
