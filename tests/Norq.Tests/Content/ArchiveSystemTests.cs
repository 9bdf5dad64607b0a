/*
 * Tests how an ArchiveSystem loads, shares, parks and unloads bundles. Open writes small bundles
 * and a manifest to the download folder and returns an initialized archive; the tests then request
 * assets by name and hold them by handle. Time passes only through Frame, which advances the
 * engine and then the archive, so the tests control exactly how long a bundle has been unused.
 * Usage turns the archive's statistics into a short string that shows which bundles are in use or
 * parked. The last tests use the same archive from Lua scripts.
 */
using System;
using System.Collections;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Text.RegularExpressions;
using Engine;
using Norq.Archive;
using Norq.Lua;
using Norq.Tests.Bindings;
using Norq.Tests.Pack;
using Norq.Utils;
using Xunit;

namespace Norq.Tests.Content;

public class ArchiveSystemTests
{
    /// <summary>
    /// The memory that each test bundle claims to use. Budgets in the tests are multiples of it,
    /// and Usage relies on it being printed as 1.00 KBs.
    /// </summary>
    const int SIZE = 1024;

    /// <summary>
    /// Opens an archive with small bundles. Each bundle contains a recipe, a template and a scene, and counts as 1 KB of memory. The bundle
    /// "a" depends on "b" and "c".
    /// </summary>
    /// <param name="names">The names of the bundles. Each name is a single letter.</param>
    /// <param name="isCyclic">Whether the bundles "a", "b" and "c" all depend on each other. There must be no other bundles then.</param>
    internal static ArchiveSystem Open(string names = "abcd", bool isCyclic = false)
    {
        string folder = ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH;
        BundleSet set = new();
        List<ArchiveAddressableManifestItem> addressables = [];
        foreach (string name in names.Select(letter => letter.ToString()))
        {
            ulong bundle = ContentFolders.HashOf(name);
            // The minutes are the character code of the name, so the tests can recognize the
            // recipe of "a" by the value 97.
            set.Add(bundle, name + "/recipe", new Recipe { minutes = name[0] });
            set.Add(bundle, name + "/template", SceneObject.CreateTemplate(name));
            set.Add(bundle, name + "/Room " + name, new StoredScene { roots = [SceneObject.CreateTemplate("table " + name)] });
            foreach (string asset in (string[])["recipe", "template", "Room " + name])
            {
                // A scene's address has to end with the scene's name, but the folder in the address needn't exist in the bundle.
                string address = asset.StartsWith("Room") ? $"levels/{asset}.scene" : $"{name}/{asset}";
                addressables.Add(new() { archive = bundle, address = address, addressable = $"{name}.{asset}", aliase = $"the {asset} of {name}" });
            }
        }
        // This address belongs to bundle 1, for which no item is written here. Loading it has to
        // give an invalid request.
        addressables.Add(new() { archive = 1, address = "", addressable = "lost", aliase = "" });

        SortedDictionary<ulong, StoredBundle> bundles = set.Write();
        // Each item takes a slice of the dependency list passed to OpenArchive below, whose
        // numbers are positions in this array. Normally only "a" has one: it starts at 0 and holds
        // 1 and 2, meaning "b" and "c". With a cycle, each bundle takes the two entries at 2 *
        // (letter - 'a'): "a" gets 1, 2, "b" gets 2, 0 and "c" gets 0, 1. The names therefore have
        // to start with "abc" in this order.
        ArchiveManifestItem[] items = [.. names.Select(letter => letter.ToString()).Select(name =>
            ContentFolders.Write(folder, name, bundles[ContentFolders.HashOf(name)].Bytes) with
            {
                estimateRuntimeMemSize = SIZE,
                dependencies = isCyclic ? 2 * (name[0] - 'a') : 0, dependenciesLen = isCyclic || name == "a" ? 2 : 0,
            })];
        return ContentFolders.OpenArchive(addressables, items, dependencies: [1, 2, 2, 0, 0, 1]);
    }

    /// <summary>
    /// Runs nested steps without a scheduler. The top of the stack is advanced: if it has ended,
    /// its caller continues; if it yields another enumerator, that one runs first; anything else it
    /// yields costs one frame.
    /// </summary>
    internal static void Finish(IEnumerator steps, ArchiveSystem archive)
    {
        for (var stack = new Stack<IEnumerator>([steps]); stack.TryPeek(out IEnumerator? step);)
            if (!step.MoveNext()) stack.Pop();
            else if (step.Current is IEnumerator inner) stack.Push(inner);
            else Frame(archive);
    }

