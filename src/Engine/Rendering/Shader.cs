using System;
using System.Collections.Generic;
using System.IO;
using System.Text;

namespace Engine;

/// <summary>A keyword of one shader. A keyword that the shader doesn't know does nothing.</summary>
public readonly record struct LocalKeyword(Shader? shader, string name)
{
    public bool isValid => shader != null && shader.KeywordBit(name) != 0;
}

/// <summary>
/// How things are drawn: properties that materials fill, keywords that they switch, and passes.
/// The text follows the form that ShaderSource reads, and names the shader.
/// </summary>
[Stored]
public sealed partial class Shader : GpuAsset, IStoredHooks
{
    static readonly Dictionary<string, Shader> s_byName = [];

    /// <summary>What its text includes, where that is no file of the engine.</summary>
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
    /// A fault in the text is a <see cref="ShaderException"/> that names file and line; faults in the code show when it is first used.
    /// </summary>
    /// <param name="findInclude">Gives the text of a file that belongs to the shader's neighbours, null for others.</param>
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

    /// <summary>Passes of a higher level are left out; -1 is no limit.</summary>
    public int maximumLOD { get; set; } = -1;

    internal bool LeavesOut(ShaderPass pass) => IsTooHigh(pass.levelOfDetail) || pass.below > 0 && !IsTooHigh(pass.below);
    bool IsTooHigh(int level) => maximumLOD >= 0 && level > maximumLOD;

    internal bool isBuiltIn { get; private init; }

    public int passCount => source.passes.Count;
    public string[] keywords => [.. source.keywords];

    /// <summary>Null when there is none of that name.</summary>
    public static Shader? Find(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        if (s_byName.TryGetValue(name, out Shader? shader)) return shader;
        return BuiltIn.TryGetValue(name, out string? file) ? new Shader(file, ReadBuiltIn(file)!) { isBuiltIn = true } : null;
    }

    /// <summary>The same number for the same name, everywhere.</summary>
    public static int PropertyToID(string name) => ShaderProperties.IdOf(name);

    /// <summary>How <see cref="InstanceData"/> stands in memory for this shader.</summary>
    internal GpuLayout instanceLayout => _instanceLayout ??= MakeInstanceLayout();

    internal ShaderSource source => _source ??= new ShaderSource(_file, _text,
        file => _includes.Find(include => include.file == file).text ?? ReadBuiltIn(file));

    /// <summary>Passes come first in a program's set of keywords, then what the engine switches, then the shader's own keywords.</summary>
    internal ulong KeywordBit(string keyword)
    {
        int place = source.keywords.IndexOf(keyword);
        return place < 0 ? 0 : 1ul << (source.passes.Count + PipelineKeywords.COUNT + place);
    }

    internal ulong PassBits(int pass, PipelineKeyword pipeline) => 1ul << pass | (ulong)pipeline << source.passes.Count;

    /// <summary>Null when it doesn't compile, which is logged once.</summary>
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
            _gpu = Hold(new GpuShader(_file, source.code, words) { includes = includes });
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

    // Our own files are built into the library. Those without a '#shader' line are there to be included.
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
