/*
 * Turns the command line into an Options object. Parse goes through the arguments once: switches
 * stand alone, and any other option takes the next argument as its value. ReadSize and Side write
 * the parsed numbers straight into the fields, and options that aren't given keep the initial
 * values. Invalid input ends in an exception that includes USAGE, so a partly filled object is
 * never returned.
 */
using System;
using System.Globalization;

namespace Norq.Client;

/// <summary>The options of the command line.</summary>
sealed class Options
{
    public const string USAGE = """
        --frames N          exits after N frames
        --screenshot FILE   writes the last frame as a PNG image
        --size WxH          the window's size; by default the size set in the game, at first 1280x720
        --data DIR          the folder for the game's files
        --settings FILE     reads this settings file instead of the one next to the program
        --offscreen         renders without a display
        --help              shows these options
        """;

    public int frames = int.MaxValue;
    public string? screenshot, data, settings;
    public int width = 1280, height = 720;
    /// <summary>
    /// hasSize tells an explicit "--size 1280x720" from the same default.
    /// </summary>
    public bool hasSize, offscreen, help;

    /// <summary>Throws a <see cref="FormatException"/> that names the option if an option is unknown or its value invalid.</summary>
    public static Options Parse(string[] args)
    {
        var options = new Options();
        for (int i = 0; i < args.Length; i++)
        {
            string name = args[i];
            if (name is "--offscreen" or "--help" or "-h")
            {
                options.offscreen |= name == "--offscreen";
                options.help |= name != "--offscreen";
                continue;
            }
            // A missing value becomes "", which fails the check below.
            string value = i + 1 < args.Length ? args[++i] : "";
            // The comparisons with null only turn the assignments into a bool; they are true for
            // any value that gets here.
            bool good = value != "" && name switch
            {
                "--frames" => int.TryParse(value, NumberStyles.None, CultureInfo.InvariantCulture, out options.frames) && options.frames > 0,
                "--screenshot" => (options.screenshot = value) != null,
                "--size" => ReadSize(value, options),
                "--data" => (options.data = value) != null,
                "--settings" => (options.settings = value) != null,
                _ => throw new FormatException($"Unknown option '{name}'. The options are:\n{USAGE}"),
            };
            // TrimEnd drops the space that a missing value leaves, giving '--size' in the message.
            if (!good) throw new FormatException($"'{$"{name} {value}".TrimEnd()}' isn't valid. The options are:\n{USAGE}");
        }
        return options;
    }

    static bool ReadSize(string text, Options options)
    {
        string[] sides = text.Split('x');
        // "800x600" sets both sides; "800" has one part and "800x" an empty side, so both fail.
        return options.hasSize = sides.Length == 2 && Side(sides[0], out options.width) && Side(sides[1], out options.height);
    }

    /// <summary>
    /// NumberStyles.None accepts digits only, so signs and spaces fail.
    /// </summary>
    static bool Side(string text, out int side) =>
        int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out side) && side is > 0 and <= 16384;
}
