using System;
using System.Collections.Generic;
using System.IO;
using System.Text;
using System.Text.Json;
using Engine;
using Norq.Networking;
using Norq.PlatformServices;
using Norq.Utils;

namespace Norq;

// Web requests. Headers are a JSON object of strings. Handlers receive the status code (0 without a response) and the content, if any.
public partial class Platform
{
    WebService _web = null!;

    public static void WebGet(string uri, string? headerJson, Action<float>? progress, Action<int, byte[]?>? handler) =>
        Send(new WebRequest(uri), ReadHeaders(headerJson), progress, handler);

    public static void WebGetStr(string uri, string? headerJson, Action<float>? progress, Action<int, string>? handler) =>
        WebGet(uri, headerJson, progress, AsText(handler));

    /// <summary>Sends the body unchanged if the headers contain a "Content-Type". Otherwise sends it as escaped form data.</summary>
    public static void WebPost(string uri, string? headerJson, string? body, Action<float>? progress, Action<int, byte[]?>? handler)
    {
        Dictionary<string, object?> headers = ReadHeaders(headerJson);
        bool hasType = headers.GetValueOrDefault("Content-Type") is string { Length: > 0 };
        if (headers.GetValueOrDefault("Content-Type") is "") headers.Remove("Content-Type");
        WebRequest request = hasType
            ? new WebRequest(uri, "POST", Encoding.UTF8.GetBytes(body ?? ""))
            : WebService.CreateForm(uri, Uri.EscapeDataString(body ?? ""));
        Send(request, headers, progress, handler);
    }

    public static void WebPostStr(string uri, string? headerJson, string? body, Action<float>? progress, Action<int, string>? handler) =>
        WebPost(uri, headerJson, body, progress, AsText(handler));

    /// <summary>Loads an image, such as a PNG or JPEG file. The handler receives null if the response isn't a usable image.</summary>
    public static void WebGetTexture(string uri, Action<float>? progress, Action<int, Texture2D?>? handler)
    {
        Texture2D? texture = null;
        var request = new WebRequest(uri) { sink = file => texture = Decode(file) };
        Send(request, ReadHeaders(null), progress, (code, _) => handler?.Invoke(code, texture));
    }

    static void Send(WebRequest request, Dictionary<string, object?> headers, Action<float>? progress, Action<int, byte[]?>? handler)
    {
        foreach ((string name, object? value) in headers)
            request.SetHeader(name, value as string ?? throw new InvalidDataException($"The header \"{name}\" must be a string."));
        Instance!._web.Request(request, progress, finished =>
            handler?.Invoke(finished.responseCode, finished.data is { Length: > 0 } body ? body : null));
    }

    static Action<int, byte[]?> AsText(Action<int, string>? handler) =>
        (code, body) => handler?.Invoke(code, Encoding.UTF8.GetString(body ?? []));

    /// <summary>
    /// Returns the headers with case-insensitive names, and adds a user agent if there is none. Text that isn't valid JSON is ignored.
    /// </summary>
    static Dictionary<string, object?> ReadHeaders(string? json)
    {
        Dictionary<string, object?> headers = new(StringComparer.OrdinalIgnoreCase);
        try
        {
            if (json is not (null or "null"))
                foreach ((string name, object? value) in Json.ReadObject(json)) headers[name] = value;
        }
        catch (JsonException)
        {
        }
        headers.TryAdd("User-Agent", ServerConnection.USER_AGENT);
        return headers;
    }

    /// <summary>Returns null if the file isn't a usable image.</summary>
    internal static Texture2D? Decode(byte[] file)
    {
        try
        {
            Texture2D texture = Texture2D.FromFile(file);
            texture.wrap = GpuWrap.Clamp; // otherwise filtering would blend the bottom row into the top edge
            texture.isCutOut = true;
            return texture.width > 0 ? texture : null; // reading the width decodes the image
        }
        catch (InvalidDataException error)
        {
            Log.Warning("WebService", error.Message);
            return null;
        }
    }
}
