/*
 * Feeds broken bundles to BundleBuilder and checks that they are refused with an
 * InvalidDataException that starts with the bundle's name. One test assembles bundles by hand from
 * type names and JSON, each with a single known fault, and looks for that fault in the message.
 * The other takes an intact bundle, cuts and alters it byte by byte, and accepts either a
 * successful build or such an error. Both go through Build, which supplies the file name
 * "town.bundle" that the messages must begin with.
 */
using System;
using System.Collections.Generic;
using System.IO;
using System.Text;
using Xunit;

namespace Engine.Tests;

public class DamagedBundleTests
{
    const string LAMP = "Engine.Tests.Lamp", OBJECT = "Engine.SceneObject", TRANSFORM = "Engine.Transform";

    // Each case has the expected error, then the bundle's objects as "type json". An object's id is its index.
    // "$blob":[offset, length, value size] refers to an array in the binary data. All three numbers are in bytes.
    [Theory]
    [InlineData("no type \"Engine.Tests.Limp\"", "Engine.Tests.Limp {}")]
    [InlineData("no type \"Engine.Tests.Fixture\"", "Engine.Tests.Fixture {}")] // an abstract class
    [InlineData("Engine.Tests.Fixture.height: ", LAMP + " {\"height\":[]}")]
    [InlineData("Engine.Tests.Fixture.height: ", LAMP + " {\"height\":99999999999}")]
    [InlineData("Engine.Tests.Fixture.height: 0.5 is no Int32", LAMP + " {\"height\":0.5}")]
    [InlineData("Engine.Tests.Lamp.offset: 3 numbers are expected, not 2", LAMP + " {\"offset\":[1,2]}")]
    [InlineData("there is no object 5", LAMP + " {\"next\":{\"$ref\":[0,5]}}")]
    [InlineData("there is no bundle 1", LAMP + " {\"next\":{\"$ref\":[1,5]}}")]
    [InlineData("a Fixture is expected, not a Transform",
        LAMP + " {\"next\":{\"$ref\":[0,1]}}", TRANSFORM + " {}", OBJECT + " {\"components\":[{\"$ref\":[0,1]}]}")]
    [InlineData("there are no 2000000000 bytes at 0", LAMP + " {\"steps\":{\"$blob\":[0,2000000000,4]}}")]
    [InlineData("there are no 4 bytes at -4", LAMP + " {\"steps\":{\"$blob\":[-4,4,4]}}")]
    [InlineData("there are no 9223372036854775804 bytes at 8", LAMP + " {\"steps\":{\"$blob\":[8,9223372036854775804,4]}}")]
    [InlineData("6 bytes don't hold whole values of 4", LAMP + " {\"steps\":{\"$blob\":[0,6,4]}}")]
    [InlineData("values of 4 bytes are expected, not of 8", LAMP + " {\"steps\":{\"$blob\":[0,8,8]}}")]
    [InlineData("Engine.Tests.Album 0: a black image", "Engine.Tests.Album {\"pixels\":[0]}")]
    [InlineData("a Transform belongs to no scene object", TRANSFORM + " {}")]
    [InlineData("Pier has no transform", OBJECT + " {\"name\":\"Pier\"}")]
    [InlineData("Pier has a Transform too many", TRANSFORM + " {}",
        OBJECT + " {\"components\":[{\"$ref\":[0,0]}]}", OBJECT + " {\"name\":\"Pier\",\"components\":[{\"$ref\":[0,0]}]}")]
    [InlineData("is its own ancestor", TRANSFORM + " {}", TRANSFORM + " {}",
        OBJECT + " {\"components\":[{\"$ref\":[0,0]}],\"children\":[{\"$ref\":[0,1]}]}",
        OBJECT + " {\"components\":[{\"$ref\":[0,1]}],\"children\":[{\"$ref\":[0,0]}]}")]
    [InlineData("has another parent", TRANSFORM + " {}", TRANSFORM + " {}",
        OBJECT + " {\"components\":[{\"$ref\":[0,0]}],\"children\":[{\"$ref\":[0,1]},{\"$ref\":[0,1]}]}",
        OBJECT + " {\"components\":[{\"$ref\":[0,1]}]}")]
    public void The_error_names_the_fault(string fault, params string[] objects)
    {
        List<BundleFile.Entry> entries = [];
        // These 16 filler bytes serve as the binary data for the $blob cases. [0,8,8] lies within
        // them, so its value size is the sole fault, while in [8,9223372036854775804,4] the sum of
        // offset and length exceeds the range of a long.
        string area = new('.', 16);
        for (int i = 0; i < objects.Length; i++)
        {
            // Splits at the first space alone, so the JSON may contain spaces.
            string[] parts = objects[i].Split(' ', 2);
            // The offset is taken before the text is appended: the first object starts at 16, and
            // if it is "{}" the second starts at 18. Lengths in characters serve as bytes because
            // the text is ASCII.
            entries.Add(new BundleFile.Entry((ulong)i, parts[0], "", area.Length, parts[1].Length));
            area += parts[1];
        }
        byte[] bundle = BundleFile.Write(7, [], entries, Encoding.ASCII.GetBytes(area));
        // Assert.Throws wants this exact type, so the NotSupportedException that Album throws for
        // a black image has to arrive converted.
        InvalidDataException error = Assert.Throws<InvalidDataException>(() => Build(bundle));
        Assert.StartsWith("town.bundle: ", error.Message);
        Assert.Contains(fault, error.Message);
    }

    /// <summary>Truncates the file at each byte, and changes each byte in several ways.</summary>
    [Fact]
    public void A_damaged_file_still_loads_or_the_error_names_it()
    {
        SceneObject pier = SceneObject.CreateTemplate("Pier"), mast = SceneObject.CreateTemplate("Mast");
        mast.transform.SetParent(pier.transform, false);
        ((Keeper)mast.AddComponent(typeof(Keeper))).lamp = new Lamp { steps = [1, 2, 3], signal = new BlinkSignal() };
        BundleSet set = new();
        set.Add(7, "pier", pier);
        byte[] intact = set.Write()[7].Bytes;
        // The undamaged bundle must build, or the refusals counted below would say nothing about
        // the damage.
        Build(intact);

        int refused = 0;
        for (int i = 0; i < intact.Length; i++)
        {
            // The lengths run from 0 to one byte less than the whole file.
            refused += TryBuild(intact[..i]);
            // Zero, a flipped lowest or highest bit, and characters that change a number, close an
            // object or end a string in JSON. A value can equal the intact byte, in which case the
            // file simply loads.
            foreach (int value in (ReadOnlySpan<int>)[0, intact[i] ^ 1, intact[i] ^ 0x80, '9', '}', '"'])
            {
                byte[] damaged = [.. intact];
                damaged[i] = (byte)value;
                refused += TryBuild(damaged);
            }
        }
        // The lower bound is one refusal per byte of the file, the number reached if the truncated
        // files are refused and no altered one is.
        Assert.InRange(refused, intact.Length, int.MaxValue);
    }

    /// <summary>
    /// Gives 1 if the bundle is refused and 0 if it builds, so results can be summed. An exception
    /// of another type, or without the bundle's name, passes the filter and fails the test.
    /// </summary>
    static int TryBuild(byte[] bytes)
    {
        try
        {
            Build(bytes);
            return 0;
        }
        catch (InvalidDataException error) when (error.Message.StartsWith("town.bundle: ", StringComparison.Ordinal))
        {
            return 1;
        }
    }

    static void Build(byte[] bytes) => new BundleBuilder(new BundleFile("town.bundle", bytes)).Build();
}
