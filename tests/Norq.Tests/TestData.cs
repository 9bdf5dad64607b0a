using System;
using System.IO;
using System.Runtime.CompilerServices;
using Norq.Client;

namespace Norq.Tests;

/// <summary>Gives the run a data folder of its own, before anything asks for one.</summary>
static class TestData
{
    [ModuleInitializer]
    internal static void Prepare()
    {
        string folder = Directory.CreateTempSubdirectory("norq-tests-").FullName;
        AppDomain.CurrentDomain.ProcessExit += (_, _) => Directory.Delete(folder, recursive: true);
        Settings.Set("data", folder);
        Settings.Set("package", Path.Combine(folder, "package"));
        Settings.Set("storeKey", "ABCDEFGH");
        Phone.Install();
    }
}
