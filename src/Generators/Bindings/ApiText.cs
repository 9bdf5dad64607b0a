using System.Collections.Generic;
using System.Linq;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Text;

namespace Generators;

/// <summary>A line of a declaration file. Errors in the declaration are reported there.</summary>
sealed class SourceLine(string path, int line)
{
    public Location Location => Location.Create(path, default, new LinePositionSpan(new LinePosition(line, 0), new LinePosition(line, 0)));
}

/// <summary>A line of types.api: a type that scripts can use.</summary>
sealed class TypeRow(string name, bool table, string? also, SourceLine source)
{
    /// <summary>
    /// Full name, with + before nested types: Norq.UnitData+Animation, Norq.Utils.Handle&lt;Norq.NavPath&gt;.
    /// </summary>
    public readonly string Name = name;
    public readonly bool Table = table;
    /// <summary>A second name for the type in Lua; null if it has only one.</summary>
    public readonly string? Also = also;
    public readonly SourceLine Source = source;

    public string? Namespace => Split < 0 ? null : Name.Substring(0, Split);

    /// <summary>Name of the type in Lua, such as UnitData_Animation for Norq.UnitData+Animation.</summary>
    public string LuaName
    {
        get
        {
            string name = Name.Substring(Split + 1);
            if (IsEventHandle) return name.Replace('+', '.'); // generated code also uses this as the type's name in C#
            int generic = name.IndexOf('<');
            return generic < 0 ? Flat(name) : name.Substring(0, generic) + "_" + Flat(name.Substring(generic + 1).TrimEnd('>'));
        }
    }

    public bool IsEventHandle => Name.StartsWith("Norq.Lua.CodeGen.");
    public string BindingClass => Flat(Namespace ?? "Tween").Replace(", ", "_") + "_" + LuaName.Replace(", ", "_");

    /// <summary>Index of the dot after the namespace; -1 if there is no namespace.</summary>
    int Split => (Name + "<").Substring(0, (Name + "<").IndexOf('<')).LastIndexOf('.');

    static string Flat(string name) => name.Replace('.', '_').Replace('+', '_');
}

/// <summary>One or more types of a declaration file, and the members that are declared for all of them.</summary>
sealed class TypeBlock
{
    public readonly List<(string Name, SourceLine Source)> Types = [];
    public readonly List<Member> Members = [];
}

enum Kind { Constructor, Method, Static, Property, StaticProperty, Operator, Event, Field, Value }

/// <summary>A line that declares one or more members of the same kind.</summary>
sealed class Member(Kind kind, SourceLine source)
{
    public readonly Kind Kind = kind;
    public readonly SourceLine Source = source;
    public List<string> Names = [];
    public bool CanRead = true, CanWrite = true;

    /// <summary>The receiver's type if this is a static method that scripts call like an instance method; otherwise null.</summary>
    public string? Receiver;
    /// <summary>The argument types of each overload, in the order of declaration.</summary>
    public List<List<string>> Forms = [];
    /// <summary>Type of a property's value.</summary>
    public string Type = "";
    /// <summary>For each name, the index of the field in the Lua table, or the number of the enumeration value.</summary>
    public List<long> Numbers = [];
}

/// <summary>Reads a declaration file. The notation is described in Api/README.md.</summary>
sealed class ApiText(string path, SourceText text)
{
    public readonly List<(SourceLine Source, string Message)> Errors = [];

    public IEnumerable<TypeRow> ReadRows()
    {
        foreach ((string line, SourceLine source) in Lines())
        {
            string[] ends = line.Split([" also "], 2, System.StringSplitOptions.None);
            string[] parts = ends[0].Split(["  "], 2, System.StringSplitOptions.None);
            string[] marks = parts.Length < 2 ? [] : parts[1].Split([' '], System.StringSplitOptions.RemoveEmptyEntries);
            if (marks.FirstOrDefault(mark => mark != "table") is { } unknown) Error(source, $"unknown mark '{unknown}'");
            yield return new TypeRow(parts[0].Trim(), marks.Contains("table"), ends.Length > 1 ? ends[1] : null, source);
        }
    }

    /// <summary>Reads the types with their members. Types in consecutive lines share the members that follow.</summary>
    public List<TypeBlock> ReadBlocks()
    {
        List<TypeBlock> blocks = [];
        bool open = false;
        foreach ((string line, SourceLine source) in Lines(withBlank: true))
        {
            if (line.Length == 0) open = false;
            else if (line[0] != ' ')
            {
                if (!open) blocks.Add(new TypeBlock());
                open = true;
                blocks[blocks.Count - 1].Types.Add((line, source));
            }
            else
            {
                open = false;
                if (blocks.Count == 0) Error(source, "a member needs a type above it");
                else if (ReadMember(line.Trim(), source) is { } member) blocks[blocks.Count - 1].Members.Add(member);
            }
        }
        return blocks;
    }

