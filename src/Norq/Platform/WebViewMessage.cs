using System;
using System.Collections.Generic;
using System.Globalization;
using Norq.Utils;

namespace Norq.PlatformServices;

/// <summary>A message from a web page to the game. The page sends it by opening an address whose scheme the game has registered.</summary>
public sealed class WebViewMessage
{
    public string? URL, Scheme, Host;
    public Dictionary<string, string?> Arguments = [];

    internal static WebViewMessage Read(Dictionary<string, object?> values)
    {
        var message = new WebViewMessage
        {
            URL = values.GetIfAvailable<string>("url"),
            Scheme = values.GetIfAvailable<string>("url-scheme"), Host = values.GetIfAvailable<string>("host"),
        };
        if (values.GetValueOrDefault("arguments") is Dictionary<string, object?> arguments)
            foreach ((string key, object? value) in arguments)
                message.Arguments[key] = Convert.ToString(value, CultureInfo.InvariantCulture);
        return message;
    }

    public override string ToString() => $"[WebViewMessage Scheme={Scheme}, Host={Host}, Arguments={Json.Write(Arguments)}]";
}
