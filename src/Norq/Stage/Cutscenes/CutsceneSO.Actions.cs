/*
 * Turns each action of a cutscene into Lua statements, appended to the script in the order in
 * which ParseToLua is called. CreateUnit declares a local variable named by its hash, and the
 * actions that move, fight with, kill or hide a group refer to it by that name. Creation therefore
 * has to come earlier in the script. Map points are used as variables ending in _POS and
 * _ROTATION, which the script must define elsewhere.
 */
using System;
using System.Text;
using Engine;
using static System.FormattableString;

namespace Norq;

// The actions of a cutscene, which can be converted to Lua code. A "hash" is the Lua name of a unit group or a map position. Fields of
// the type SceneObject are only used by authoring tools.
public sealed partial class CutsceneSO
{
    /// <summary>
    /// Numbering starts at 1, so a new CreateUnit holds 0, which has no name here and is written as
    /// Team.NEUTRAL.
    /// </summary>
    public enum UnitType
    {
        PLAYER = 1, ALLY, ENEMY,
    }

    [Stored]
    public sealed partial class CreateUnit : IAction
    {
        public UnitType unitType;
        /// <summary>
        /// Eight random capital letters form a valid Lua name. With 26^8, about 209 billion,
        /// possibilities a clash is unlikely, but none is checked for.
        /// </summary>
        public string unitName = "默认小队", hash = GenerateLetterHash(8);
        /// <summary>
        /// Number of ordinary units for any team but the player's; the hero is added once
        /// regardless.
        /// </summary>
        public int enemyCount = 5;
        public string hashPoint = "";
        public UnitData? hero;
        public ArcadePveTroopData? heroArcade;
        public UnitData? unit;
        public ArcadePveTroopData? unitArcade;
        public bool autoFightBack;
        public float speedRate = 1;
        public SceneObject? target;

        public void ParseToLua(StringBuilder text, string fileName)
        {
            try
            {
                // Write finishes its own buffer before anything is appended. If it throws, the
                // script gets nothing from this action instead of half a statement, and the
                // conversion goes on.
                text.Append(Write());
            }
            catch (Exception exception)
            {
                Log.Error(nameof(CutsceneSO), $"generate {fileName} error: {exception}");
            }
        }

        string Write()
        {
            var lines = new StringBuilder();
            // The point "ABC" gives "ABC_POS, ABC_ROTATION", two Lua variables passed as separate
            // arguments.
            string point = $"{hashPoint}_POS, {hashPoint}_ROTATION";
            if (unitType == UnitType.PLAYER)
            {
                // A player's group needs both troops. If one is null, this throws, and ParseToLua
                // logs the error and leaves the action out.
                string troops = $"{Quote(heroArcade!.name)}, {Quote(unitArcade!.name)}";
                lines.AppendLine($"local {hash} = create_unit_group_from_player_troop({troops}, {point})");
            }
            else lines.AppendLine($"local {hash} = create_unit_group(Team.{team}, {point}, {Quote(unitName)})");
            lines.AppendLine($"set_unit_group_fight_back({hash}, {Word(autoFightBack)})");
            // The player's group is made from its two troops alone, so no add_units lines follow.
            if (unitType == UnitType.PLAYER) return lines.ToString();
            if (hero != null) Add(lines, heroArcade, hero!, 1);
            if (unit != null) Add(lines, unitArcade, unit!, enemyCount);
            return lines.ToString();
        }

        /// <summary>
        /// The enum name itself is written after "Team.", so it must match the name in Lua. PLAYER
        /// doesn't get here, as Write handles it separately.
        /// </summary>
        ArcadeTeam team => unitType switch
        {
            UnitType.ALLY => ArcadeTeam.ALLY,
            UnitType.ENEMY => ArcadeTeam.ENEMY,
            _ => ArcadeTeam.NEUTRAL,
        };

        void Add(StringBuilder lines, ArcadePveTroopData? troop, UnitData data, int count)
        {
            string names = $"{Quote(troop != null ? troop.name : "")}, {Quote(data.name)}";
            // With a decimal comma, a speed of 1.5 would become "1,5" and thus two Lua arguments.
            // The invariant form ends in "5, 2, 1.5)" for five units of priority 2.
            lines.AppendLine(Invariant($"add_units({hash}, {names}, {count}, {data.priority}, {speedRate})"));
        }
    }

    [Stored]
    public sealed partial class MoveUnit : IAction
    {
        public string unitHash = "", hashPoint = "";
        public SceneObject? unit, target;

        /// <summary>
        /// Both names are written without quotes, as variables that must already exist in the
        /// script.
        /// </summary>
        public void ParseToLua(StringBuilder text, string fileName) => text.AppendLine($"march_units({unitHash}, {hashPoint}_POS)");
    }

    [Stored]
    public sealed partial class Wait : IAction
    {
        public float waitTime;

        /// <summary>
        /// Invariant for the same reason as in add_units: 0.5 must not be written as "0,5".
        /// </summary>
        public void ParseToLua(StringBuilder text, string fileName) => text.AppendLine(Invariant($"wait_seconds({waitTime})"));
    }

    [Stored]
    public sealed partial class Attack : IAction
    {
        public string unitHash = "", targetHash = "";
        public SceneObject? unit, target;

        public void ParseToLua(StringBuilder text, string fileName) => text.AppendLine($"attack({unitHash}, {targetHash})");
    }

    [Stored]
    public sealed partial class Kill : IAction
    {
        public string unitHash = "";
        public SceneObject? unit;
        public bool immediate;

        public void ParseToLua(StringBuilder text, string fileName) => text.AppendLine($"kill({unitHash}, {Word(immediate)})");
    }

    [Stored]
    public sealed partial class HideUnitGroup : IAction
    {
        public string unitHash = "";
        public SceneObject? unit;

        public void ParseToLua(StringBuilder text, string fileName) => text.AppendLine($"hide_unit_group({unitHash})");
    }

    [Stored]
    public sealed partial class PlayTimeline : IAction
    {
        public string timelineName = "";
        /// <summary>Whether the script waits until the timeline is over.</summary>
        public bool pauseAction;

        public void ParseToLua(StringBuilder text, string fileName)
        {
            // The name "intro" gives "local introlen = play_vfx(ref, 'intro')", and the wait below
            // uses introlen. The name must therefore also be valid as the start of a Lua variable.
            text.AppendLine($"local {timelineName}len = play_vfx(ref, {Quote(timelineName)})");
            if (pauseAction) text.AppendLine($"wait_seconds({timelineName}len)");
        }
    }

    [Stored]
    public sealed partial class OpenWarMask : IAction
    {
        public void ParseToLua(StringBuilder text, string fileName) => text.AppendLine("set_war_mask_finish(false)");
    }

    [Stored]
    public sealed partial class SetChunkState : IAction
    {
        public string state = "";

        public void ParseToLua(StringBuilder text, string fileName) => text.AppendLine($"set_chunk_state({Quote(state)})");
    }
}
