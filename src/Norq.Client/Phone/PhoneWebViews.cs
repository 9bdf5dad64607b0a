using System;
using System.Collections.Generic;
using Engine;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>
/// Shows each web page as a panel with its text or address, and a button that opens the address in the desktop's browser. Scripts of the
/// pages don't run.
/// </summary>
static class PhoneWebViews
{
    const int SPACE = 1, CELL = 2, LINE = 3, EMPTY_LINE = 4;
    static readonly string[] s_gaps = ["", " ", "\t", "\n", "\n\n"];

    static readonly Dictionary<string, WebPage> s_pages = [];

    public static void Install()
    {
        PhoneClass views = PhoneClass.Of("webview.WebViewHandler");
        views.Do("createNativeWebView", a => s_pages[a.Text(0)] = new WebPage(a.Text(0)) { frame = ReadFrame(a, 1) });
        views.Do("destoryWebViewWithTag", a =>
        {
            if (!s_pages.Remove(a.Text(0), out WebPage? page)) return;
            page.Hide();
            AndroidUtils.Reply("WebViewDidDestroy", page.tag);
        });
        Do("showWebViewWithTag", 0, (page, _) =>
        {
            page.Show();
            AndroidUtils.Reply("WebViewDidShow", page.tag);
        });
        Do("hideWebViewWithTag", 0, (page, _) => Close(page));
        Do("setFrame", 4, (page, a) => page.frame = ReadFrame(a, 0));
        Do("setControlType", 1, (page, a) => page.canClose = a.Text(0) != "NONE");
        Do("loadRequest", 1, (page, a) => Load(page, a.Text(0), a.Text(0)));
        Do("loadHTMLString", 2, (page, a) => Load(page, a.Text(1), ReadText(a.Text(0))));
        Do("loadData", 5, (page, a) => Load(page, a.Text(4), ReadText(System.Text.Encoding.UTF8.GetString((byte[])a[0]!))));
        Do("reloadWebViewWithTag", 0, (page, _) => Load(page, page.address, page.text));
        Do("evaluateJavaScriptFromString", 1, (page, _) =>
            AndroidUtils.Reply("WebViewDidFinishEvaluatingJS", ("tag", page.tag), ("result", "")));
        views.Ignore("stopLoadingWebViewWithTag", "setCanHide", "setCanBounce", "setShowLoadingSpinner",
            "setAutoShowWhenLoadComplete", "setScalesPageToFit", "setBackgroundColor", "addNewScheme", "clearCache");

        void Do(string method, int tag, Action<WebPage, PhoneArguments> action) => views.Do(method, a =>
        {
            if (s_pages.TryGetValue(a.Text(tag), out WebPage? page)) action(page, a);
        });
    }

    /// <summary>
    /// Closes a page and notifies the game, but only once.
    /// A second notification could arrive when the game has already opened the next page in the same view.
    /// </summary>
    public static void Close(WebPage page)
    {
        if (!page.isShown) return;
        page.Hide();
        // Otherwise, the old text would stay visible if the next page has an invalid address.
        page.Fill("", "");
        AndroidUtils.Reply("WebViewDidHide", page.tag);
    }

    static void Load(WebPage page, string address, string text)
    {
        page.Fill(address, text);
        AndroidUtils.Reply("WebViewDidStartLoad", page.tag);
        AndroidUtils.Reply("WebViewDidFinishLoad", ("tag", page.tag), ("url", address));
    }

    /// <summary>Reads x, y, width and height as fractions of the screen. The origin is the screen's upper left corner.</summary>
    static Rect ReadFrame(PhoneArguments a, int first) =>
        new(a.Number(first), a.Number(first + 1), a.Number(first + 2), a.Number(first + 3));

    /// <summary>
    /// Returns the text of a page, with a line for each block. As in a browser, line breaks and indentation of the source don't matter.
    /// </summary>
    internal static string ReadText(string html)
    {
        var text = new System.Text.StringBuilder();
        int gap = 0; // the widest separator since the last character of text: SPACE to EMPTY_LINE, or 0 for none
        for (int i = 0; i < html.Length; i++)
        {
            if (html[i] is ' ' or '\t' or '\r' or '\n')
            {
                gap = Math.Max(gap, SPACE);
                continue;
            }
            // A "<" that opens no tag, as in "1 < 2", is text.
            if (html[i] != '<' || i + 1 < html.Length && !char.IsAsciiLetter(html[i + 1]) && html[i + 1] is not ('/' or '!'))
            {
                if (text.Length > 0) text.Append(s_gaps[gap]);
                gap = 0;
                text.Append(html[i]);
                continue;
            }
            string last = string.CompareOrdinal(html, i, "<!--", 0, 4) == 0 ? "-->" : ">";
            int end = html.IndexOf(last, i, StringComparison.Ordinal);
            if (end < 0) break;
            string tag = html[(i + 1)..end].TrimStart('/').Split(' ', '/', '\n')[0].ToLowerInvariant();
            if (tag is "script" or "style" or "title")
            {
                int close = html.IndexOf("</" + tag, end, StringComparison.OrdinalIgnoreCase);
                end = close < 0 ? -1 : html.IndexOf('>', close);
                if (end < 0) break;
            }
            else if (tag is "br" && gap >= LINE) gap = EMPTY_LINE;
            else if (tag is "p" or "br" or "div" or "li" or "tr" or ['h', >= '1' and <= '6']) gap = Math.Max(gap, LINE);
            else if (tag is "td" or "th") gap = Math.Max(gap, CELL);
            i = end + last.Length - 1;
        }
        return System.Net.WebUtility.HtmlDecode(text.ToString()).Trim();
    }
}
