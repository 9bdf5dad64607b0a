using System;
using System.Collections.Generic;
using System.Text;
using System.Text.RegularExpressions;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// Thrown if a shader's source can't be read, compiled or linked. The message names the file and, if known, the line.
/// </summary>
public sealed class ShaderException : Exception
{
    public ShaderException(string message) : base(message) { }
}

/// <summary>
/// Source text of a vertex and a fragment shader, told apart by the macros VERTEX and FRAGMENT. A variant's keywords are also macros. The
/// text must not contain #version, which is added automatically.
/// </summary>
public sealed partial class GpuShader : IDisposable
{
    public const int LINES_OF_FILE = 100_000;

    readonly List<GpuProgram> _programs = [];
    readonly string _source;

    public string file { get; }
    /// <summary>
    /// Files that the source includes. "#line 200005" marks line 5 of the second one, because not every driver supports file names there.
    /// </summary>
    public string[] includes { get; init; } = [];
    /// <summary>At most 64 keywords. A set of keywords is a bit mask, in which bit i stands for keyword i.</summary>
    public string[] keywords { get; }

    public GpuShader(string file, string source, params string[] keywords)
    {
        if (keywords.Length > 64) throw new ArgumentException($"{file} has {keywords.Length} keywords, but at most 64 are allowed");
        this.file = file;
        this.keywords = keywords;
        _source = source;
    }

    /// <summary>
    /// Compiles a program with a set of keywords. Each call compiles a new program, so callers should keep the result. The program is
    /// disposed together with the shader.
    /// </summary>
    public GpuProgram Variant(ulong set = 0)
    {
        _programs.Add(Build(set));
        return _programs[^1];
    }

    /// <summary>Returns the bit mask of the given keywords. Names that aren't keywords of this shader are ignored.</summary>
    public ulong SetOf(params ReadOnlySpan<string> names)
    {
        ulong set = 0;
        foreach (string name in names)
            if (Array.IndexOf(keywords, name) is >= 0 and int bit)
                set |= 1ul << bit;
        return set;
    }

    public void Dispose()
    {
        foreach (GpuProgram program in _programs) program.Dispose();
        _programs.Clear();
    }

    GpuProgram Build(ulong set)
    {
        GL gl = GraphicsDevice.gl;
        uint vertex = 0, fragment = 0, program = 0;
        try
        {
            vertex = Compile(ShaderType.VertexShader, "VERTEX", set);
            fragment = Compile(ShaderType.FragmentShader, "FRAGMENT", set);
            program = gl.CreateProgram();
            gl.AttachShader(program, vertex);
            gl.AttachShader(program, fragment);
            gl.LinkProgram(program);
            if (gl.GetProgram(program, ProgramPropertyARB.LinkStatus) == 0)
                throw new ShaderException(
                    $"{file} with {NamesOf(set)}: linking failed: {gl.GetProgramInfoLog(program).Trim()}");
            return new GpuProgram(file, program);
        }
        catch
        {
            gl.DeleteProgram(program);
            throw;
        }
        finally
        {
            gl.DeleteShader(vertex);
            gl.DeleteShader(fragment);
        }
    }

    uint Compile(ShaderType type, string stage, ulong set)
    {
        var text = new StringBuilder("#version 410 core\n#define ").Append(stage).Append(" 1\n");
        for (int i = 0; i < keywords.Length; i++)
            if ((set >> i & 1) != 0)
                text.Append("#define ").Append(keywords[i]).Append(" 1\n");
        text.Append("#line 1\n").Append(_source);
        GL gl = GraphicsDevice.gl;
        uint shader = gl.CreateShader(type);
        gl.ShaderSource(shader, text.ToString());
        gl.CompileShader(shader);
        if (gl.GetShader(shader, ShaderParameterName.CompileStatus) != 0) return shader;
        string log = gl.GetShaderInfoLog(shader).Trim();
        gl.DeleteShader(shader);
        Match position = ErrorPosition().Match(log);
        if (!position.Success) throw new ShaderException($"{file} with {NamesOf(set)}: {log}");
        (int source, int line) = Math.DivRem(int.Parse(position.Groups["line"].Value), LINES_OF_FILE);
        throw new ShaderException($"{(source == 0 ? file : includes[source - 1])} line {line} with {NamesOf(set)}: "
            + log[(position.Index + position.Length)..].Split('\n')[0].Trim());
    }

    string NamesOf(ulong set)
    {
        if (set == 0) return "no keywords";
        var names = new List<string>();
        for (int i = 0; i < keywords.Length; i++)
            if ((set >> i & 1) != 0) names.Add(keywords[i]);
        return string.Join(' ', names);
    }

    // Drivers report the first error as "0:12(5):", "0(12) :" or "ERROR: 0:12:", where 12 is the line.
    [GeneratedRegex(@"\b\d+(:(?<line>\d+)(\(\d+\))?|\((?<line>\d+)\)) ?:( error:)?")]
    private static partial Regex ErrorPosition();
}
