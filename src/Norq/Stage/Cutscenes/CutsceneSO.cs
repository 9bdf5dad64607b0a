using System;
using System.Collections.Generic;
using System.Text;
using Engine;

namespace Norq;

/// <summary>An authored cutscene. Its actions can be converted to Lua for cutscene scripts.</summary>
[Stored]
public sealed partial class CutsceneSO : DataAsset
{
    public enum SceneType
    {
        Undefined, Chunk, Pve, City,
    }

    /// <summary>An action of the cutscene. When converted to Lua, it appends complete lines to the script, or nothing.</summary>
    public interface IAction
    {
        /// <param name="fileName">Name of the script. It is part of the keys of the script's texts.</param>
        void ParseToLua(StringBuilder text, string fileName);
    }

    public const string LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";

    public SceneType type;
    public int value;
    public List<string> hashPoints = [];
    [Shared] public List<IAction> actions = [];
    public string?[]? chunkKeys = [], templateNames = [];

    /// <summary>Returns a random name for a variable in the cutscene's Lua code.</summary>
    public static string GenerateLetterHash(int length) => Random.Shared.GetString(LETTERS, length);

    /// <summary>Returns the text as a Lua string literal.</summary>
    static string Quote(string? text) =>
        $"'{text?.Replace("\\", "\\\\").Replace("'", "\\'").Replace("\n", "\\n").Replace("\r", "\\r")}'";

    static string Word(bool value) => value ? "true" : "false";

    /// <summary>Returns the key by which scripts find the text in the player's language, as a Lua string literal.</summary>
    static string QuoteKey(string fileName, string? key) => Quote($"LC_{fileName.ToUpperInvariant()}_{key?.ToUpperInvariant()}");
}
