using System.Diagnostics.CodeAnalysis;
using Engine;
using Norq.Localization;
using Text;

namespace Norq;

/// <summary>
/// Shows the localized text of a key in the text component on the same object. <see cref="Bind(string)"/> fills placeholders in the key,
/// and <see cref="Format(string)"/> those in the text.
/// </summary>
[Stored]
public sealed partial class LocalizationText : Behaviour
{
    [Stored] internal string id = "";

    RichText? _text;
    /// <summary>
    /// The key of the localized text. Null until it is first set, and empty while <see cref="id"/> has placeholders that aren't filled yet.
    /// </summary>
    string? _key;

    public string Id => id;

    public LocalizationText? Bind(string key) => Bind([key]);
    public LocalizationText? Bind(string key, string key1) => Bind([key, key1]);

    public void Format(string arg0) => Format([arg0]);
    public void Format(string arg0, string arg1) => Format([arg0, arg1]);
    public void Format(string arg0, string arg1, string arg2) => Format([arg0, arg1, arg2]);

    public void SetText(string? text)
    {
        _text ??= GetComponent<RichText>(); // scripts may fill a list item before it is first shown, and so before OnCreate
        if (_text != null) _text.text = text;
    }

    public void SetTextIntern(string? key, string? text) => SetText(text);

    protected override void OnCreate()
    {
        _text = GetComponent<RichText>();
        if (_text != null && string.IsNullOrEmpty(_key)) _key = LocalizationUtil.HasPattern(id) ? "" : id;
    }

    protected override void OnEnable() => Refresh();

    LocalizationText? Bind(object?[] parts)
    {
        if (LocalizationUtil.TryGetFormatFromPattern(id, out string? format))
        {
            _key = string.Format(format, parts);
            Refresh();
        }
        return this;
    }

    void Format(object?[] arguments)
    {
        if (_key is null) OnCreate();
        if (!TryGetText(out string? text)) return;
        if (LocalizationUtil.TryGetFormatFromPattern(text, out string? format)) SetText(string.Format(format, arguments));
    }

    void Refresh()
    {
        if (TryGetText(out string? text) && !LocalizationUtil.HasPattern(text)) SetText(text);
    }

    bool TryGetText([NotNullWhen(true)] out string? text)
    {
        text = null;
        if (string.IsNullOrEmpty(_key)) return false;
        bool isFound = LocalizationSystem.Instance.TryGetText(_key, out text);
        if (!isFound) LocalizationSystem.Instance.ReportMissing(_key);
        return isFound;
    }
}
