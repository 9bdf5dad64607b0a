/*
 * Checks what scripts see when they use text components: how Lua values are converted, when change
 * events fire, and which error a wrong call gives. The test method hands HELPERS and one script to
 * ScriptLines.Values, which runs both in a new Lua state with the program's types bound and joins
 * the returned values with ' | '. No state passes from one case to the next through Lua, so a case
 * has to create the components it needs. Expected lines depend on Lua's number formatting: an
 * integer prints as 2, a float as 1.0.
 */
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Runs short scripts that use texts, input fields, dropdowns and localised texts.</summary>
public class TextApiTests
{
    /// <summary>
    /// These locals stand in front of the script in the same chunk, so the script can use them
    /// directly. C puts a component of the given type on a new object that already has a
    /// RectTransform, and returns the component. Its parameter hides the outer T, which holds the
    /// Text namespace, so inside C the name means the component type. Calling C twice gives two
    /// separate objects, as in the cases where a dropdown gets another object's text as its
    /// caption.
    /// </summary>
    const string HELPERS = """
        local N, T, SO, V4 = Norq, Text, Engine.SceneObject, Engine.Vector4
        local function C(T) return SO('x', {Engine.RectTransform}):AddComponent(T) end
        """;

    /// <summary>
    /// In the case that expects 10, setting value 1 adds "1" and setting it again adds nothing;
    /// SetValueWithoutNotify(2) is silent, 9 is clamped to the last index 2 and so changes nothing,
    /// and 0 adds "0". Removing an option while the last is chosen makes value read 1 instead of 2.
    /// Setting x on maskOffset changes a copy, so 1.0 remains. A call that fits no overload by its
    /// argument count fails with "failed to match arguments"; one with a fitting count but a wrong
    /// type gets "bad argument" with the types possible at that position.
    /// </summary>
    [Theory]
    [InlineData("""
        local t = C(T.RichTextUI)
        t.text = 5
        t.maxVisibleCharacters = 2.9
        local a, b = t.text, t.maxVisibleCharacters
        t.text = nil
        return a, b, t.text, t.canvasRenderer, t.preferredWidth
        """, "5 | 2 | nil | nil | 0.0")]
    [InlineData("""
        local t = C(T.RichTextUI)
        t:ForceMeshUpdate()
        t:ForceMeshUpdate(nil)
        t:ForceMeshUpdate(true, true)
        t:UpdateVertexData()
        t:Rebuild(3)
        return E(t.ForceMeshUpdate, t, 1, 2, 3), E(t.UpdateVertexData, t, 1, 2), t:GetTextInfo('a') ~= nil
        """,
        "failed to match arguments of method RichTextUI::ForceMeshUpdate | "
        + "failed to match arguments of method RichTextUI::UpdateVertexData | true")]
    [InlineData("""
        local t = C(T.RichTextUI)
        t.maskOffset = V4(1, 2, 3, 4)
        t.maskOffset.x = 9
        return t.maskOffset.x, t.mesh ~= nil, t:GetModifiedMaterial(nil), t.materialForRendering ~= nil
        """, "1.0 | true | nil | true")]
    [InlineData("""
        local f, n = C(T.RichInputField), 0
        f.onValueChanged:AddListener(function(s) n = n + #s end)
        f.text = 'ab'
        f.text = 'ab'
        f:SetTextWithoutNotify('abc')
        f.caretPosition = 2
        return n, f.text, f.isFocused, f.selectionFocusPosition, f.selectionStringAnchorPosition
        """, "2 | abc | false | 2 | 2")]
    [InlineData("""
        local f = C(T.RichInputField)
        f.onValueChanged:AddListener(function() error('no') end)
        f.onSelect = f.onDeselect
        return E(function() f.text = 'x' end):match('no'), f.onSelect == f.onDeselect,
            E(function() f.onEndEdit = f.onSelect end) ~= false
        """, "no | true | true")]
    // Dropdowns
    [InlineData("""
        return E(T.RichDropdown.OptionData, 5), T.RichDropdown.OptionData(5, nil).text,
            T.RichDropdown_OptionData('a').text, T.RichDropdown.OptionData(nil).text, E(T.RichDropdown.OptionData, 1, 2, 3)
        """,
        "bad argument #1 to 'OptionData::.ctor' (String or Sprite expected, got 5) | "
        + "5 | a | nil | failed to match arguments of constructor OptionData")]
    [InlineData("""
        local d, n = C(T.RichDropdown), ''
        for _, t in ipairs{'a', 'b', 'c'} do d.options:Add(T.RichDropdown.OptionData(t)) end
        d.onValueChanged:AddListener(function(i) n = n .. i end)
        d.value = 1
        d.value = 1
        d:SetValueWithoutNotify(2)
        d.value = 9
        d.value = 0
        d.options = nil
        return n, d.options.Count, d.value
        """, "10 | 0 | 0")]
    [InlineData("""
        local d = C(T.RichDropdown)
        for _, t in ipairs{'a', 'b', 'c'} do d.options:Add(T.RichDropdown.OptionData(t)) end
        d.value = 2
        d.options:RemoveAt(0)
        return d.value
        """, "1")]
    [InlineData("""
        local d, t = C(T.RichDropdown), C(T.RichTextUI)
        d:AddOptions(nil)
        d.options:Add(T.RichDropdown.OptionData('a'))
        d.captionText = t
        local s = t.text
        d:ClearOptions()
        s = s .. t.text
        d.options:Add(T.RichDropdown.OptionData('b'))
        d.value = 0
        s = s .. t.text
        d.captionText = nil
        d.onValueChanged = nil
        return s, d.captionText, d.onValueChanged
        """, "ab | nil | nil")]
    // A dropdown overwrites the text of its caption only when it has to show another option.
    [InlineData("""
        local d, t = C(T.RichDropdown), C(T.RichTextUI)
        d.captionText = t
        t.text = 'none yet'
        d.value = 0
        local s = t.text
        d.options:Add(T.RichDropdown.OptionData('a'))
        d.value = 0
        s = s .. ', ' .. t.text
        t.text = 'by a'
        d.value = 0
        return s .. ', ' .. t.text
        """, "none yet, a, by a")]
    [InlineData("""
        local d = C(T.RichDropdown)
        return E(d.AddOptions, d), E(d.AddOptions, d, 5), E(d.AddOptions, d, {'a'}):match('has not been bound as UserData')
        """,
        "failed to match arguments of method RichDropdown::AddOptions | "
        + "bad argument #1 to 'RichDropdown::AddOptions' (List`1 or List`1 or List`1 expected, got 5) | has not been bound as UserData")]
    // Localised texts
    [InlineData("""
        local t = C(N.LocalizationText)
        return t:Bind('x') == t, t.Id, E(t.Bind, t), E(t.Format, t, 1, 2, 3, 4), E(t.Format, t, 1, true),
            E(t.Format, t, 'a', true), E(t.Format, t, 'a', 'b', true), E(t.Format, t, 1, 'b', true)
        """,
        "true |  | failed to match arguments of method LocalizationText::Bind | "
        + "failed to match arguments of method LocalizationText::Format | "
        + "bad argument #2 to 'LocalizationText::Format' (String or Int32 expected, got true) | "
        + "bad argument #2 to 'LocalizationText::Format' (Int32 or String expected, got true) | "
        + "bad argument #3 to 'LocalizationText::Format' (Int32 or String expected, got true) | "
        + "bad argument #3 to 'LocalizationText::Format' (String or Int32 expected, got true)")]
    [InlineData("""
        local s = ''
        for _, t in ipairs{'', 'apple', 'Zed', '1abc', '李白', '安', '\u{9FBC}'} do
            s = s .. tostring(N.LanguageInitial.GetInitialFirstChar(t))
        end
        return s, E(N.LanguageInitial.GetInitialFirstChar, nil) ~= false
        """, "*AZ*LA* | true")]
    public void Scripts_get_the_expected_results(string script, string results) => TestEngine.Run(() =>
        Assert.Equal(results, ScriptLines.Values(HELPERS, script)));
}