    IEnumerable<(string, SourceLine)> Lines(bool withBlank = false)
    {
        foreach (TextLine line in text.Lines)
        {
            string content = line.ToString();
            int comment = content.IndexOf('#');
            if (comment >= 0) content = content.Substring(0, comment);
            content = content.TrimEnd();
            if (content.Length > 0 || withBlank && comment < 0) yield return (content, new SourceLine(path, line.LineNumber));
        }
    }

    Member? ReadMember(string line, SourceLine source)
    {
        int at = 0;
        List<string> names = [];
        string word = Word(line, ref at);
        if (word is not ("constructor" or "operator"))
        {
            if (line.Length > at && line.IndexOf('(') < 0 && IsNumber(line.Split(',')[0].Trim().Split(' ').Last()))
                return ReadValues(line, source);
            names.Add(word);
            while (at < line.Length && line[at] == ',')
            {
                at++;
                names.Add(Word(line, ref at));
            }
            word = Word(line, ref at);
            if (word == "static" && line.Substring(at).StartsWith("property"))
            {
                Word(line, ref at);
                word = "static property";
            }
        }

        Kind? kind = word switch
        {
            "constructor" => Kind.Constructor,
            "operator" => Kind.Operator,
            "method" => Kind.Method,
            "static" => Kind.Static,
            "property" => Kind.Property,
            "static property" => Kind.StaticProperty,
            "event" => Kind.Event,
            "field" or "fields" => Kind.Field,
            _ => null,
        };
        if (kind == null)
        {
            Error(source, $"'{word}' isn't a kind of member");
            return null;
        }

        Member member = new(kind.Value, source) { Names = names };
        if (kind == Kind.Operator) names.Add(Word(line, ref at));
        string rest = line.Substring(at);
        switch (kind)
        {
            case Kind.Field:
                member.Numbers = rest.Split(',').Select(long.Parse).ToList();
                break;
            case Kind.Property or Kind.StaticProperty:
                if (rest.StartsWith("r/o")) member.CanWrite = false;
                if (rest.StartsWith("w/o")) member.CanRead = false;
                member.Type = member.CanRead && member.CanWrite ? rest : rest.Substring(3).Trim();
                if (member.Type.Length == 0) Error(source, "the property's type is missing");
                break;
            case Kind.Event:
                break;
            default:
                if (rest.StartsWith("receiver "))
                {
                    int end = rest.IndexOf(", (");
                    if (end < 0) end = rest.Length;
                    member.Receiver = rest.Substring(9, end - 9).Trim();
                    rest = rest.Substring(System.Math.Min(rest.Length, end + 1));
                }
                foreach (string form in SplitOutside(rest, ';')) ReadForm(member, form.Trim());
                break;
        }
        return member;
    }

    /// <summary>Reads an overload. Alternative types of an argument, as in (type | string), become separate overloads.</summary>
    void ReadForm(Member member, string form)
    {
        if (form.Length < 2 || form[0] != '(' || form[form.Length - 1] != ')')
        {
            Error(member.Source, $"'{form}' isn't a list of arguments in brackets");
            return;
        }
        List<List<string>> forms = [[]];
        string arguments = form.Substring(1, form.Length - 2).Trim();
        if (arguments.Length > 0)
            foreach (string argument in SplitOutside(arguments, ','))
                forms = [.. argument.Split('|').SelectMany(type => forms.Select(start => new List<string>(start) { type.Trim() }))];
        member.Forms.AddRange(forms);
    }

    /// <summary>Reads a line of enumeration values, such as "World 0, Self 1".</summary>
    Member ReadValues(string line, SourceLine source)
    {
        Member member = new(Kind.Value, source);
        foreach (string pair in line.Split(','))
        {
            string[] parts = pair.Split([' ', '='], System.StringSplitOptions.RemoveEmptyEntries);
            if (parts.Length != 2 || !long.TryParse(parts[1], out long value))
            {
                Error(source, $"'{pair.Trim()}' isn't a name with a number");
                continue;
            }
            member.Names.Add(parts[0]);
            member.Numbers.Add(value);
        }
        return member;
    }

    void Error(SourceLine source, string message) => Errors.Add((source, message));

    static bool IsNumber(string word) => long.TryParse(word, out _);

    /// <summary>Returns the next word, up to a space or a comma, and skips the spaces after it.</summary>
    static string Word(string line, ref int at)
    {
        while (at < line.Length && line[at] == ' ') at++;
        int start = at;
        while (at < line.Length && line[at] is not (' ' or ',')) at++;
        string word = line.Substring(start, at - start);
        while (at < line.Length && line[at] == ' ') at++;
        return word;
    }

    /// <summary>Splits only at separators outside of brackets.</summary>
    internal static List<string> SplitOutside(string text, char separator)
    {
        List<string> parts = [];
        int start = 0, depth = 0;
        for (int i = 0; i < text.Length; i++)
        {
            if (text[i] is '(' or '<') depth++;
            else if (text[i] is ')' or '>') depth--;
            else if (text[i] == separator && depth == 0)
            {
                parts.Add(text.Substring(start, i - start));
                start = i + 1;
            }
        }
        parts.Add(text.Substring(start));
        return parts;
    }
}
