/*
 * Runs the packer or the verifier, as the arguments choose, and reports the outcome as exit code:
 * 0 for success, 1 for faults or a caught error, 2 for wrong usage.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.Text.Json;
using Engine;
using Norq.Pack;

// Usage: pack CONTENT OUTPUT [--update], or verify OUTPUT
try
{
    switch (args)
    {
        case ["pack", string content, string output]:
            Packer.Pack(content, output);
            return 0;
        // A list pattern matches the exact length, so "--update" only counts as the fourth
        // argument.
        case ["pack", string content, string output, "--update"]:
            Packer.Pack(content, output, update: true);
            return 0;
        case ["verify", string output]:
            List<string> faults =
                [.. Verifier.Verify(Path.Combine(output, Packer.PACKAGE)), .. Verifier.Verify(Path.Combine(output, Packer.REMOTE))];
            foreach (string fault in faults)
                Log.Error("Pack", fault);
            return faults.Count == 0 ? 0 : 1;
        default:
            Log.Error("Pack", "pack CONTENT OUTPUT [--update]: makes OUTPUT/package and OUTPUT/remote, " +
                "or with --update the remote folder alone\nverify OUTPUT: reads both back");
            return 2;
    }
}
catch (Exception error) when (error is IOException or InvalidDataException or JsonException or UnauthorizedAccessException)
{
    // Exceptions of other types aren't caught, so they end the program with a stack trace.
    Log.Error("Pack", error.Message);
    return 1;
}
