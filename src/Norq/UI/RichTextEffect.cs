using System;
using System.Collections;
using System.Collections.Generic;
using System.Globalization;
using System.Text;
using Engine;
using Text;

namespace Norq;

/// <summary>
/// Shows the text on the same object letter by letter. Formatting tags are added as a whole, and take no time.
/// </summary>
[Stored]
public sealed partial class RichTextEffect : Behaviour
{
    readonly StringBuilder _shown = new();
    /// <summary>Start and length of each formatting tag that the typewriter hasn't reached yet.</summary>
    readonly Queue<(int start, int length)> _tags = new();
    RichText? _richText;
    Routine? _typewriter;

    /// <summary>
    /// The text component, which is cleared when it is first accessed. This may happen before <see cref="OnCreate"/>, because scripts fill
    /// dialogues before they show them.
    /// </summary>
    RichText richText
    {
        get
        {
            if (_richText is not null) return _richText;
            _richText = GetComponent<RichText>() ?? throw new InvalidOperationException($"'{name}' has no text component");
            _richText.text = "";
            return _richText;
        }
    }

    /// <summary>A running typewriter overwrites a text that is set here.</summary>
    public string? Text { get => richText.text; set => richText.text = value; }
    public bool IsFinished => _typewriter?.isDone ?? true;

    protected override void OnCreate() => _ = richText;
    protected override void OnDestroy() => StopTypewriter();

    /// <param name="step">Letters per second.</param>
    public void RunTypewriter(string text, int step = 30)
    {
        StopTypewriter();
        _typewriter = StartRoutine(GetTypewriter(text, "", step));
    }

    public void StopTypewriter()
    {
        _typewriter?.Stop();
        _typewriter = null;
    }

    /// <summary>Returns the typewriter as a routine, which has to be continued once per frame.</summary>
    /// <param name="baseText">Text that is visible from the start.</param>
    public IEnumerator GetTypewriter(string? writerText, string? baseText = "", int stepPerSeconds = 30)
    {
        baseText ??= "";
        writerText ??= "";
        float dueLetters = 0;
        _shown.Clear().Append(baseText);
        FindTags(writerText);
        richText.text = baseText;
        yield return null;
        while (true)
        {
            dueLetters += Time.deltaTime * stepPerSeconds;
            if (dueLetters >= 1)
            {
                int letters = (int)dueLetters;
                if (letters + _shown.Length >= baseText.Length + writerText.Length) break;
                dueLetters -= letters + Type(writerText, baseText.Length, letters);
                richText.text = _shown.ToString();
            }
            yield return null;
        }
        richText.text = baseText + writerText;
        _shown.Clear();
    }

    /// <summary>
    /// Appends the next characters to the visible text, not counting tags. Doesn't split emojis, so it may append more than requested, and
    /// returns how many more.
    /// </summary>
    int Type(string text, int baseLength, int letters)
    {
        int written = _shown.Length - baseLength;
        while (_tags.TryPeek(out (int start, int length) tag) && tag.start < written + letters)
        {
            _tags.Dequeue();
            int before = Math.Max(0, tag.start - written);
            _shown.Append(text, written, before + tag.length);
            letters -= before;
            written = _shown.Length - baseLength;
        }
        int due = Math.Min(written + letters, text.Length), end = written;
        while (end < due) end += StringInfo.GetNextTextElementLength(text.AsSpan(end));
        _shown.Append(text, written, end - written);
        return end - due;
    }

    /// <summary>A tag starts at an opening bracket. It ends at the next closing one, or at U+FE41, a bracket for vertical text.</summary>
    void FindTags(string text)
    {
        _tags.Clear();
        int start = -1;
        for (int i = 0; i < text.Length; i++)
        {
            if (text[i] == '<' && start < 0) start = i;
            else if (text[i] is '>' or '\uFE41' && start >= 0)
            {
                _tags.Enqueue((start, i - start + 1));
                start = -1;
            }
        }
    }
}
