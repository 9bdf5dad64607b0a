/*
 * Converts cutscene actions to Lua and compares the text with what is expected, line by line. The
 * private helper at the end calls ParseToLua with a fresh StringBuilder and the scene name
 * "harbour", and most tests go through it. A theory takes its cases from a table of actions, while
 * separate tests cover failing input, generated keys and a stored scene. The static unit and troop
 * data are shared by several rows, so a changed name or priority alters the Lua that those rows
 * expect.
 */
using System;
using System.Linq;
using System.Text;
using Xunit;
using static Norq.CutsceneSO;

namespace Norq.Tests.Stage;

/// <summary>Cutscenes that are converted to Lua code.</summary>
public class CutsceneTests
{
    /// <summary>
    /// The priorities reappear as the fifth argument of add_units: 7 for the guard and 3.5 for the
    /// captain. The apostrophe in "Band's" checks that names are escaped inside Lua's single
    /// quotes.
    /// </summary>
    static readonly UnitData s_guard = new() { name = "Guard", priority = 7 }, s_captain = new() { name = "Captain", priority = 3.5f };
    static readonly ArcadePveTroopData s_troop = new() { name = "Band's" };

    /// <summary>
    /// A row holds a label for the test report, the action and its Lua lines. The first three rows
    /// show how CreateUnit chooses its output: a plain unit is added five times and a hero once,
    /// while the player's troop comes from one call that names both troops and needs no add_units.
    /// Fields that a row leaves out show the defaults, such as a speed of 1.
    /// </summary>
    public static TheoryData<string, IAction, string[]> Actions => new()
    {
        { "enemies", new CreateUnit { unitType = UnitType.ENEMY, hash = "ABCDEFGH", hashPoint = "P1", unit = s_guard },
        [
            "local ABCDEFGH = create_unit_group(Team.ENEMY, P1_POS, P1_ROTATION, '默认小队')",
            "set_unit_group_fight_back(ABCDEFGH, false)", "add_units(ABCDEFGH, '', 'Guard', 5, 7, 1)",
        ] },
        { "a hero alone", new CreateUnit
        {
            unitType = UnitType.ALLY, hash = "A", unitName = "Tom's\n\\men", hashPoint = "P",
            hero = s_captain, heroArcade = s_troop, autoFightBack = true, speedRate = 1.25f,
        },
        [
            "local A = create_unit_group(Team.ALLY, P_POS, P_ROTATION, 'Tom\\'s\\n\\\\men')",
            "set_unit_group_fight_back(A, true)", "add_units(A, 'Band\\'s', 'Captain', 1, 3.5, 1.25)",
        ] },
        { "the player's", new CreateUnit
        {
            unitType = UnitType.PLAYER, hash = "A", hashPoint = "P",
            hero = s_captain, heroArcade = s_troop, unit = s_guard, unitArcade = s_troop,
        },
        [
            "local A = create_unit_group_from_player_troop('Band\\'s', 'Band\\'s', P_POS, P_ROTATION)",
            "set_unit_group_fight_back(A, false)",
        ] },
        { "march", new MoveUnit { unitHash = "A", hashPoint = "P" }, ["march_units(A, P_POS)"] },
        { "wait", new CutsceneSO.Wait { waitTime = 1.5f }, ["wait_seconds(1.5)"] },
        { "attack", new Attack { unitHash = "A", targetHash = "B" }, ["attack(A, B)"] },
        { "kill", new Kill { unitHash = "X", immediate = true }, ["kill(X, true)"] },
        { "hide", new HideUnitGroup { unitHash = "X" }, ["hide_unit_group(X)"] },
        { "timeline", new PlayTimeline { timelineName = "intro", pauseAction = true },
            ["local introlen = play_vfx(ref, 'intro')", "wait_seconds(introlen)"] },
        { "fog", new OpenWarMask(), ["set_war_mask_finish(false)"] },
        { "state", new SetChunkState { state = "won" }, ["set_chunk_state('won')"] },
        { "talk", new Talk
        {
            pauseTimeline = true, delayTime = 0.25f,
            talks =
            [
                new TalkData { npc = "3", text = "Ahoy", key = "hi", unitHash = "A", animations = [(1, "wave"), (2, "bow")] },
                new TalkData { npc = "npc.tom" },
            ],
        },
        [
            "pause_cutscene_timeline(ref, 0.25)", "talk({",
            "{npc = 3,text = 'Ahoy',key = 'LC_HARBOUR_HI',unitGroupHandle = A,animations = {[1] = 'wave', ", "[2] = 'bow', ", "},", "},",
            "{npc = npc.tom,text = '',key = 'LC_HARBOUR_',animations = {},", "},", "})", "finish_talk()", "resume_cutscene_timeline(ref)",
        ] },
        { "side talk", new Talk { isSideTalk = true }, ["side_talk({", "},1)"] },
    };

