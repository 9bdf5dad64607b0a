using System.Globalization;
using System.Reflection;
using System.Text;
using Engine;

namespace Norq.Arcade;

/// <summary>
/// The authored data of an action in an event graph. The action can change the values of this data's <see cref="ArcadeParam"/> fields.
/// </summary>
[Stored, Shared]
public abstract partial class ActionData
{
    static readonly StringBuilder s_text = new();

    /// <summary>
    /// First entry in the linked list of actions for this data, which are reused. Stored here, because a dictionary would be slower.
    /// </summary>
    internal Action? firstInstance;

    /// <summary>Creates an action for this data. Returns null if no C# class implements the action.</summary>
    protected internal virtual Action? CreateAction() => null;

    public virtual string GetName() => GetType().Name.Replace("Data", "");

    /// <summary>Returns the names and values of the fields, one field per line.</summary>
    public virtual string GetParams()
    {
        s_text.Clear();
        foreach (FieldInfo field in Fields) s_text.Append(field.Name).Append(": ").Append(TextOf(field)).Append('\n');
        return s_text.ToString();
    }

    /// <summary>Returns a description of what the action does.</summary>
    /// <param name="showTemplate">Whether to keep the fields' names in braces instead of replacing them with the fields' values.</param>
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
