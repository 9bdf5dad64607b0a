using System.Globalization;
using System.Reflection;
using System.Text;
using Engine;

namespace Norq.Arcade;

/// <summary>What shall be done. It belongs to the graph; only variables in it are ever written.</summary>
[Stored, Shared]
public abstract partial class ActionData
{
    static readonly StringBuilder s_text = new();

    /// <summary>
    /// The first of those who do it. They stay here for the next time: to look them up would take as long as a short action.
    /// </summary>
    internal Action? doer;

    /// <summary>Makes who does it. Null when nobody can.</summary>
    protected internal virtual Action? CreateAction() => null;

    public virtual string GetName() => GetType().Name.Replace("Data", "");

    /// <summary>A line for each field.</summary>
    public virtual string GetParams()
    {
        s_text.Clear();
        foreach (FieldInfo field in Fields) s_text.Append(field.Name).Append(": ").Append(TextOf(field)).Append('\n');
        return s_text.ToString();
    }

    /// <summary>What it does, in words.</summary>
    /// <param name="showTemplate">Leaves the places of the values as they are.</param>
    public virtual string GetDescription(bool showTemplate)
    {
        if (GetType().GetCustomAttribute<ArcadeActionDescriptionAttribute>() is not { } description) return GetName();
        string text = description.Template;
        if (showTemplate) return text;
        foreach (FieldInfo field in Fields) text = text.Replace($"{{{field.Name}}}", $"<color=#E7AA5EFF>{TextOf(field) ?? "null"}</color>");
        return text;
    }

    FieldInfo[] Fields => GetType().GetFields(
        BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly);

    string? TextOf(FieldInfo field) => field.GetValue(this) is { } value ? string.Format(CultureInfo.InvariantCulture, "{0}", value) : null;
}