    static void Frame(ArchiveSystem archive, int count = 1)
    {
        for (int i = 0; i < count; i++)
        {
            TestEngine.Frame();
            archive.Advance();
        }
    }

    /// <summary>
    /// Returns the bundles in the archive's statistics: first those in use, with their numbers of owners and references, then the parked
    /// ones, which are unused but still loaded.
    /// </summary>
    internal static string Usage(ArchiveSystem archive)
    {
        using var log = new LogLines();
        archive.PrintStats();
        // The report has to be a single log line. Splitting it gives a head, the bundles in use
        // and the parked ones, in this order.
        string[] parts = Regex.Split(Assert.Single(log), "Active:|Lru Reserved:");
        // "a2/2" means two owners and two references, while "b/1" has no owners and is referenced
        // only by another bundle. The pattern accepts single letters and single digits, so tests
        // must stay below ten owners or references.
        string used = string.Join(" ", Regex.Matches(parts[1], @"(\w) {32}1\.00 KBs (?:(\d) Owners )?(\d) References")
            .Select(line => $"{line.Groups[1]}{line.Groups[2]}/{line.Groups[3]}"));
        return used + ", " + string.Concat(Regex.Matches(parts[2], @"\d{3} (\w) {32}1\.00 KBs").Select(line => line.Groups[1].Value));
    }

    /// <summary>
    /// The cases fit three eighths of the memory in megabytes, with a maximum of 2 GB: 3600 gives
    /// 1350 MB, and 6144 would give 2304 MB but is limited to 2048. An unknown memory of 0 is
    /// treated like 4096.
    /// </summary>
    [Theory]
    [InlineData(0, 1610612736)]
    [InlineData(2048, 805306368)]
    [InlineData(3600, 1415577600)]
    [InlineData(4096, 1610612736)]
    [InlineData(6144, 2147483648)]
    public void The_cache_budget_depends_on_the_memory(int memory, long budget) => Assert.Equal(budget, ArchiveSystem.BudgetFor(memory));

    [Fact]
    public void Bundles_are_shared_parked_and_unloaded_when_memory_is_scarce() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveSystem archive = Open();
        Handle<Addressable> first = archive.Load("a.recipe"), second = archive.AliaseLoad("the template of a");
        // Two requests for different assets share bundle "a", which in turn holds one reference to
        // each of its dependencies.
        Assert.Equal("a2/2 b/1 c/1, ", Usage(archive));
        Recipe recipe = archive.Get<Recipe>(first)!;
        SceneObject template = archive.Get<SceneObject>(second)!;
        Assert.Equal((97f, "a"), (recipe.minutes, template.name));
        // The handle is valid but refers to a template, so asking for another type gives null.
        Assert.Null(archive.Get<Recipe>(second));
        SceneObject copy = SceneObjectPool.Alloc(template);
        SceneObjectPool.Release(copy);

        Handle<Addressable> needed = archive.Load("b.recipe");
        // "b" now has one owner, the new request, and two references, because "a" still needs it.
        Assert.Equal("a2/2 b1/2 c/1, ", Usage(archive));
        archive.Unload(needed);
        archive.Unload(first);
        // The handle is already dead after the first call, so a repeated Unload has to be
        // harmless.
        archive.Unload(first);
        Assert.Null(archive.Get<Recipe>(first));
        archive.Unload(second);
        // A parked bundle keeps its references, so "b" and "c" still count as used.
        Assert.Equal("b/1 c/1, a", Usage(archive));

        // Even if memory is scarce, an unused bundle normally stays loaded for at least four frames.
        Frame(archive, 3);
        archive.SetCacheLimits(3 * SIZE, 0);
        Assert.Equal("b/1 c/1, a", Usage(archive));
        // Using the bundle again restarts its waiting time, so the three frames before this don't
        // count toward the four.
        archive.Unload(archive.Load("a.recipe"));
        Frame(archive, 3);
        archive.SetCacheLimits(3 * SIZE + 1, 0);
        Frame(archive);
        // Four frames have now passed, so only the budget protects "a": three bundles use 3 *
        // SIZE, one byte less than the limit.
        archive.SetCacheLimits(3 * SIZE + 1, 0);
        Assert.Equal("b/1 c/1, a", Usage(archive));
        Assert.True(recipe != null && copy != null);

