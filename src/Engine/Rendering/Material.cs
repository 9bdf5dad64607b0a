using System;
using System.Collections.Generic;
using System.Threading;

namespace Engine;

/// <summary>A shader with values for its properties: the look of a surface.</summary>
[Stored]
public sealed partial class Material : Object, IStoredHooks
{
    internal static readonly int s_color = ShaderProperties.IdOf("_Color");
    static readonly int s_mainTexture = ShaderProperties.IdOf("_MainTex");

    static int s_lastNumber;

    internal readonly ShaderProperties values = new();
    /// <summary>Serial number. Opaque draw calls are sorted by it, so that those with the same material follow each other.</summary>
    internal readonly int number = Interlocked.Increment(ref s_lastNumber);
    /// <summary>The renderer that copied this material for itself; null for other materials.</summary>
    internal Renderer? owner;
    /// <summary>
    /// For a renderer's own copy, the <see cref="number"/> of the original material.
    /// Unlike a reference, it doesn't keep that material alive.
    /// </summary>
    internal int original;

    /// <summary>Null for built-in shaders, which are stored by their name instead.</summary>
    [Stored] Shader? _shader;
    [Stored] string _shaderName = "";
    [Stored] int _queue = -1;
    [Stored] List<string> _keywords = [];

    readonly Dictionary<string, string> _tags = [];
    readonly List<string> _switchedOffPasses = [];
    ShaderProgram?[] _programs = [];
    Shader? _foundShader;
    int _keywordVersion;

    public Material() { }
    public Material(Shader? shader) => this.shader = shader;

    /// <summary>Copies a material with all its values.</summary>
    public Material(Material other)
    {
        ArgumentNullException.ThrowIfNull(other);
        name = other.name;
        shader = other.shader;
        _queue = other._queue;
        CopyPropertiesFromMaterial(other);
        foreach ((string tag, string value) in other._tags) _tags[tag] = value;
        _switchedOffPasses.AddRange(other._switchedOffPasses);
    }

    /// <summary>Uses the copy constructor, which also copies what isn't stored in files, such as tags and matrices.</summary>
    private protected override Object MakeCopy() => new Material(this);

    public Shader? shader
    {
        get
        {
            if (_foundShader == null) _foundShader = _shader != null ? _shader : _shaderName != "" ? Shader.Find(_shaderName) : null;
            return _foundShader;
        }
        set
        {
            (_shader, _shaderName) = value is { isBuiltIn: true } ? (null, value.source.name) : (value, "");
            _foundShader = null;
            ForgetPrograms();
        }
    }

    /// <summary>The shader's queue, unless another one was set; -1 restores the shader's.</summary>
    public int renderQueue
    {
        get => _queue >= 0 ? _queue : shader?.source.queue ?? Queues.GEOMETRY;
        set => _queue = Math.Max(value, -1);
    }

    public Color color { get => GetColor(s_color); set => SetColor(s_color, value); }
    public Texture? mainTexture { get => GetTexture(s_mainTexture); set => SetTexture(s_mainTexture, value); }
    public Vector2 mainTextureOffset { get => GetTextureOffset(s_mainTexture); set => SetTextureOffset(s_mainTexture, value); }
    public Vector2 mainTextureScale { get => GetTextureScale(s_mainTexture); set => SetTextureScale(s_mainTexture, value); }

    public int passCount => shader?.passCount ?? 0;
    public string GetPassName(int pass) => CheckedPass(pass).name;
    public bool GetShaderPassEnabled(string? passName) => !_switchedOffPasses.Contains(passName ?? "");

    public void SetShaderPassEnabled(string? passName, bool enabled)
    {
        _switchedOffPasses.Remove(passName ?? "");
        if (!enabled) _switchedOffPasses.Add(passName ?? "");
    }

    /// <summary>Uses the pass for the following draws. Returns false if it doesn't exist or doesn't compile.</summary>
    public bool SetPass(int pass)
    {
        if (shader == null || (uint)pass >= (uint)shader.passCount || Program(pass, PipelineKeyword.None) is not { } program) return false;
        program.Apply(this, null);
        GraphicsDevice.SetState(shader.source.passes[pass].StateFor(this));
        return true;
    }

    /// <summary>Returns the material's own value of a tag, or else the shader's, or else the default.</summary>
    /// <param name="searchFallbacks">Ignored, because shaders have no fallbacks.</param>
    public string? GetTag(string tag, bool searchFallbacks, string? defaultValue = "") =>
        _tags.TryGetValue(tag, out string? own) && own != "" ? own : shader?.source.tags.GetValueOrDefault(tag) ?? defaultValue;

    /// <summary>Sets a tag's value. An empty value restores the shader's.</summary>
    public void SetOverrideTag(string tag, string? value) => _tags[tag] = value ?? "";

    public bool IsKeywordEnabled(string keyword) => _keywords.Contains(keyword);
    public void EnableKeyword(string keyword) => SetKeyword(keyword, true);
    public void DisableKeyword(string keyword) => SetKeyword(keyword, false);
    public void SetKeyword(in LocalKeyword keyword, bool value) =>
        SetKeyword(keyword.name ?? throw new ArgumentException("The keyword has no name"), value);

    public void SetKeyword(string keyword, bool value)
    {
        if (value == _keywords.Contains(keyword)) return;
        if (value) _keywords.Add(keyword);
        else _keywords.Remove(keyword);
        _keywordVersion++;
        ForgetPrograms();
    }

    /// <summary>Changes whenever a value or a keyword changes.</summary>
    public int version => values.version + _keywordVersion;

    /// <summary>Copies all values and keywords, but not the shader.</summary>
    public void CopyPropertiesFromMaterial(Material other)
    {
        other.ApplyStored();
        values.CopyFrom(other.values);
        _properties = [];
        hasBuffers = other.hasBuffers;
        _keywords = [.. other._keywords];
        ForgetPrograms();
    }

    internal bool hasBuffers { get; private set; }
    internal bool hasShadows => shader is { } known && known.source.hasShadows;

    /// <summary>Returns the compiled shader for a pass; null if there is no shader or it doesn't compile.</summary>
    internal ShaderProgram? Program(int pass, PipelineKeyword pipeline)
    {
        int index = pass << PipelineKeywords.COUNT | (int)pipeline;
        if (index < _programs.Length && _programs[index] is { gpu.isAlive: true } known) return known;
        if (shader == null) return null;
        if (index >= _programs.Length) Array.Resize(ref _programs, shader.passCount << PipelineKeywords.COUNT);
        ulong set = shader.PassBits(pass, pipeline);
        foreach (string keyword in _keywords) set |= shader.KeywordBit(keyword);
        return _programs[index] = shader.Program(set);
    }

    ShaderPass CheckedPass(int pass) => shader != null && (uint)pass < (uint)shader.passCount
        ? shader.source.passes[pass]
        : throw new ArgumentOutOfRangeException(nameof(pass), pass, $"Material '{name}' has {passCount} passes");

    void ForgetPrograms() => Array.Clear(_programs);
}
