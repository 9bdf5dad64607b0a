using System;
using System.Collections;
using System.Collections.Generic;
using System.Linq;
using System.Text;
using Engine;
using Norq.Networking;

namespace Norq.PlatformServices;

/// <summary>
/// Sends web requests for the game and its scripts, several in parallel. Handles cookies and redirects, and reports progress each frame.
/// </summary>
[Stored]
public sealed partial class WebService : Component
{
    public CookieContainer Cookies { get; } = new();

    /// <param name="handler">Called with the finished request, whether it succeeded or not. Then the request is disposed.</param>
    public void Request(WebRequest request, Action<float>? progress, Action<WebRequest>? handler) =>
        StartRoutine(Run(request, progress, handler));

    public void Get(string uri, Action<float>? progress, Action<WebRequest>? handler) => Request(new WebRequest(uri), progress, handler);

    // The Post methods send a GET request if there is nothing to post.

    public void Post(string uri, IReadOnlyDictionary<string, string>? fields, Action<float>? progress, Action<WebRequest>? handler)
    {
        if (fields is not { Count: > 0 }) Get(uri, progress, handler);
        else
        {
            IEnumerable<string> pairs = fields.Select(field => $"{Uri.EscapeDataString(field.Key)}={Uri.EscapeDataString(field.Value)}");
            Request(CreateForm(uri, string.Join('&', pairs)), progress, handler);
        }
    }

    public void Post(string uri, byte[]? body, Action<float>? progress, Action<WebRequest>? handler) =>
        Request(body is { Length: > 0 } ? new WebRequest(uri, "POST", body) : new WebRequest(uri), progress, handler);

    public void Post(string uri, string? text, Action<float>? progress, Action<WebRequest>? handler) =>
        Post(uri, Encoding.UTF8.GetBytes(text ?? ""), progress, handler);

    /// <param name="text">Must already be escaped.</param>
    internal static WebRequest CreateForm(string uri, string text)
    {
        var request = new WebRequest(uri, "POST", Encoding.ASCII.GetBytes(text));
        request.SetHeader("Content-Type", "application/x-www-form-urlencoded");
        return request;
    }

    IEnumerator Run(WebRequest request, Action<float>? progress, Action<WebRequest>? handler)
    {
        int limit = request.redirectLimit, redirects = 0;
        try
        {
            while (true)
            {
                Send(request, redirects);
                while (!request.isDone)
                {
                    ReportProgress(ref progress, request.progress);
                    yield return null;
                }
                foreach (string cookie in request.GetResponseHeaders("set-cookie")) Cookies.Set(request.uri, cookie, clearExisting: false);
                if (redirects++ >= limit || FollowRedirect(request, isFirst: redirects == 1) is not { } next) break;
                request.Dispose();
                request = next;
            }
            if (request.responseCode == 0) Log.Warning("WebService", $"No answer from {AddressOf(request)}: {request.error}");
            handler?.Invoke(request);
        }
        finally
        {
            request.Dispose();
        }
    }

    /// <summary>A callback that throws isn't called again, but the request continues and its handler still receives the response.</summary>
    static void ReportProgress(ref Action<float>? progress, float value)
    {
        try
        {
            progress?.Invoke(value);
        }
        catch (Exception error)
        {
            Log.Exception("WebService", error);
            progress = null;
        }
    }

    void Send(WebRequest request, int redirects)
    {
        request.redirectLimit = 0; // redirects are followed by Run instead, so that each host receives only its own cookies
        if (Cookies.Contains(request.uri)) request.SetHeader("cookie", Cookies.Get(request.uri).ToString());
        string agent = request.GetHeader("User-Agent"), type = request.GetHeader("Content-Type");
        Log.Info("WebService", $"[{redirects}] {AddressOf(request)}. User-Agent: {agent}, Content-Type: {type}");
        request.Send();
    }

    /// <summary>The address for the log, without the query, which may contain secrets.</summary>
    static string AddressOf(WebRequest request) =>
        request.uri.GetComponents(UriComponents.SchemeAndServer | UriComponents.Path, UriFormat.UriEscaped);

    /// <summary>Returns the request to which the response redirects; null if there is no redirect to follow.</summary>
    static WebRequest? FollowRedirect(WebRequest request, bool isFirst)
    {
        // The codes 303, 307 and 308 are only followed after an earlier redirect. Otherwise, the caller's handler receives the response.
        int code = request.responseCode;
        if (code is not (301 or 302) && (isFirst || code is not (303 or 307 or 308))) return null;
        if (!Uri.TryCreate(request.uri, request.GetResponseHeaders("location").FirstOrDefault(), out Uri? uri)
            || uri.Scheme is not ("http" or "https")) return null;

        WebRequest next = code == 303 ? new WebRequest(uri) : new WebRequest(uri, request.method, request.body);
        next.sink = request.sink;
        next.sizeLimit = request.sizeLimit;
        next.silenceLimit = request.silenceLimit;
        foreach (string name in (string[])["User-Agent", "Content-Type"])
            if (request.GetHeader(name) is { Length: > 0 } value) next.SetHeader(name, value);
        return next;
    }
}
