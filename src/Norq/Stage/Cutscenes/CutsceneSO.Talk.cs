/*
 * Writes the dialogue of a cutscene as Lua calls whose argument is a table of lines or options.
 * Talk emits what speakers say, with their animations, and can pause the timeline around it.
 * TalkOptions emits the player's choices and first fills in missing keys, so converting it can
 * change the asset's data. Both build their text in a separate buffer and append it when it is
 * complete.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using System.Text;
using Engine;
using static System.FormattableString;

namespace Norq;

public sealed partial class CutsceneSO
{
    [Stored]
    public sealed partial class TalkData
    {
        [Stored]
        public partial struct AnimationData
        {
            public int id;
            public string? name;
        }

        /// <summary>The speaker, as a Lua expression.</summary>
        public string npc = "";
        /// <summary>
        /// The key becomes part of a text key: "a1" in the script "intro" is written as
        /// 'LC_INTRO_A1'. An empty unitHash means that no unit group is attached.
        /// </summary>
        public string text = "", key = "", unitHash = "";
        [Stored] List<AnimationData> _animations = [];

        /// <summary>
        /// Tuple copy of _animations, made at the first read and then reused.
        /// </summary>
        List<(int id, string? name)>? _pairs;

        public List<(int id, string? name)> animations
        {
            get => _pairs ??= _animations.ConvertAll(one => (one.id, one.name));
            set
            {
                // Updates both forms together. Changing the returned list in place doesn't reach
                // _animations, so assign the property to store a change.
                _pairs = value;
                _animations = value.ConvertAll(pair => new AnimationData { id = pair.id, name = pair.name });
            }
        }
    }

    [Stored]
    public sealed partial class Talk : IAction
    {
        /// <summary>Whether the script calls "side_talk" instead of "talk".</summary>
        public bool isSideTalk;
        public List<TalkData> talks = [];
        public bool pauseTimeline;
        /// <summary>
        /// Passed to the pause call, so it has no effect unless pauseTimeline is set.
        /// </summary>
        public float delayTime;

        public void ParseToLua(StringBuilder text, string fileName) => text.Append(Write(fileName));

        StringBuilder Write(string fileName)
        {
            var text = new StringBuilder();
            if (pauseTimeline) text.AppendLine(Invariant($"pause_cutscene_timeline(ref, {delayTime})"));
            text.AppendLine(isSideTalk ? "side_talk({" : "talk({");
            foreach (TalkData talk in talks)
            {
                // The speaker is written without quotes because it is a Lua expression; the text
                // and key are string literals.
                text.Append($"{{npc = {talk.npc},text = {Quote(talk.text)},key = {QuoteKey(fileName, talk.key)},");
                if (!string.IsNullOrEmpty(talk.unitHash)) text.Append($"unitGroupHandle = {talk.unitHash},");
                text.Append("animations = {");
                // The id becomes the table index, so id 3 with the name "wave" gives "[3] =
                // 'wave', ".
                foreach ((int id, string? name) in talk.animations) text.AppendLine($"[{id}] = {Quote(name)}, ");
                text.AppendLine("},").AppendLine("},");
            }
            // Only the plain talk is followed by finish_talk().
            if (isSideTalk) text.AppendLine("},1)");
            else text.AppendLine("})").AppendLine("finish_talk()");
            // Must keep the same condition as the pause above, or the timeline would stay paused.
            if (pauseTimeline) text.AppendLine("resume_cutscene_timeline(ref)");
            return text;
        }
    }

    /// <summary>Lets the player choose what to say.</summary>
    [Stored]
    public sealed partial class TalkOptions : IAction
    {
        public List<TalkData> options = [];

        /// <summary>Converts the player's options to Lua. An option without a key gets a random key, which it then keeps.</summary>
        public void ParseToLua(StringBuilder text, string fileName)
        {
            // Starts with the keys already in use, so that a new one can't repeat them. Add
            // returns false for a taken key, and the loop below then draws another 16 of a GUID's
            // 32 hex digits.
            HashSet<string> keys = [.. options.Select(option => option.key).Where(key => !string.IsNullOrEmpty(key))];
            foreach (TalkData option in options.Where(option => string.IsNullOrEmpty(option.key)))
                do option.key = Guid.NewGuid().ToString("N")[..16];
                while (!keys.Add(option.key));
            var lines = new StringBuilder().AppendLine("talk_options({");
            foreach (TalkData option in options)
                lines.AppendLine($"{{text = {Quote(option.text)}, key = {QuoteKey(fileName, option.key)}}},");
            text.Append(lines.AppendLine("})"));
        }
    }
}
