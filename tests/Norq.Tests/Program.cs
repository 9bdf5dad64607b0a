using System;
using System.Collections.Generic;
using System.Diagnostics;
using Engine;
using Norq.Archive;

namespace Norq.Tests;

/// <summary>
/// Entry point for tests that need a separate process:
/// one that is killed during a content update, or one that restarts the game many times.
/// </summary>
static class Program
{
    public const string RESTARTS = "restarts";

    /// <param name="data">The data folder of the process, see <see cref="TestData.FOLDER"/>.</param>
    /// <param name="task">Address of the file server for a content update, or <see cref="RESTARTS"/> to test restarts of the game.</param>
    public static Process Start(string data, string task) => Process.Start(new ProcessStartInfo("dotnet", [typeof(Program).Assembly.Location, task])
    {
        RedirectStandardOutput = true, Environment = { [TestData.FOLDER] = data },
    })!;

    static int Main(string[] args)
    {
        if (args[0] == RESTARTS) return Try(App.FrameworkTests.RestartManyTimes);
        Preferences.Open(System.IO.Path.Combine(Platform.persistentDataPath, "preferences"));
        var prelude = new ArchivePrelude();
        ArchivePrelude.Runnable<ArchivePrelude.GetRemoteManifestCtx> remote = prelude.GetRemoteManifest(args[0]);
        Finish(remote);
        ArchivePrelude.Runnable<ArchivePrelude.GetBrokenFilesCtx> broken = prelude.GetBrokenFiles(remote.Ctx.manifest!, null, needRepair: false);
        Finish(broken);
        ArchivePrelude.Runnable<ArchivePrelude.UpdateFilesCtx> update = prelude.UpdateFiles(args[0], remote.Ctx.manifest!, broken.Ctx.files);
        Finish(update);
        return (int)update.Ctx.status;
    }

    static int Try(Action test)
    {
        try
        {
            test();
            return 0;
        }
        catch (Exception error)
        {
            Console.WriteLine(error);
            return 1;
        }
    }

    static void Finish(IEnumerator<ArchivePrelude.Status> step)
    {
        while (step.MoveNext()) { }
    }
}
