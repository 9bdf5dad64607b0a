using System;
using System.IO;
using System.Runtime.CompilerServices;
using Norq.Client;
using Xunit;

// A game is one a process: its settings, folders, connections and memory are everybody's. The engine runs one test at a time anyway.
[assembly: CollectionBehavior(DisableTestParallelization = true)]

namespace Norq.Tests;

/// <summary>Gives the run a data folder of its own, before anything asks for one.</summary>
static class TestData
{
    /// <summary>Names a folder that outlives the run, in the environment.</summary>
    public const string FOLDER = "NORQ_TEST_DATA";

    [ModuleInitializer]
    internal static void Prepare()
    {
        string? given = Environment.GetEnvironmentVariable(FOLDER);
        string folder = given ?? Directory.CreateTempSubdirectory("norq-tests-").FullName;
        if (given == null) AppDomain.CurrentDomain.ProcessExit += (_, _) => Directory.Delete(folder, recursive: true);
        Settings.Set("data", folder);
        Settings.Set("package", Path.Combine(folder, "package"));
        Settings.Set("storeKey", "ABCDEFGH");
        Phone.Install();
    }
}
