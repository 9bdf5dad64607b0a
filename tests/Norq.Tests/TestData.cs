using System;
using System.IO;
using System.Runtime.CompilerServices;
using Norq.Client;
using Xunit;

// Tests can't run in parallel, because settings, folders, connections and memory belong to the whole process.
// The engine runs only one test at a time anyway.
[assembly: CollectionBehavior(DisableTestParallelization = true)]

namespace Norq.Tests;

/// <summary>Sets the data folder of the test run, before any code uses the folder.</summary>
static class TestData
{
    /// <summary>
    /// Environment variable with the path of the data folder, which isn't deleted. If the variable isn't set, the tests use a temporary
    /// folder.
    /// </summary>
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
