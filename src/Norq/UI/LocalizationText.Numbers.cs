/*
 * Converts integer arguments to strings and hands them to the all-string overloads, so both kinds
 * of argument take the same path: Bind builds the key from the id, and Format fills the localized
 * text.
 */
using System.Globalization;

namespace Norq;

// Overloads for scripts that pass integers instead of strings.
public sealed partial class LocalizationText
{
    public LocalizationText? Bind(int key) => Bind(Text(key));
    public LocalizationText? Bind(int key, string key1) => Bind(Text(key), key1);
    public LocalizationText? Bind(int key, int key1) => Bind(Text(key), Text(key1));
    public LocalizationText? Bind(string key, int key1) => Bind(key, Text(key1));

    public void Format(int arg0) => Format(Text(arg0));
    public void Format(int arg0, string arg1) => Format(Text(arg0), arg1);
    public void Format(int arg0, int arg1) => Format(Text(arg0), Text(arg1));
    public void Format(string arg0, int arg1) => Format(arg0, Text(arg1));
    public void Format(int arg0, string arg1, string arg2) => Format(Text(arg0), arg1, arg2);
    public void Format(int arg0, string arg1, int arg2) => Format(Text(arg0), arg1, Text(arg2));
    public void Format(int arg0, int arg1, string arg2) => Format(Text(arg0), Text(arg1), arg2);
    public void Format(int arg0, int arg1, int arg2) => Format(Text(arg0), Text(arg1), Text(arg2));
    public void Format(string arg0, int arg1, string arg2) => Format(arg0, Text(arg1), arg2);
    public void Format(string arg0, int arg1, int arg2) => Format(arg0, Text(arg1), Text(arg2));
    public void Format(string arg0, string arg1, int arg2) => Format(arg0, arg1, Text(arg2));

    /// <summary>
    /// Some cultures write the minus sign with another character, which would change the key that
    /// Bind builds. Because placeholders receive strings, a numeric format inside one has no
    /// effect.
    /// </summary>
    static string Text(int number) => number.ToString(CultureInfo.InvariantCulture);
}
