using System;
using System.Collections.Generic;
using System.Globalization;
using System.IO;
using System.Text;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>
/// Reads a shader file: GLSL for both stages, with VERTEX or FRAGMENT defined, and declarations that begin with one of these words.
/// <code>
/// #shader Engine/Lit                         its name for materials and scripts
/// #property _Color color 1 1 1 1             a material's values: float, vector, color, or texture with white, black or bump
/// #keyword _SOFT_ON                          a macro that is defined if the material enables it
/// #instance vec4 _Tint                       a value that each instance in a draw call can have (float, vec4 or mat4); vertex stage only
/// #tag RenderType Transparent                a value that Material.GetTag returns
/// #queue 3000                                the default render queue of materials
/// #pass Forward blend alpha write off        a pass of the shader, with any of the settings below
/// #include Common                            another file
/// </code>
/// Settings of a pass:
/// <code>
/// cull back|front|none                       the faces that aren't drawn
/// depth lessequal|always|...                 the depth test
/// write on|off                               whether depth is written
/// colour on|off                              whether colours are written
/// pixels on|off                              off: only the vertex stage runs
/// bias N                                     depth offset
/// blend off|alpha|premultiplied|add|multiply|subtract|inverse|max
/// source [_A] target [_B]                    blend factors, read from the material's properties _A and _B
/// stencil TEST reference N pass OPERATION    the stencil test, and the operation if it passes
/// lod N                                      only drawn if the shader's maximum level of detail is at least N
/// below N                                    only drawn if the shader's maximum level of detail is less than N
/// </code>
/// The settings cull, depth, write, stencil, reference and pass can also be read from a property of the material, as in "cull [_Cull]".
/// </summary>
sealed class ShaderSource
{
    public record struct Property(string name, int id, PropertyKind kind, Vector4 value, string texture);
    public record struct Instanced(string name, int id, string type, int[] locations);

    public readonly string file;
    public string name = "";
    public readonly List<Property> properties = [];
    public readonly List<Instanced> instanced = [];
    public readonly List<ShaderPass> passes = [];
    public readonly List<string> keywords = [], includes = [];
    public readonly Dictionary<string, string> tags = [];
    public int queue = Queues.GEOMETRY;
    public string code = "";
    /// <summary>Whether objects with this shader can receive shadows.</summary>
    public readonly bool hasShadows;

    /// <summary>
    /// Vertex attribute locations for instance values. Some meshes need the last three for their own attributes, so these are used last.
    /// </summary>
    static readonly int[] s_instanceLocations = [11, 12, 13, 14, 15, 7, 6, 5];
    int _takenLocations;

    readonly Func<string, string?> _findInclude;

    /// <param name="findInclude">Returns the text of an included file; null if there is none.</param>
    public ShaderSource(string file, string text, Func<string, string?> findInclude)
    {
        this.file = file;
        _findInclude = findInclude;
        var body = new StringBuilder();
        Read(file, text, 0, body);
        if (name == "") throw new ShaderException($"{file}: the line '#shader NAME' is missing");
        if (passes.Count == 0) passes.Add(new ShaderPass("Forward"));
        code = Declarations() + LineOf(0, 1) + '\n' + body;
        hasShadows = code.Contains("_ShadowMap");
    }

    /// <summary>
    /// Whether setting a value with this name in a material can have an effect. This is also true for values that the code reads without
    /// declaring them as properties.
    /// </summary>
    public bool Knows(string property) => properties.Exists(one => one.name == property)
        || passes.Exists(pass => Array.Exists(pass.choices, choice => choice.property == ShaderProperties.IdOf(property)))
        || Regex.IsMatch(code, $@"\b{Regex.Escape(property)}\b");

    void Read(string from, string text, int source, StringBuilder body)
    {
        int number = 0;
        foreach (ReadOnlySpan<char> line in text.AsSpan().EnumerateLines())
        {
            number++;
            string[] words = line.StartsWith("#")
                ? line.ToString().Split(' ', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries)
                : [];
            if (words.Length > 1 && words[0] == "#include")
            {
                string include = _findInclude(words[1])
                    ?? throw new ShaderException($"{from} line {number}: there is no file '{words[1]}' to include");
                if (!includes.Contains(words[1]))
                {
                    includes.Add(words[1]);
                    body.Append(LineOf(includes.Count, 1)).Append('\n');
                    Read(words[1], include, includes.Count, body);
                    body.Append(LineOf(source, number + 1));
                }
            }
            else if (words.Length == 0 || !Declare(words))
                body.Append(line);
            body.Append('\n');
        }

        bool Declare(string[] words)
        {
            try
            {
                return ReadDeclaration(words);
            }
            catch (Exception error) when (error
                is FormatException or OverflowException or ArgumentException or IndexOutOfRangeException or InvalidDataException)
            {
                throw new ShaderException($"{from} line {number}: '{string.Join(' ', words)}' can't be read: {error.Message}");
            }
        }
    }

