using System;
using System.Collections;
using System.Collections.Generic;
using System.Globalization;
using System.Text;
using Engine;
using Text;

namespace Norq;

/// <summary>
/// Shows the text beside it letter by letter. A tag is never seen in parts: it comes whole when its turn has come, and costs nothing.
/// </summary>
[Stored]
public sealed partial class RichTextEffect : Behaviour
{
    readonly StringBuilder _shown = new();
    /// <summary>Where tags begin, and how long they are.</summary>
    readonly Queue<(int start, int length)> _tags = new();
    RichText? _richText;
    Routine? _typewriter;

    /// <summary>Empty when it is first asked for: scripts fill dialogues before they show them, so before this component's creation.</summary>
    RichText richText
    {
        get
        {
            if (_richText is not null) return _richText;
            _richText = GetComponent<RichText>() ?? throw new InvalidOperationException($"'{name}' has no text to type");
            _richText.text = "";
            return _richText;
        }
    }

    /// <summary>Writing it doesn't stop a typewriter.</summary>
    public string? Text { get => richText.text; set => richText.text = value; }
    public bool IsFinished => _typewriter?.isDone ?? true;

    protected override void OnCreate() => _ = richText;
    protected override void OnDestroy() => StopTypewriter();

    /// <param name="step">Letters a second.</param>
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

    /// <summary>For callers who go on with it themselves, once a frame.</summary>
    /// <param name="baseText">Is there from the beginning.</param>
    public IEnumerator GetTypewriter(string? writerText, string? baseText = "", int stepPerSeconds = 30)
    {
        baseText ??= "";
        writerText ??= "";
        float owed = 0;
        _shown.Clear().Append(baseText);
        FindTags(writerText);
        richText.text = baseText;
        yield return null;
        while (true)
        {
            owed += Time.deltaTime * stepPerSeconds;
            if (owed >= 1)
            {
                int letters = (int)owed;
                if (letters + _shown.Length >= baseText.Length + writerText.Length) break;
                owed -= letters + Type(writerText, baseText.Length, letters);
                richText.text = _shown.ToString();
            }
            yield return null;
        }
        richText.text = baseText + writerText;
        _shown.Clear();
    }

    /// <summary>Returns how many more it took: a letter of several characters, such as an emoji, comes whole.</summary>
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

    /// <summary>A tag goes from the first bracket that opens to the next that closes, also in its upright form.</summary>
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
