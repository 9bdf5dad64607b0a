using System;
using System.Collections.Generic;
using System.Text;
using Engine;

namespace Norq;

/// <summary>A cutscene as it is written. Each of its actions can say itself in the Lua of cutscene scripts.</summary>
[Stored]
public sealed partial class CutsceneSO : DataAsset
{
    public enum SceneType
    {
        Undefined, Chunk, Pve, City,
    }

    /// <summary>Appends whole lines, or nothing.</summary>
    public interface IAction
    {
        /// <param name="fileName">Of the script; the keys of its texts begin with it.</param>
        void ParseToLua(StringBuilder text, string fileName);
    }

    public const string LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";

    public SceneType type;
    public int value;
    public List<string> hashPoints = [];
    [Shared] public List<IAction> actions = [];
    public string?[]? chunkKeys = [], templateNames = [];

    /// <summary>A name for a variable of the script.</summary>
    public static string GenerateLetterHash(int length) => Random.Shared.GetString(LETTERS, length);

    /// <summary>A text as Lua source has it.</summary>
    static string Quote(string? text) =>
        $"'{text?.Replace("\\", "\\\\").Replace("'", "\\'").Replace("\n", "\\n").Replace("\r", "\\r")}'";

    static string Word(bool value) => value ? "true" : "false";

    /// <summary>The key of a text, by which scripts find it in the player's language.</summary>
    static string QuoteKey(string fileName, string? key) => Quote($"LC_{fileName.ToUpperInvariant()}_{key?.ToUpperInvariant()}");
}
