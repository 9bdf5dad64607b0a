using System;
using System.Net.Http;
using Engine;

namespace Norq;

public partial class Platform
{
    static readonly HttpClient s_web = new();

    /// <summary>The handler gets the response's code and body; 0 and nothing when there was none.</summary>
    public static async void WebGet(string uri, string? headerJson, Action<float>? progress, Action<int, byte[]?>? handler)
    {
        int code = 0;
        byte[]? body = null;
        try
        {
            using HttpResponseMessage response = await s_web.GetAsync(uri).ConfigureAwait(false);
            body = await response.Content.ReadAsByteArrayAsync().ConfigureAwait(false);
            code = (int)response.StatusCode;
        }
        catch (Exception error) when (error is HttpRequestException or OperationCanceledException or InvalidOperationException)
        {
            Log.Warning("WebService", error.Message);
        }
        MainThread.Post(() => handler?.Invoke(code, body));
    }
}
