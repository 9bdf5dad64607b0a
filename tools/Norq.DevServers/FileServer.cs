using System;
using System.Collections.Concurrent;
using System.IO;
using System.Net.Sockets;
using System.Threading.Tasks;
using Engine;

namespace Norq.DevServers;

/// <summary>A fault that the file server simulates.</summary>
public enum FileFault
{
    None,
    Missing,
    /// <summary>Sends the first ten bytes of the file, and then nothing.</summary>
    Stalls,
    /// <summary>Sends the file with one changed byte.</summary>
    Damaged,
    /// <summary>Sends a kilobyte every 20 milliseconds.</summary>
    Slow,
    /// <summary>Closes the connection after half of the file.</summary>
    Breaks,
}

/// <summary>Serves the files of a folder, such as a packed release. Can simulate faults and slow connections.</summary>
public sealed class FileServer(string folder, int port = 0) : HttpServer(port)
{
    /// <summary>The simulated fault for all files that aren't in <see cref="Faults"/>.</summary>
    public FileFault Fault { get; set; }
    /// <summary>
    /// Approximate maximum speed of each download in bytes per second; 0 for no limit. Ignored for files with a simulated fault.
    /// </summary>
    public int Speed { get; set; }
    /// <summary>Faults that the server simulates for single files. The keys are file names without folders.</summary>
    public ConcurrentDictionary<string, FileFault> Faults { get; } = [];

    protected override async Task Answer(HttpQuery query, NetworkStream client)
    {
        string? path = Files.PathInside(folder, query.Path.TrimStart('/'));
        FileFault fault = Faults.TryGetValue(Path.GetFileName(query.Path), out FileFault own) ? own : Fault;
        if (fault == FileFault.Missing || !File.Exists(path))
        {
            await Send(client, 404, []).ConfigureAwait(false);
            return;
        }
        byte[] bytes = await File.ReadAllBytesAsync(path).ConfigureAwait(false);
        switch (fault)
        {
            case FileFault.Stalls:
                await SendPart(client, bytes, 10).ConfigureAwait(false);
                await client.ReadAsync(new byte[1]).ConfigureAwait(false); // waits until the client closes the connection
                break;
            case FileFault.Breaks:
                await SendPart(client, bytes, bytes.Length / 2).ConfigureAwait(false);
                client.Close();
                break;
            case FileFault.Slow:
                await SendSlowly(client, bytes, 1024).ConfigureAwait(false);
                break;
            case FileFault.None when Speed > 0:
                await SendSlowly(client, bytes, Math.Max(Speed / 50, 1)).ConfigureAwait(false);
                break;
            default:
                if (fault == FileFault.Damaged && bytes.Length > 0) bytes[bytes.Length / 2] ^= 1;
                await Send(client, 200, bytes).ConfigureAwait(false);
                break;
        }
    }

    /// <summary>Sends the file in pieces, one every 20 milliseconds.</summary>
    /// <param name="piece">Size of a piece in bytes.</param>
    static async Task SendSlowly(NetworkStream client, byte[] bytes, int piece)
    {
        await client.WriteAsync(Head(200, bytes.Length)).ConfigureAwait(false);
        for (int sent = 0; sent < bytes.Length; sent += piece)
        {
            await client.WriteAsync(bytes.AsMemory(sent, Math.Min(piece, bytes.Length - sent))).ConfigureAwait(false);
            await Task.Delay(20).ConfigureAwait(false);
        }
    }

    static async Task SendPart(NetworkStream client, byte[] bytes, int count)
    {
        await client.WriteAsync(Head(200, bytes.Length)).ConfigureAwait(false);
        await client.WriteAsync(bytes.AsMemory(0, Math.Min(count, bytes.Length))).ConfigureAwait(false);
    }
}
