/*
 * Compares the game's content update with a minimal HTTP client that downloads the same files.
 * Publish writes random files and a matching manifest, and serves them from a local FileServer.
 * Before each iteration, Clear empties the download folder, so that all files have to be fetched
 * again. Both benchmarks write to that folder, whose path is kept in static fields of
 * ArchiveManifest.
 */
using System;
using System.Collections.Concurrent;
using System.IO;
using System.Linq;
using System.Net.Http;
using System.Threading;
using System.Threading.Tasks;
using BenchmarkDotNet.Attributes;
using Norq.Archive;
using Norq.DevServers;
using Norq.Utils.Encoding;

namespace Norq.Bench;

/// <summary>
/// Downloading an update of 2,000 files from this machine, compared with a client that stores the files without checking them. Target: at
/// most 1.5 times as long.
/// </summary>
[WarmupCount(1), IterationCount(4), InvocationCount(1)]
public class ContentUpdates
{
    const int COUNT = 2000, SIZE = 50_000;

    readonly string _folder = Directory.CreateTempSubdirectory("norq-bench-").FullName;
    readonly ArchiveManifest _manifest = new() { items = new ArchiveManifestItem[COUNT] };
    /// <summary>
    /// The console's writer from before the benchmarks, which ShowLog restores after Clear has
    /// replaced it.
    /// </summary>
    readonly TextWriter _console = Console.Out;
    FileServer? _server;

    [GlobalSetup]
    public void Publish()
    {
        ArchiveManifest.PERSISTENT_DATA_PATH = _folder;
        ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH = Path.Combine(_folder, "downloaded");
        var random = new Random(1);
        var bytes = new byte[SIZE];
        Directory.CreateDirectory(Path.Combine(_folder, "remote"));
        for (int i = 0; i < COUNT; i++)
        {
            random.NextBytes(bytes);
            ulong hash = ArchiveManifest.GetHashValue($"file {i}");
            // Size and checksum come from the very bytes stored below, so the downloaded files
            // match the manifest. The file's name is derived from the same hash that the manifest
            // has as uuid.
            _manifest.items[i] = new() { uuid = hash, name = $"file {i}", size = SIZE, checksum = Alder32.Calculate(bytes) };
            File.WriteAllBytes(Path.Combine(_folder, "remote", ArchiveManifest.GetFileNameFromHashValue(hash)), bytes);
        }
        _server = new FileServer(Path.Combine(_folder, "remote"));
    }

    /// <summary>
    /// Runs once per iteration, not per invocation. It is enough only because InvocationCount is 1:
    /// a second BareClient run in the same folder would fail in File.Move, which doesn't replace
    /// existing files.
    /// </summary>
    [IterationSetup]
    public void Clear()
    {
        if (Directory.Exists(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH))
            Directory.Delete(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, recursive: true);
        Directory.CreateDirectory(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH);
        Console.SetOut(TextWriter.Null); // hides the update's log, which has a line for each file
    }

    [IterationCleanup]
    public void ShowLog() => Console.SetOut(_console);

    [GlobalCleanup]
    public void Delete()
    {
        _server!.Dispose();
        Directory.Delete(_folder, recursive: true);
    }

    [Benchmark(Baseline = true)]
    public void BareClient()
    {
        using var client = new HttpClient();
        // The downloads share this queue, and each takes the next name when it has finished a
        // file, so a slow file doesn't hold up the others.
        var files = new ConcurrentQueue<string>(_manifest.items.Select(item => ArchiveManifest.GetFileNameFromHashValue(item.uuid)));
        Task.WhenAll(Enumerable.Range(0, 5).Select(async _ => // 5 downloads at a time, like the game
        {
            while (files.TryDequeue(out string? name))
            {
                byte[] bytes = await client.GetByteArrayAsync(_server!.Address + name).ConfigureAwait(false);
                string path = Path.Combine(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, name);
                // The file gets its final name only after its bytes are flushed to disk, so an
                // interrupted run leaves no partial file under that name. The inner block closes
                // the file before it is moved.
                using (var file = new FileStream(path + ".new", FileMode.CreateNew))
                {
                    file.Write(bytes);
                    file.Flush(flushToDisk: true);
                }
                File.Move(path + ".new", path);
            }
        })).Wait();
    }

    [Benchmark]
    public void Update()
    {
        // Passes a copy of the items, so that changes to the list itself don't reach the manifest,
        // which the next iteration uses again.
        var step = new ArchivePrelude().UpdateFiles(_server!.Address, _manifest, [.. _manifest.items]);
        while (step.MoveNext()) Thread.Sleep(1); // stands for a frame: the game continues the update once per frame
        // An update that fails could end early and look fast, so any other status stops the
        // benchmark and names the file.
        if (step.Ctx.status != ArchivePrelude.UpdateFilesStatus.SUCCESS)
            throw new InvalidOperationException($"{step.Ctx.status} {step.Ctx.file.name}");
    }
}
