using System.Collections.Generic;
using Engine;
using Norq.Archive;

namespace Norq.Tests;

/// <summary>The tests started as a program of their own: an update of the content, for somebody who kills it. See <see cref="TestData"/> for its folder.</summary>
static class Program
{
    static int Main(string[] args)
    {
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

    static void Finish(IEnumerator<ArchivePrelude.Status> step)
    {
        while (step.MoveNext()) { }
    }
}
