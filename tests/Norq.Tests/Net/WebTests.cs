/*
 * Tests web requests at three levels: the Platform functions that scripts use, the WebService
 * behind them, and single WebRequest objects. Local HTTP servers give prepared answers, and Site
 * also records what it was asked, so a test can check both the result and the requests that led to
 * it. Most tests run inside Services.Run, start a request whose callback stores its result in a
 * local variable, and let Services.WaitFor wait until it is set. A response code of 0 means that
 * no usable answer was received.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.IO.Compression;
using System.Linq;
using System.Net.Http;
using System.Net.Sockets;
using System.Text;
using System.Threading.Tasks;
using Engine;
using Engine.UI;
using Norq.DevServers;
using Norq.Lua;
using Norq.Networking;
using Norq.PlatformServices;
using Norq.Tests.Lua;
using Norq.Tests.Platforms;
using Xunit;

namespace Norq.Tests.Net;

public class WebTests
{
    /// <summary>Answers from a table of paths, and records the requests.</summary>
    sealed class Site : HttpServer
    {
        public readonly Dictionary<string, (int code, byte[] body, string[] headers)> Pages = [];
        public readonly List<HttpQuery> Queries = [];
        /// <summary>
        /// Streams are compared by reference, so the count is the number of different TCP
        /// connections that brought requests.
        /// </summary>
        public readonly HashSet<NetworkStream> Connections = [];

        public void Add(string path, int code, string body, params string[] headers) =>
            Pages.Add(path, (code, Encoding.UTF8.GetBytes(body), headers));

        protected override async Task Answer(HttpQuery query, NetworkStream client)
        {
            // Requests on several connections can be answered at the same time, so the records are
            // guarded by a lock, also in Take.
            lock (Queries)
            {
                Queries.Add(query);
                Connections.Add(client);
            }
            (int code, byte[] body, string[] headers) = Pages.GetValueOrDefault(query.Path, (404, [], []));
            await Send(client, code, body, headers);
        }

        /// <summary>Returns the requests since the last call: method, path, and the value of the header or "-" without one.</summary>
        public string Take(string header)
        {
            lock (Queries)
            {
                string text = string.Join(", ",
                    Queries.Select(query => $"{query.Method} {query.Path} {query.Headers.GetValueOrDefault(header, "-")}"));
                Queries.Clear();
                return text;
            }
        }
    }

    static (int code, string body) Get(string uri, string? headers = null)
    {
        (int, string)? result = null;
        // The callback stores code and body together, so a result that isn't null is complete.
        Platform.WebGetStr(uri, headers, null, (code, body) => result = (code, body));
        Services.WaitFor(() => result != null);
        return result!.Value;
    }

    [Fact]
    public void Cookies_are_only_sent_to_the_host_that_set_them() => Services.Run(() =>
    {
        using var site = new Site();
        // The same server under a second host name, which must have cookies of its own.
        string other = site.Address.Replace("127.0.0.1", "localhost");
        // A cookie without "=" is not sent back, as the expected requests show. The "ä" must
        // survive both directions.
        site.Add("/login", 200, "in", "Set-Cookie: sid=äbc; path=/", "Set-Cookie: flag");
        // The redirect leads to the other host, so the cookie set here must not go along. The
        // "http" in the query must not disturb the reading of the address.
        site.Add("/away", 302, "", $"Location: {other}home?next=http://x", "Set-Cookie: sid=def");
        site.Add("/home", 200, "home", "Set-Cookie: home=1");
        Assert.Equal((200, "in"), Get(site.Address + "login"));
        Assert.Equal((200, "home"), Get(site.Address + "away"));
        Assert.Equal((200, "home"), Get(other + "home"));
        Get(site.Address + "home");
        // Attributes are stored like cookies, so "path=/" is sent back too. It stays when /away
        // replaces only sid. The first /home comes from the redirect and has no cookie yet, and
        // the second sends the home=1 which that answer set.
        Assert.Equal("GET /login -, GET /away sid=äbc; path=/;, GET /home -, GET /home home=1;, GET /home sid=def; path=/;",
            site.Take("cookie"));
    });

    /// <summary>
    /// A location can be an absolute path or relative to the folder of the current page, so "next"
    /// on /a/first becomes /a/next. A location that isn't a web address, a missing one and the code
    /// 303 are not followed, and the caller gets the redirect itself as the answer.
    /// </summary>
    [Theory]
    [InlineData(302, "/next", "GET /a/first me, GET /next me", 200)]
    [InlineData(301, "next?q=http", "GET /a/first me, GET /a/next me", 201)]
    [InlineData(302, "file:///etc/passwd", "GET /a/first me", 302)]
    [InlineData(302, null, "GET /a/first me", 302)]
    [InlineData(303, "/next", "GET /a/first me", 303)]
    public void Redirects_are_relative_to_the_current_address(int code, string? location, string queries, int end) => Services.Run(() =>
    {
        using var site = new Site();
        site.Add("/a/first", code, "", location == null ? [] : ["Location: " + location]);
        site.Add("/next", 200, "");
        site.Add("/a/next", 201, "");
        using var log = new LogLines();
        Assert.Equal(end, Get(site.Address + "a/first?secret=1", "{\"User-Agent\":\"me\",\"X\":\"中\"}").code);
        Assert.Equal(queries, site.Take("User-Agent"));
        // The number in brackets counts the redirects followed so far. The query is left out of
        // the log, because it may contain secrets.
        Assert.Equal($"[WebService] [0] {site.Address}a/first. User-Agent: me, Content-Type: ", log[0]);
        Assert.Equal(end < 300, log.Any(line => line.StartsWith("[WebService] [1] ")));
    });

    [Fact]
    public void Circular_redirects_end_at_a_limit() => Services.Run(() =>
    {
        using var site = new Site();
        site.Add("/", 302, "", "Location: /");
        Assert.Equal(302, Get(site.Address).code);
        // The first request and 32 redirects. The last 302 is then returned as the answer.
        Assert.Equal(33, site.Requests);
    });

    /// <summary>
    /// With a content type, in any case of letters, the text is sent unchanged as UTF-8. Without
    /// one, or with an empty one, the whole text is escaped as a single value, so even "&amp;" and
    /// "=" become %26 and %3D. Headers that can't be read are ignored, and the request is still
    /// sent.
    /// </summary>
    [Theory]
    [InlineData("{\"Content-Type\":\"text/plain\"}", "text/plain", "a b&c=ü")]
    [InlineData("{\"content-type\":\"text/plain\"}", "text/plain", "a b&c=ü")]
    [InlineData("{\"Content-Type\":\"\"}", "application/x-www-form-urlencoded", "a%20b%26c%3D%C3%BC")]
    [InlineData(null, "application/x-www-form-urlencoded", "a%20b%26c%3D%C3%BC")]
    [InlineData("{\"Half a character\":\"\\ud800\"}", "application/x-www-form-urlencoded", "a%20b%26c%3D%C3%BC")]
    [InlineData("no json", "application/x-www-form-urlencoded", "a%20b%26c%3D%C3%BC")]
    public void A_body_is_sent_as_a_form_unless_its_content_type_is_given(string? headers, string type, string sent) => Services.Run(() =>
    {
        using var site = new Site();
        site.Add("/", 200, "ok");
        string? answer = null;
        Platform.WebPostStr(site.Address, headers, "a b&c=ü", null, (code, body) => answer = code + body);
        Services.WaitFor(() => answer != null);
        HttpQuery query = Assert.Single(site.Queries);
        Assert.Equal(("200ok", "POST", type, sent), (answer, query.Method, query.Headers["Content-Type"], Encoding.UTF8.GetString(query.Body)));
        Assert.Equal(ServerConnection.USER_AGENT, query.Headers["User-Agent"]);
    });

    [Fact]
    public void A_request_reports_its_progress() => Services.Run(() =>
    {
        using var folder = new TempFolder();
        folder.Write("file", new string('x', 5000));
        // The slow server spreads the file over time, so that progress is reported before the end.
        using var server = new FileServer(folder.Path) { Fault = FileFault.Slow };
        List<float> progress = [];
        int length = 0;
        Platform.WebGet(server.Address + "file", null, progress.Add, (_, body) => length = body!.Length);
        Services.WaitFor(() => length == 5000);
        // Equal to its sorted copy means that the progress never goes back. Repeated values are
        // allowed.
        Assert.Equal(progress.Order(), progress);
        Assert.Contains(progress, value => value is > 0.2f and < 1);
    });

    [Fact]
    public void An_exception_in_the_progress_callback_does_not_end_the_request() => Services.Run(() =>
    {
        using var site = new Site();
        site.Add("/", 200, "ok");
        using var log = new LogLines();
        string? answer = null;
        Platform.WebGetStr(site.Address, null, _ => throw new InvalidOperationException("No bar"), (code, body) => answer = code + body);
        Services.WaitFor(() => answer != null);
        Assert.Equal("200ok", answer);
        // The exception must be logged exactly once, however often progress is reported.
        Assert.Single(log, line => line.Contains("No bar"));

        // Nothing is expected to listen on port 1, so the connection is refused. The logged
        // address must lack the query here as well.
        Get("http://127.0.0.1:1/page?secret=1");
        Assert.StartsWith("[WebService] No answer from http://127.0.0.1:1/page: Connection refused", log[^1]);
    });

    [Fact]
    public void A_request_fails_if_its_server_falls_silent() => Services.Run(() =>
    {
        using var folder = new TempFolder();
        // With FileFault.Slow, sending this file takes longer than silenceLimit. The request must succeed, because data keeps arriving.
        folder.Write("file", new string('x', 60_000));
        using var server = new FileServer(folder.Path);
        foreach ((FileFault fault, int code) in new[] { (FileFault.Slow, 200), (FileFault.Stalls, 0) })
        {
            server.Fault = fault;
            int? received = null;
            // The request is built by hand because the Platform functions have no parameter for
            // silenceLimit.
            WebRequest request = new(server.Address + "file") { silenceLimit = TimeSpan.FromSeconds(1) };
            Object.FindFirstObjectByType<WebService>()!.Request(request, null, finished => received = finished.responseCode);
            Services.WaitFor(() => received != null);
            Assert.Equal(code, received);
        }
    });

    [Fact]
    public async Task Connections_are_reused_for_a_few_seconds_within_one_network()
    {
        using var site = new Site();
        // The site has no pages, so the answers are 404. That is enough to see which connection a
        // request used.
        await new WebRequest(site.Address).Send();
        await new WebRequest(site.Address).Send();
        Assert.Single(site.Connections);
        // From here on a new connection is needed, even though the old one was used a moment ago.
        WebRequest.ReplaceConnections();
        await new WebRequest(site.Address).Send();
        Assert.Equal(2, site.Connections.Count);
        // The pause is a little shorter than those 5 seconds, so the client must give up an idle
        // connection before the server might close it.
        await Task.Delay(4800); // many servers close idle connections after 5 seconds
        await new WebRequest(site.Address).Send();
        Assert.Equal(3, site.Connections.Count);
    }

    [Fact]
    public void The_proxy_is_only_used_for_other_machines() => Services.Run(() =>
    {
        using Site site = new(), proxy = new();
        // The proxy has no page for this address and would answer 404, so "here" proves that the
        // local request went directly.
        site.Add("/", 200, "here");
        // The host doesn't exist, so only the proxy can answer for it.
        proxy.Pages["http://elsewhere.example/"] = (200, "there"u8.ToArray(), []);
        System.Net.IWebProxy before = HttpClient.DefaultProxy;
        HttpClient.DefaultProxy = new System.Net.WebProxy(proxy.Address);
        try
        {
            Assert.Equal(((200, "here"), (200, "there")), (Get(site.Address), Get("http://elsewhere.example/")));
        }
        finally
        {
            // The default proxy applies to the whole process, so it is restored even if the
            // assertion fails.
            HttpClient.DefaultProxy = before;
        }
    });

    /// <summary>Sends an endless body, whatever length its headers announce.</summary>
    sealed class Flood(string head) : HttpServer
    {
        protected override async Task Answer(HttpQuery query, NetworkStream client)
        {
            // The head is empty or a complete header line with its own line break. The line break
            // after it ends the headers.
            await client.WriteAsync(Encoding.ASCII.GetBytes($"HTTP/1.1 200 OK\r\n{head}\r\n"));
            var block = new byte[1 << 20];
            while (true) await client.WriteAsync(block);
        }
    }

    [Theory]
    [InlineData("")]
    [InlineData("Content-Length: 5000000000\r\n")]
    public void An_endless_answer_fails_at_the_size_limit(string head) => Services.Run(() =>
    {
        using var site = new Flood(head);
        long before = GC.GetTotalAllocatedBytes();
        using var request = new WebRequest(site.Address);
        request.Send();
        // Also stops waiting once the process has allocated 1 GiB. Without a working limit, the
        // test then fails at the assertion instead of filling the memory.
        Services.WaitFor(() => request.isDone || GC.GetTotalAllocatedBytes() - before > 1L << 30);
        // 67108864 bytes are 64 MiB. The announced 5,000,000,000 bytes don't fit into an int, but
        // must lead to the same error.
        Assert.Equal((0, null, "The answer has more than 67108864 bytes."), (request.responseCode, request.data, request.error));
    });

    [Fact]
    public void A_request_fails_if_its_body_cannot_be_processed() => Services.Run(() =>
    {
        using var site = new Site();
        site.Add("/", 200, "ok");
        // The server's answer is fine, but an exception in the sink turns the result into code 0
        // with the exception's message as the error.
        using var request = new WebRequest(site.Address) { sink = _ => throw new FormatException("No number") };
        request.Send();
        Services.WaitFor(() => request.isDone);
        Assert.Equal((0, "No number"), (request.responseCode, request.error));
    });

    [Fact]
    public void A_post_without_a_body_is_sent_as_a_get() => Services.Run(() =>
    {
        using var site = new Site();
        WebService web = Object.FindFirstObjectByType<WebService>()!;
        int answers = 0;
        web.Post(site.Address, "", null, _ => answers++);
        web.Post(site.Address, Array.Empty<byte>(), null, _ => answers++);
        web.Post(site.Address, new Dictionary<string, string>(), null, _ => answers++);
        // Here names and values are escaped one by one, so the separators between them remain: "a
        // b" with the value "=" becomes a%20b=%3D.
        web.Post(site.Address, new Dictionary<string, string> { ["a b"] = "=", ["c"] = "d" }, null, _ => answers++);
        Services.WaitFor(() => answers == 4);
        // The four requests run at the same time and may arrive in any order, so the methods are
        // sorted first.
        Assert.Equal(["GET", "GET", "GET", "POST"], site.Queries.Select(query => query.Method).Order());
        Assert.Equal("a%20b=%3D&c=d", Encoding.ASCII.GetString(site.Queries.Single(query => query.Method == "POST").Body));
    });

    [Fact]
    public void A_texture_from_the_web_does_not_repeat() => Services.Run(() =>
    {
        using var site = new Site();
        Color32 white = new(255, 255, 255, 255), black = new(0, 0, 0, 255);
        var source = new Texture2D(1, 2);
        // Two different rows make a repetition visible: a repeated texture would mix the color of
        // the opposite row into the edges when it is filtered.
        source.SetPixels<Color32>([black, white]);
        site.Pages["/picture"] = (200, source.EncodePng(), []);
        RawImage image = new SceneObject("news", typeof(RawImage)).GetComponent<RawImage>()!;
        image.transform.SetParent(new SceneObject("canvas", typeof(Canvas)).transform, false);
        // The image covers the full height of the screen, so the first and last pixel rows show
        // the texture's edges.
        image.rectTransform.sizeDelta = new Vector2(2 * TestEngine.WIDTH, TestEngine.HEIGHT);
        Platform.WebGetTexture(site.Address + "picture", null, (_, texture) => image.texture = texture);
        Services.WaitFor(() => image.texture != null);
        TestEngine.Frame();
        // Pure black and pure white at the edges show that nothing was mixed in.
        Assert.Equal((0, 255), (TestEngine.Pixel(9, 0).r, TestEngine.Pixel(9, TestEngine.HEIGHT - 1).r));
    });

    [Fact]
    public void Scripts_load_texts_textures_and_packets() => Services.Run(() =>
    {
        using var site = new Site();
        var packed = new MemoryStream();
        // The packet holds a string: its length 2 in two bytes, then "hi". Unlike a message on a
        // socket, it has no length of its own in front, and it is compressed.
        using (var gzip = new GZipStream(packed, CompressionLevel.Fastest)) gzip.Write([0, 2, 104, 105]);
        site.Pages["/packet"] = (200, packed.ToArray(), []);
        site.Pages["/picture"] = (200, new Texture2D(3, 2).EncodePng(), []);
        // An unusual code with a body shows which functions pass on the server's code and which
        // report 0 for content they can't use.
        site.Add("/text", 418, "tea");
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        // Seven requests log their results when they finish, and the line "refused" is logged
        // immediately. It covers headers that are no JSON object or have a value that isn't a
        // string: WebGet raises an error for them, so pcall returns false.
        test.Eval($$"""
            log = {}
            local function say(...) log[#log + 1] = table.concat({...}, ' ') end
            local P, N, at = Norq.Platform, Norq.Networking.NetworkPacket, '{{site.Address}}'
            P.WebGetStr(at .. 'text', nil, nil, function(code, text) say('text', code, text) end)
            P.WebGetTexture(at .. 'picture', nil, function(code, t) say('picture', code, tostring(t ~= nil)) end)
            P.WebGetTexture(at .. 'text', nil, function(code, t) say('no picture', code, tostring(t)) end)
            N.LoadFromUri(at .. 'packet', nil, nil, function(code, p) say('packet', code, p:readString()) end)
            N.LoadFromUri(at .. 'text', nil, nil, function(code, p) say('no packet', code, tostring(p)) end)
            P.WebGet('http://127.0.0.1:1/', nil, nil, function(code, bytes) say('no server', code, tostring(bytes)) end)
            P.WebGet(at .. 'nowhere', nil, nil, function(code, bytes) say('nothing', code, tostring(bytes)) end)
            say('refused', tostring(pcall(P.WebGet, at, '[]', nil, nil)), tostring(pcall(P.WebGet, at, '{"a":1}', nil, nil)))
            return ''
            """);
        Services.WaitFor(() => test.Eval("return tostring(#log)") == "8");
        // The lines are sorted because the answers arrive in no fixed order. A text is passed on
        // even with the code 418, while a picture becomes nil with that code, and a packet becomes
        // nil with the code 0.
        Assert.Equal("no packet 0 nil|no picture 418 nil|no server 0 nil|nothing 404 nil"
            + "|packet 200 hi|picture 200 true|refused false false|text 418 tea",
            test.Eval("table.sort(log) return table.concat(log, '|')"));
    });
}
