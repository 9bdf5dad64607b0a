/*
 * Holds one argument together with its kind, which the implicit conversions set from the static
 * type of the value passed. Text and objects share one field, and flags are kept in Integer, so
 * Kind must be checked to tell the cases apart.
 */
namespace Engine;

/// <summary>
/// None has the value 0, so a default CallArgument means no argument.
/// </summary>
public enum ArgumentKind { None, Text, Integer, Number, Flag, Reference }

/// <summary>The argument of a method that is called by name: a single value, or none.</summary>
public readonly struct CallArgument
{
    public readonly ArgumentKind Kind;
    public readonly int Integer;
    public readonly float Number;
    readonly object? _reference;

    CallArgument(ArgumentKind kind, int integer = 0, float number = 0, object? reference = null)
    {
        Kind = kind;
        Integer = integer;
        Number = number;
        _reference = reference;
    }

    /// <summary>
    /// Null for other kinds, but also for a null string, whose Kind is still Text.
    /// </summary>
    public string? Text => _reference as string;
    public bool Flag => Integer != 0;
    public Object? Reference => _reference as Object;

    public static implicit operator CallArgument(string? text) => new(ArgumentKind.Text, reference: text);
    public static implicit operator CallArgument(int integer) => new(ArgumentKind.Integer, integer);
    public static implicit operator CallArgument(float number) => new(ArgumentKind.Number, number: number);
    public static implicit operator CallArgument(bool flag) => new(ArgumentKind.Flag, flag ? 1 : 0);
    public static implicit operator CallArgument(Object? reference) => new(ArgumentKind.Reference, reference: reference);
}
