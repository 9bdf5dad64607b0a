using System.Collections.Generic;
using System.Text;

namespace Norq.PlatformServices;

/// <summary>
/// The cookies of one host, in the order in which they first arrived. Attributes such as a path are treated as cookies, too, and sent back.
/// </summary>
public sealed class Cookie
{
    readonly OrderedDictionary<string, string> _values = [];

    public Cookie() { }
    public Cookie(string? text) => Set(text, clearExisting: false);

    /// <param name="text">Names with values, as in "a=1; b=2". Spaces are kept.</param>
    public void Set(string? text, bool clearExisting)
    {
        if (clearExisting) _values.Clear();
        foreach (string part in (text ?? "").Split(';'))
            if (part.IndexOf('=') is >= 0 and var end) Set(part[..end], part[(end + 1)..]);
    }

    public void Set(string name, string value) => _values[name] = value;

    public override string ToString()
    {
        var text = new StringBuilder();
        foreach ((string name, string value) in _values) text.Append(name).Append('=').Append(value).Append(';');
        return text.ToString();
    }
}

/// <summary>The cookies of all hosts. They are only kept in memory.</summary>
public sealed class CookieContainer
{
    readonly Dictionary<string, Cookie> _hosts = [];

    public Cookie this[System.Uri uri] => Get(uri);

    public bool Contains(System.Uri uri) => _hosts.ContainsKey(uri.Host);
    public Cookie Get(System.Uri uri) => _hosts[uri.Host];

    public void Set(System.Uri uri, string? text, bool clearExisting)
    {
        if (_hosts.TryGetValue(uri.Host, out Cookie? cookie)) cookie.Set(text, clearExisting);
        else _hosts.Add(uri.Host, new Cookie(text));
    }
}