    /// <summary>
    /// A line break is added after each expected line, the last one included, so the comparison
    /// also covers how the output ends.
    /// </summary>
    [Theory]
    [MemberData(nameof(Actions))]
    public void Actions_are_converted_to_Lua(string _, IAction action, string[] lines) =>
        Assert.Equal(string.Concat(lines.Select(line => line + Environment.NewLine)), Lua(action));

    /// <summary>
    /// Without hero, unit or troop data, the conversion must write no Lua at all and log one error
    /// that names the scene, instead of throwing.
    /// </summary>
    [Fact]
    public void A_troop_of_the_player_needs_its_data()
    {
        using var log = new LogLines();
        Assert.Equal("", Lua(new CreateUnit { unitType = UnitType.PLAYER }));
        Assert.Contains("generate harbour error: ", Assert.Single(log));
    }

    [Fact]
    public void Talk_with_an_empty_entry_fails_without_writing_anything()
    {
        // The null comes after a valid entry, so an implementation that writes while it walks
        // through the list would already have added text when it fails.
        IAction[] actions =
        [
            new Talk { talks = [new TalkData(), null!] }, new TalkOptions { options = [new TalkData(), null!] },
        ];
        foreach (IAction action in actions)
        {
            // Text that is already in the builder shows both kinds of damage: a half-written
            // action and a cleared builder.
            var text = new StringBuilder("before");
            Assert.Throws<NullReferenceException>(() => action.ParseToLua(text, "harbour"));
            Assert.Equal("before", text.ToString());
        }
    }

    [Fact]
    public void Talk_options_without_a_key_get_one_and_keep_it()
    {
        var choice = new TalkOptions { options = [new TalkData { text = "Yes" }, new TalkData { key = "K" }, new TalkData()] };
        string lua = Lua(choice);
        string[] keys = [.. choice.options.Select(option => option.key)];
        // The first and third options have no key and get different ones of 16 characters, while
        // "K" is left alone. That makes three distinct keys.
        Assert.Equal((16, "K", 16, 3), (keys[0].Length, keys[1], keys[2].Length, keys.Distinct().Count()));
        // A second conversion must give the same text, which works only if the new keys were
        // stored in the options. Otherwise the localisation keys would change with each
        // conversion.
        Assert.Equal(lua, Lua(choice));
        Assert.StartsWith($"talk_options({{{Environment.NewLine}{{text = 'Yes', key = 'LC_HARBOUR_{keys[0].ToUpperInvariant()}'}},", lua);
    }

    [Fact]
    public void Cutscene_actions_can_be_stored_and_loaded() => TestEngine.Run(() =>
    {
        // Animations are tuples and actions are held by interface, so both must survive storage
        // for the Lua texts to match.
        var talk = new Talk { talks = [new TalkData { animations = [(4, "nod")] }] };
        var scene = new CutsceneSO { name = "Arrival", actions = [new CreateUnit { hashPoint = "P" }, talk] };
        CutsceneSO loaded = StoredCopy.Of(scene);
        Assert.Equal(scene.actions.Select(Lua), loaded.actions.Select(Lua));
        // The test sets no hash, so the eight capital letters are generated. The equal Lua above
        // shows that the loaded action kept the same ones, since the hash is the name of the Lua
        // variable.
        Assert.Matches("^[A-Z]{8}$", ((CreateUnit)loaded.actions[0]).hash);
    });

    static string Lua(IAction action)
    {
        var text = new StringBuilder();
        action.ParseToLua(text, "harbour");
        return text.ToString();
    }
}