    static string LineOf(int source, int number) => $"#line {source * GpuShader.LINES_OF_FILE + number}";

    bool ReadDeclaration(string[] words)
    {
        switch (words[0])
        {
            case "#shader": name = string.Join(' ', words[1..]); break;
            case "#keyword": keywords.AddRange(words[1..]); break;
            case "#tag": tags[words[1]] = words[2]; break;
            case "#queue": queue = int.Parse(words[1], CultureInfo.InvariantCulture); break;
            case "#property": properties.Add(ReadProperty(words)); break;
            case "#instance": AddInstanced(words[1], words[2]); break;
            case "#pass": passes.Add(ReadPass(words)); break;
            default: return false;
        }
        return true;
    }

    static Property ReadProperty(string[] words)
    {
        int id = ShaderProperties.IdOf(words[1]);
        if (words[2] == "texture") return new Property(words[1], id, PropertyKind.Texture, default, words.Length > 3 ? words[3] : "white");
        float Number(int index, float missing = 0) =>
            words.Length > index ? float.Parse(words[index], CultureInfo.InvariantCulture) : missing;
        var value = new Vector4(Number(3), Number(4), Number(5), Number(6, missing: words[2] == "color" && words.Length > 3 ? 1 : 0));
        PropertyKind kind = words[2] switch
        {
            "float" => PropertyKind.Float,
            "vector" => PropertyKind.Vector,
            "color" => PropertyKind.Color,
            _ => throw new InvalidDataException($"there is no type '{words[2]}'"),
        };
        return new Property(words[1], id, kind, value, "");
    }

    void AddInstanced(string type, string property)
    {
        int size = type switch
        {
            "float" or "vec4" => 1,
            "mat4" => 3,
            _ => throw new InvalidDataException("the value of an instance must be float, vec4 or mat4"),
        };
        if (_takenLocations + size > s_instanceLocations.Length)
            throw new InvalidDataException($"an instance has at most {s_instanceLocations.Length} vec4, and a mat4 counts as three");
        int[] locations = s_instanceLocations[_takenLocations..(_takenLocations + size)];
        instanced.Add(new Instanced(property, ShaderProperties.IdOf(property), type, locations));
        _takenLocations += size;
    }

    static ShaderPass ReadPass(string[] words)
    {
        var pass = new ShaderPass(words[1]);
        var choices = new List<ShaderPass.Choice>();
        for (int i = 2; i + 1 < words.Length; i += 2)
        {
            string part = words[i], value = words[i + 1];
            if (part == "lod") pass.levelOfDetail = int.Parse(value, CultureInfo.InvariantCulture);
            else if (part == "below") pass.below = int.Parse(value, CultureInfo.InvariantCulture);
            else if (value.StartsWith('[') && value.EndsWith(']')) choices.Add(new ShaderPass.Choice(part, ShaderProperties.IdOf(value[1..^1])));
            else if (!ShaderPass.Set(ref pass.state, part, value)) throw new InvalidDataException($"'{part} {value}' is unknown");
        }
        pass.choices = [.. choices];
        return pass;
    }

    string Declarations()
    {
        if (instanced.Count == 0) return "";
        var text = new StringBuilder("#ifdef VERTEX\n#ifdef INSTANCED\n");
        foreach (Instanced one in instanced)
            if (one.type != "mat4") text.Append($"layout(location = {one.locations[0]}) in {one.type} {one.name};\n");
            else
            {
                // A matrix is passed as three rows, because its fourth row is always the same.
                for (int row = 0; row < 3; row++) text.Append($"layout(location = {one.locations[row]}) in vec4 {one.name}_{row};\n");
                text.Append($"#define {one.name} transpose(mat4({one.name}_0, {one.name}_1, {one.name}_2, vec4(0, 0, 0, 1)))\n");
            }
        text.Append("#else\n");
        foreach (Instanced one in instanced) text.Append($"uniform {one.type} {one.name};\n");
        return text.Append("#endif\n#endif\n").ToString();
    }
}
