using Engine;

namespace Norq.Client;

/// <summary>One web view's panel.</summary>
sealed class WebPage(string tag)
{
    public readonly string tag = tag;
    public Rect frame;
    public bool canClose;
    public string address = "", text = "";

    public void Fill(string address, string text) => (this.address, this.text) = (address, text);
    public void Show() { }
    public void Hide() { }
}
