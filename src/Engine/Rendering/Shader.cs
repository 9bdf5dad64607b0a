using System;
using System.Collections.Generic;
using System.IO;
using System.Text;

namespace Engine;

/// <summary>A keyword of one shader. It has no effect on materials whose shader doesn't declare it.</summary>
public readonly record struct LocalKeyword(Shader? shader, string name)
{
    public bool isValid => shader != null && shader.KeywordBit(name) != 0;
}

/// <summary>
/// Defines how objects are drawn, in one or more passes. Materials can set its properties and keywords.
/// <see cref="ShaderSource"/> describes the format of shader files.
/// </summary>
[Stored]
public sealed partial class Shader : GpuAsset, IStoredHooks
{
    static readonly Dictionary<string, Shader> s_byName = [];

    /// <summary>An included file that isn't built into the engine.</summary>
    [Stored]
    internal partial struct Include
    {
        public string file, text;
    }

    [Stored] string _file = "", _text = "";
    [Stored] List<Include> _includes = [];

    ShaderSource? _source;
    GpuShader? _gpu;
    GpuLayout? _instanceLayout;
    readonly Dictionary<ulong, ShaderProgram> _programs = [];

    public Shader() { }

    /// <summary>
    /// Throws a <see cref="ShaderException"/> with file and line if a declaration can't be read.
    /// Errors in the GLSL code are only found at the first use.
    /// </summary>
    /// <param name="findInclude">Returns the text of an included file that belongs to the shader; null for the engine's files.</param>
    public Shader(string file, string text, Func<string, string?>? findInclude = null)
    {
        _file = file;
        _text = text;
        _source = new ShaderSource(file, text, include =>
        {
            if (findInclude?.Invoke(include) is not { } found) return ReadBuiltIn(include);
            _includes.Add(new Include { file = include, text = found });
            return found;
        });
        name = _source.name;
        Register();
    }

    /// <summary>Cameras and canvases skip passes with a higher level of detail; -1 for no limit.</summary>
    public int maximumLOD { get; set; } = -1;

    internal bool LeavesOut(ShaderPass pass) => IsTooHigh(pass.levelOfDetail) || pass.below > 0 && !IsTooHigh(pass.below);
    bool IsTooHigh(int level) => maximumLOD >= 0 && level > maximumLOD;

    internal bool isBuiltIn { get; private init; }

    public int passCount => source.passes.Count;
    public string[] keywords => [.. source.keywords];

    /// <summary>Returns null if there is no shader with that name.</summary>
    public static Shader? Find(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        if (s_byName.TryGetValue(name, out Shader? shader)) return shader;
        return BuiltIn.TryGetValue(name, out string? file) ? new Shader(file, ReadBuiltIn(file)!) { isBuiltIn = true } : null;
    }

    /// <summary>Returns the ID of a property name. It is the same for all shaders and materials.</summary>
    public static int PropertyToID(string name) => ShaderProperties.IdOf(name);

    /// <summary>Memory layout of <see cref="InstanceData"/> for this shader.</summary>
    internal GpuLayout instanceLayout => _instanceLayout ??= MakeInstanceLayout();

    internal ShaderSource source => _source ??= new ShaderSource(_file, _text,
        file => _includes.Find(include => include.file == file).text ?? ReadBuiltIn(file));

    /// <summary>
    /// Returns a keyword's bit in the set that identifies a program; 0 if the shader doesn't declare it.
    /// The lower bits stand for passes and the engine's keywords.
    /// </summary>
    internal ulong KeywordBit(string keyword)
    {
        int index = source.keywords.IndexOf(keyword);
        return index < 0 ? 0 : 1ul << (source.passes.Count + PipelineKeywords.COUNT + index);
    }

    internal ulong PassBits(int pass, PipelineKeyword pipeline) => 1ul << pass | (ulong)pipeline << source.passes.Count;

    /// <summary>Returns null if the program doesn't compile. The error is logged, but not again at each call.</summary>
    internal ShaderProgram? Program(ulong set)
    {
        if (_programs.TryGetValue(set, out ShaderProgram? program)) return program.gpu == null ? null : program;
        _programs.Add(set, program = Build(set));
        return program.gpu == null ? null : program;
    }

    ShaderProgram Build(ulong set)
    {
        CheckAlive();
        if (_gpu == null)
        {
            string[] words = [.. source.passes.ConvertAll(pass => pass.name), .. PipelineKeywords.NAMES, .. source.keywords];
            string[] includes = [.. source.includes.ConvertAll(include => include + ".glsl")];
            _gpu = Track(new GpuShader(_file, source.code, words) { includes = includes });
        }
        try
        {
            return new ShaderProgram(_gpu.Variant(set), source);
        }
        catch (ShaderException error)
        {
            Log.Error("Shader", error.Message);
            return new ShaderProgram(null, source);
        }
    }

    GpuLayout MakeInstanceLayout()
    {
        var attributes = new List<GpuAttribute>();
        void Add(int location) => attributes.Add(new GpuAttribute(location, GpuAttributeType.Float4, attributes.Count * 16));
        for (int row = 0; row < 3; row++) Add(8 + row);
        foreach (ShaderSource.Instanced one in source.instanced)
            foreach (int location in one.locations) Add(location);
        return new GpuLayout(attributes.Count * 16, true, [.. attributes]);
    }

    void Register() => s_byName[source.name] = this;

    void IStoredHooks.Prepare() => _ = source;
    void IStoredHooks.AfterLoad() => Register();

    private protected override void OnFreed()
    {
        _gpu = null;
        _programs.Clear();
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (_source != null && s_byName.GetValueOrDefault(_source.name) is { } shader && ReferenceEquals(shader, this))
            s_byName.Remove(_source.name);
    }

    // The engine's own files are embedded resources. Those without a '#shader' line are only included by others.
    static Dictionary<string, string>? s_builtIn;
    static Dictionary<string, string> BuiltIn => s_builtIn ??= ListBuiltIn();

    static Dictionary<string, string> ListBuiltIn()
    {
        var files = new Dictionary<string, string>();
        foreach (string resource in typeof(Shader).Assembly.GetManifestResourceNames())
        {
            if (!resource.EndsWith(".glsl")) continue;
            string file = resource[..^5];
            foreach (ReadOnlySpan<char> line in ReadBuiltIn(file).AsSpan().EnumerateLines())
                if (line.StartsWith("#shader ")) files.Add(line[8..].Trim().ToString(), file);
        }
        return files;
    }

    static string? ReadBuiltIn(string file)
    {
        using Stream? stream = typeof(Shader).Assembly.GetManifestResourceStream(file + ".glsl");
        return stream == null ? null : new StreamReader(stream, Encoding.UTF8).ReadToEnd();
    }
}