        // Reaching the limit is enough to unload "a". This releases "b" and "c", which are parked
        // now and begin their own waiting time.
        archive.SetCacheLimits(3 * SIZE, 0);
        Assert.Equal(", bc", Usage(archive));
        // Destroyed objects compare equal to null only after the next frame. This includes the
        // copy, which the pool still held.
        TestEngine.Frame();
        Assert.True(recipe == null && copy == null);
        Assert.Equal(97, archive.Get<Recipe>(archive.Load("a.recipe"))!.minutes);
        Assert.Equal("a1/1 b/1 c/1, ", Usage(archive));
    });

    /// <summary>Three bundles: soup refers to bread, and bread refers to salt. If isCyclic, bread also refers to soup.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_parked_bundle_is_unloaded_with_the_one_that_it_refers_to(bool isCyclic) => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        Recipe salt = new(), bread = new() { sides = [salt] }, soup = new() { sides = [bread] };
        if (isCyclic) bread.sides.Add(soup);
        (string name, Recipe recipe, int first, int count)[] meals =
            [("soup", soup, 0, 2), ("bread", bread, 2, isCyclic ? 2 : 1), ("salt", salt, 0, 0)];
        BundleSet set = new();
        foreach ((string name, Recipe recipe, _, _) in meals) set.Add(ContentFolders.HashOf(name), name, recipe);
        SortedDictionary<ulong, StoredBundle> bundles = set.Write();
        // The dependencies are positions in meals, and soup lists salt although it needs it only
        // through bread. Soup takes the entries 2, 1 (salt and bread). Bread starts at index 2 and
        // takes 2 (salt), or 2, 0 (salt and soup) if there is a cycle. Salt takes none.
        ArchiveSystem archive = ContentFolders.OpenArchive(
            meals.Select(meal => new ArchiveAddressableManifestItem
                { archive = ContentFolders.HashOf(meal.name), address = meal.name, addressable = meal.name, aliase = "" }),
            meals.Select(meal => ContentFolders.Write(
                ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, meal.name, bundles[ContentFolders.HashOf(meal.name)].Bytes) with
                { estimateRuntimeMemSize = SIZE, dependencies = meal.first, dependenciesLen = meal.count }),
            dependencies: [2, 1, 2, 0]);

        Handle<Addressable> request = archive.Load("soup");
        // The first side of the soup is the bread, so this checks that the bread's own references
        // were resolved.
        Assert.DoesNotContain(archive.Get<Recipe>(request)!.sides[0].sides, side => side == null);
        archive.Unload(request);
        // Reduces the memory budget in two steps, so that the archive has to unload bundles.
        foreach (int budget in (int[])[3, 2])
        {
            // Four frames are the time that an unused bundle normally stays loaded, so the smaller
            // budget can take effect at once.
            Frame(archive, 4);
            archive.SetCacheLimits(budget * SIZE, 0);
        }
        // If bread had stayed loaded while salt was unloaded, it would still refer to the
        // destroyed salt, and loading salt again wouldn't repair that reference.
        Assert.DoesNotContain(archive.Get<Recipe>(archive.Load("soup"))!.sides[0].sides, side => side == null);
    });

    [Fact]
    public void Background_loads_report_their_progress() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveSystem archive = Open();
        ArchiveSystem.WaitForLoad load = archive.LoadAsync("a.recipe");
        Assert.True(load.IsCreated && load.MoveNext());
        Assert.Equal(0, load.Current);
        // Loading an unrelated bundle at once must not disturb or complete the background load.
        archive.Load("d.recipe");
        for (int frame = 0; load.MoveNext(); frame++)
        {
            Assert.Contains(load.Current, (float[])[0, 0.25f]);
            // Limits the loop, so that a load which never ends fails the test instead of blocking
            // it.
            Assert.InRange(frame, 0, 10000);
            Frame(archive);
        }
        Assert.Equal((1f, null), (load.Current, load.Error));
        Assert.Equal(97, load.Get<Recipe>()!.minutes);
        load.Unload();
        Assert.False(load.MoveNext());
        load = load.GetEnumerator();
        Assert.False(load.MoveNext());
        // Unloading ends the request, and an enumerator taken from it afterwards reports the same.
        Assert.Equal("The owner of this ContentBundle does NOT alive anymore.", load.Error);
    });

    [Fact]
    public void A_synchronous_load_completes_a_background_load() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveSystem archive = Open();
        ArchiveSystem.WaitForLoad load = archive.LoadAsync("a.recipe");
        Handle<Addressable> request = archive.Load("a.recipe");
        // No frame has passed since LoadAsync, so the load can be complete only because the
        // synchronous request finished the shared bundle.
        Assert.False(load.MoveNext());
        Assert.Equal(1, load.Current);
        Assert.NotNull(archive.Get<Recipe>(request));

        // The request is cancelled before its bundle has been loaded, so the bundle isn't kept.
        load = archive.LoadAsync("d.recipe");
        load.Unload();
        Frame(archive, 4);
        archive.SetCacheLimits(0, 0);
        // Gives the background work time to end, since the bundle may still arrive after its
        // request was cancelled.
        for (int frame = 0; frame < 50; frame++) Frame(archive);
        // Asks the engine and not just the archive's statistics, so a bundle that was loaded but
        // forgotten by the archive would be noticed.
        Assert.False(CanLoadScene("Room d"));
        Assert.Equal("a2/2 b/1 c/1, ", Usage(archive));
    });

    [Fact]
    public void Bundles_with_cyclic_dependencies_are_unloaded_when_unused() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveSystem archive = Open("abc", isCyclic: true);
        Handle<Addressable>[] requests = [archive.Load("a.recipe"), archive.Load("b.recipe"), archive.Load("c.recipe")];
        // Without owners, the three bundles still refer to each other, so their reference counts
        // alone would never reach zero.
        foreach (Handle<Addressable> request in requests) archive.Unload(request);
        for (int i = 0; i < 2; i++)
        {
            Frame(archive, 4);
            archive.SetCacheLimits(0, 0);
        }
        Assert.Equal(", ", Usage(archive));
    });

    /// <summary>
    /// A scene can be loaded by name only while a loaded bundle contains it; otherwise the engine
    /// throws an ArgumentException. If the scene is found, this really starts to load it.
    /// </summary>
    static bool CanLoadScene(string name)
    {
        try
        {
            Scene.LoadAsync(name, additive: true);
            return true;
        }
        catch (ArgumentException)
        {
            return false;
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_damaged_bundle_ends_every_request_with_the_same_error(bool isAsync) => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveSystem archive = Open();
        // Bundle "c" is damaged after Open has written it and before anything is loaded. The
        // requests below are for "a", which fails because it depends on "c".
        File.WriteAllText(ContentFolders.PathIn(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH, "c"), "no bundle");
        using var log = new LogLines();
        if (!isAsync) archive.Load("a.recipe");
        ArchiveSystem.WaitForLoad load = archive.LoadAsync("a.recipe");
        for (int frame = 0; frame < 10000 && load.MoveNext(); frame++) Frame(archive);
        Assert.Contains("InvalidDataException", load.Error);
        // The error is logged once, even if a synchronous request has already failed before the
        // background one.
        Assert.Equal($"[ArchiveSystem] {load.Error}.", Assert.Single(log));
        Assert.Equal(0.25f, load.Current);
    });

    [Fact]
    public void Unknown_names_give_invalid_requests() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveSystem archive = Open();
        using var log = new LogLines();
        Assert.Equal(default, archive.Load("cake"));
        // The address exists but its bundle doesn't. Unlike the unknown names, it adds no line to
        // the log that is checked below.
        Assert.Equal(default, archive.Load("lost"));
        ArchiveSystem.WaitForLoad load = archive.AliaseLoadAsync("the cake");
        Assert.False(load.IsCreated || load.MoveNext());
        Assert.Equal(ArchiveSystem.WaitForLoad.NOT_ALIVE_ERROR, load.Error);
        Assert.Equal(["[ArchiveSystem] Invalid address cake.", "[ArchiveSystem] Invalid aliase the cake."], log);
        Assert.Equal(["b.recipe", "b.template", "b.Room b"], archive.GetAddressabelsStartsWith("b."));
        Assert.Equal(["a"], archive.GetArchivesStartsWith("a"));
        Assert.Throws<FileNotFoundException>(() => archive.Fetch("cake"));
    });

    [Fact]
    public void Scenes_are_loaded_and_unloaded_by_their_request() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveSystem archive = Open();
        Handle<Addressable> room = archive.Load("d.Room d");
        ArchiveSystem.WaitForSceneLoad load = archive.LoadSceneAsync(room, additive: true);
        int steps = 0;
        for (; load.MoveNext(); steps++) TestEngine.Frame();
        // The load takes two steps and ends with a progress of 1.
        Assert.Equal((2, 1f), (steps, load.Current));
        Assert.Equal("table d", Assert.Single(archive.GetSceneRoots(room)!).name);
        Assert.True(archive.SetActiveScene(room));
        Assert.Equal("Room d", Scene.active.name);

        load = archive.UnloadSceneAsync(room);
        while (load.MoveNext()) TestEngine.Frame();
        Assert.Null(archive.GetSceneRoots(room));
        // The handle has no scene anymore, so these calls give false or an ended operation instead
        // of throwing. The same holds for the default handle below.
        Assert.False(archive.SetActiveScene(room) || archive.UnloadSceneAsync(room).MoveNext());
        Assert.False(archive.LoadSceneAsync(default, additive: false).MoveNext());
    });

    [Fact]
    public void A_reset_invalidates_all_requests() => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        ArchiveSystem archive = Open();
        Handle<Addressable> old = archive.Load("a.recipe");
        Recipe recipe = archive.Get<Recipe>(old)!;
        // Leaves a load unfinished, so that the reset also has to deal with work in progress.
        archive.LoadAsync("d.recipe");
        Finish(archive.Initialize(ArchiveManifest.Load(ArchiveManifest.ARCHIVE_DATA_EXTERN_PATH)!), archive);
        Assert.True(recipe == null);
        Assert.Equal(", ", Usage(archive));
        Handle<Addressable> next = archive.Load("b.recipe");
        // The old handle must not be mistaken for the new request, or this call would take away
        // the only owner of "b".
        archive.Unload(old); // callers may not know that the archive was initialized again
        Assert.NotNull(archive.Get<Recipe>(next));
        Assert.Equal("b1/1, ", Usage(archive));
    });

    /// <summary>
    /// The error texts differ on purpose of the check: a request that was never valid has the
    /// prefix [ArchiveSystem], and one that was unloaded doesn't. The cases also cover overloads of
    /// Unload that don't match, and Get with a component type, which finds the Transform of a
    /// template but gives nil for a Material.
    /// </summary>
    [Theory]
    [InlineData("""
        local w = A:LoadAsync('nope')
        return text(w:MoveNext(), w.Error, w.Handle, E(w.Get, w, Norq.UnitData) ~= false, E(A.Unload, A, 'x'))
        """,
        "false | [ArchiveSystem] The owner of this ContentBundle does NOT alive anymore. | "
        + "Handle<Norq.Archive.Addressable> (0, 0) | true | "
        + "bad argument #1 to 'ArchiveSystem::Unload' (WaitForLoad or Handle`1 expected, got x)")]
    [InlineData("return text(E(A.Unload, A), E(A.Unload, A, 1, 2), E(A.Unload, A, nil))",
        "failed to match arguments of method ArchiveSystem::Unload | failed to match arguments of method ArchiveSystem::Unload | "
        + "bad argument #1 to 'ArchiveSystem::Unload' (WaitForLoad or Handle`1 expected, got nil)")]
    [InlineData("""
        local w = A:AliaseLoadAsync('the template of a')
        w:Unload()
        return text(w:MoveNext(), w.Error, w:GetEnumerator().Error, A:Unload(w.Handle))
        """, "false | The owner of this ContentBundle does NOT alive anymore. | nil")]
    [InlineData("""
        local h = A:Load('b.template')
        return text(A:Get(h, Engine.SceneObject).name, A:Get(h, Engine.Transform).name, A:Get(h, Engine.Material),
            A:Contains('b.recipe'), A:GetArchivesStartsWith('b').Count)
        """, "b | b | nil | true | 1")]
    [InlineData("""
        local s = A:LoadSceneAsync(A:Load('b.Room b'), true)
        return text(s:MoveNext(), s.Current, A:GetSceneRoots({0, 0} and A:Load('nope')), (pcall(A.FetchToStr, A, 'nope')))
        """, "true | 0.0 | nil | false")]
    public void Scripts_load_content(string code, string result) => TestEngine.Run(() =>
    {
        using var folders = new ContentFolders();
        // The result isn't needed here, because the script reaches the opened archive through
        // Norq.Framework.Archives, which it stores in the local A.
        Open();
        Assert.Equal(result, ScriptLines.Eval(ScriptApi.Bind, "local A = Norq.Framework.Archives " + code));
    });
}
