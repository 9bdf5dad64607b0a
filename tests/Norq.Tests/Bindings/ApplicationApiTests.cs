/*
 * Checks what Lua scripts can reach once the whole game runs: its systems, settings, preferences
 * and object pool. One test starts the game, then runs a table of scripts in order and compares
 * the first line of each result with the expected text. The scripts share one Lua state, so their
 * order matters: the case that sets the global cup must come before the one that passes it to
 * Alloc again, and the minor version that one case sets to 7 is put back to 0 by the next.
 */
using Norq.Tests.App;
using Xunit;

namespace Norq.Tests.Bindings;

public class ApplicationApiTests
{
    [Fact]
    public void Scripts_can_use_the_program_and_its_systems() => TestEngine.Run(() =>
    {
        Game.Start();
        // E gives the first line of the error that f raises, or false if f succeeds. Some cases
        // compare that line word for word, while those ending in "and 'refused'" only ask that the
        // call fails.
        Game.Run("function E(f, ...) local ok, m = pcall(f, ...); return not ok and m:match('[^\\n]*') end");
        (string Code, string Result)[] cases =
        [
            ("return tostring(Norq.Framework.Camera == Norq.Gameplay.Camera and Norq.Gameplay.Camera ~= nil)", "true"),
            ("""
                local f, names = Norq.Framework, { 'AdaptiveQuality', 'Archives', 'AreaOfInterest', 'Audio',
                    'Localization', 'Nav', 'Terrain', 'WonderChunkContour' }
                for _, name in ipairs(names) do if not f[name] then return name end end
                """, "nil"),
            ("""
                local g, names = Norq.Gameplay, { 'AreaOfInterest', 'Civilians', 'Nav', 'Terrain', 'TerrainObjects', 'UnitGroup' }
                for _, name in ipairs(names) do if not g[name] then return name end end
                """, "nil"),
            ("Norq.Gameplay.InitializeUnits(nil) return E(Norq.Gameplay.InitializeTerrain, nil) and 'refused'", "refused"),
            ("return Norq.Framework.GetOverrideGameServer() .. '.'", "."),
            ("return Norq.Framework.GetBalanceServer()", "127.0.0.1:9527"),
            ("""
                Norq.Framework.UnloadUnusedAssets()
                Norq.Framework.UnloadUnusedAssets(true)
                return E(Norq.Framework.UnloadUnusedAssets, true, 1)
                """, "failed to match arguments of method Framework::UnloadUnusedAssets"),
            ("return tostring(Norq.PreludeContextStatus.NEED_UPDATE)", "2"),
            ("return E(function() Norq.Envs.BundleVersion = 1 end):match(': (undefined .*)')", "undefined field BundleVersion"),
            ("return Norq.Envs.BundleVersion .. tostring(Norq.Envs.IsEditor) .. tostring(Norq.Envs.IsProduction)", "10000falsetrue"),
            ("Norq.Envs.BundleMinorVersion = 7.9 return tostring(Norq.Envs.BundleMinorVersion)", "7"),
            ("Norq.Envs.BundleMinorVersion = 0 Norq.Envs.Lan = 'cn' return Norq.Envs.Lan", "cn"),
            ("Norq.Envs.Lan = nil return Engine.Preferences.GetString('!SETTINGS_USER_LAN', 'kept')", ""),
            ("""
                local languages = Norq.Platform.SupportedLanguage:GetEnumerator()
                languages:MoveNext()
                return Norq.Lua.NativeUtils.ToString(languages.Current)
                """, "en"),
            ("""
                cup = Engine.SceneObject('Cup')
                local a = Norq.SceneObjectPool.Alloc(cup)
                Norq.SceneObjectPool.Release(a)
                return tostring(Norq.SceneObjectPool.HasFree(cup)) .. tostring(a == Norq.SceneObjectPool.Alloc(cup, nil))
                """, "truetrue"),
            ("return E(Norq.SceneObjectPool.Alloc, cup, nil, nil)", "failed to match arguments of method SceneObjectPool::Alloc"),
            ("return E(Norq.SceneObjectPool.Alloc, nil) and 'refused'", "refused"),
        ];
        // The code stands on both sides so that a failed comparison shows which script it was. A
        // script that ends without a return gives nil, so the loops over names yield nil when all
        // are present and otherwise the first missing name.
        foreach ((string code, string result) in cases) Assert.Equal((code, result), (code, Game.Run(code).Split('\n')[0]));
        // Setting Lan to nil leaves the key stored, since GetString does not fall back to 'kept'.
        // Deleting it keeps the language from reaching later tests.
        Engine.Preferences.DeleteKey("!SETTINGS_USER_LAN");
    });
}
