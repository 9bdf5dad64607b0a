using System.Collections;
using Engine;

namespace Norq;

/// <summary>Shows the text beside it letter by letter.</summary>
[Stored]
public sealed partial class RichTextEffect : Engine.Behaviour
{
    public string Text { get => ""; set { } }
    public bool IsFinished => true;

    public void RunTypewriter(string text, int step = 30) { }
    public void StopTypewriter() { }
    public IEnumerator GetTypewriter(string writerText, string baseText = "", int stepPerSeconds = 30) { yield break; }
}
