using System;
using System.Diagnostics.CodeAnalysis;
using System.Globalization;

namespace Norq;

/// <summary>Information about this build and where it runs.</summary>
public static class Envs
{
    public static string Version { get; } = Settings.Get("version", "1.0.0");
    /// <summary>The version as a number that can be compared: 10203 for 1.2.3.</summary>
    public static int BundleVersion { get; } = ParseBundleVersion(Version);
    /// <summary>Minor version of the content in use; set at launch.</summary>
    public static int BundleMinorVersion { get; set; }
    /// <summary>Minor version of the installed application; 0 until it has been read from the application's manifest.</summary>
    public static int AppMinorVersion { get; set; }
    public static string BundleIdentifier { get; } = Settings.Get("identifier", "norq.client");
    public static bool IsProduction { get; } = Settings.Get("production", "true") != "false";
    public static bool IsEditor => false;
    /// <summary>The player's language.</summary>
    [AllowNull] public static string Lan { get => Platform.Lan; set => Platform.Lan = value; }
    public static string DeviceLan => Platform.DeviceLan;

    /// <summary>Uses two decimal digits for each part of the version. A part above 99 carries over into the part before it.</summary>
    internal static int ParseBundleVersion(string version)
    {
        int sum = 0, weight = 1;
        string[] parts = version.Split('.');
        for (int n = parts.Length - 1; n >= 0; n--)
        {
            if (!int.TryParse(parts[n], NumberStyles.None, CultureInfo.InvariantCulture, out int part))
                throw new FormatException($"\"{version}\" is not a version: expected numbers separated by dots.");
            sum += weight * part;
            weight *= 100;
        }
        return sum;
    }
}
