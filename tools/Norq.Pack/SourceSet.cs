using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Engine;
using Engine.UI;
using Engine.Video;

namespace Norq.Pack;

/// <summary>
/// The assets from files and from code, which refer to each other by address. Call <see cref="Build"/> after adding all files and the
/// assets to which they refer.
/// </summary>
sealed class SourceSet
{
    readonly Dictionary<string, Object> _assets = [];
    readonly Dictionary<string, SourceFile> _files = [];
    /// <summary>For each address, the asset's file or a description of its source, for error messages.</summary>
    readonly Dictionary<string, string> _origins = [];
    readonly HashSet<string> _parts = [];
    /// <summary>
    /// Textures from image files, and the objects that use them. Image files contain no texture settings, so the settings depend on these
    /// users.
    /// </summary>
    readonly Dictionary<Texture2D, HashSet<object>> _textureUsers = [];

    /// <param name="origin">Names the asset's source in error messages.</param>
    public void Add(string address, Object asset, string origin = "an asset that the packer makes")
    {
        Claim(address, origin);
        _assets.Add(address, asset);
    }

    /// <summary>Whether a file is an asset. Shader files without "#shader" aren't: other shaders in the same folder include them.</summary>
    public static bool IsSource(string path) =>
        KindOf(path) is ".json" or ".png" or ".jpg" or ".wav" or ".ogg" or ".webm"
        || KindOf(path) == ".glsl" && File.ReadAllText(path).Contains("#shader ");

    public void Add(string address, string path)
    {
        Claim(address, path);
        switch (KindOf(path))
        {
            case ".glsl": _assets.Add(address, ReadShader(path)); break;
            case ".png" or ".jpg":
                Texture2D texture = Read(path, static file => Texture2D.FromFile(file));
                _textureUsers.Add(texture, []);
                _assets.Add(address, texture);
                break;
            case ".wav" or ".ogg": _assets.Add(address, Read(path, ReadSound)); break;
            case ".webm": _assets.Add(address, Read(path, VideoClip.FromFile)); break;
            case ".json": _files.Add(address, new SourceFile(path)); break;
            default: throw new InvalidDataException($"{path} isn't an asset of a known type.");
        }
    }

    void Claim(string address, string origin)
    {
        if (!_origins.TryAdd(address, origin))
            throw new InvalidDataException($"{origin} and {_origins[address]} would both be \"{address}\".");
    }

    /// <summary>Creates all objects first, and then reads their fields, which may refer to any of the objects.</summary>
    public void Build()
    {
        List<SourceBuilder> builders = [];
        Dictionary<string, string> scenes = [];
        foreach ((string address, SourceFile file) in _files)
        {
            var builder = new SourceBuilder(this);
            builders.Add(builder);
            file.At(file.Root, () =>
            {
                Object asset = builder.Build(file);
                _assets.Add(address, asset);
                if (asset is StoredScene && !scenes.TryAdd(asset.name, address))
                    throw new FormatException($"\"{scenes[asset.name]}\" is a scene {asset.name} too, and scenes are opened by this name alone");
            });
        }
        foreach (SourceBuilder builder in builders) builder.Fill();
        foreach (SourceBuilder builder in builders) builder.AddSpriteUsers();
        foreach ((Texture2D texture, HashSet<object> users) in _textureUsers) ChooseSettings(texture, users);
    }

    public Object this[string address] => _assets.TryGetValue(address, out Object? asset) ? asset
        : throw new FormatException($"there is no asset \"@{address}\"{Spelling.Nearest(address, _assets.Keys)}");

    public bool Has(string address) => _assets.ContainsKey(address);

    public SourceFile FileOf(string address) => _files.TryGetValue(address, out SourceFile? file) ? file
        : throw new FormatException($"there is no JSON asset \"@{address}\"{Spelling.Nearest(address, _files.Keys)}");

    public void AddUser(Texture2D texture, object user)
    {
        if (_textureUsers.TryGetValue(texture, out HashSet<object>? users)) users.Add(user);
    }

    /// <summary>Chooses a texture's settings depending on the objects that use it.</summary>
    static void ChooseSettings(Texture2D texture, HashSet<object> users)
    {
        if (users.Count == 0) return;
        TextureUse[] uses = [.. users.Select(user => user switch
        {
            Sprite => TextureUse.CutOut,
            Graphic { material: { } material } => material.UseOf(texture),
            SpriteRenderer { sharedMaterial: { } material } => material.UseOf(texture),
            Material material => material.UseOf(texture),
            _ => TextureUse.Colors,
        }).Distinct()];
        // If the texture of a sprite or image repeated, each edge could show a trace of the opposite edge.
        texture.wrap = users.All(static user => user is Sprite or SpriteRenderer or Image) ? GpuWrap.Clamp : GpuWrap.Repeat;
        texture.isCutOut = uses is [TextureUse.CutOut];
        if (uses is [TextureUse.Directions]) texture.format = GpuFormat.RGBA8;
    }

    /// <summary>Registers a file that isn't an asset itself but is read by one, such as an included shader. Returns its path.</summary>
    public string AddPart(string path)
    {
        _parts.Add(Path.GetFullPath(path));
        return path;
    }

    public bool HasPart(string path) => _parts.Contains(Path.GetFullPath(path));

    /// <summary>Returns the extension in lower case, because some programs write "PICTURE.PNG".</summary>
    static string KindOf(string path) => Path.GetExtension(path).ToLowerInvariant();

    Shader ReadShader(string path)
    {
        try
        {
            return new(Path.GetFileNameWithoutExtension(path), File.ReadAllText(path), include =>
            {
                string beside = Path.Combine(Path.GetDirectoryName(path)!, include + ".glsl");
                return File.Exists(beside) ? File.ReadAllText(AddPart(beside)) : null;
            });
        }
        catch (ShaderException error) // its message names the line, perhaps of an included file, but not the folder
        {
            throw new InvalidDataException($"{path}: {error.Message.TrimEnd('.')}.");
        }
    }

    static AudioClip ReadSound(byte[] file) => AudioCodec.Decode(file).isComplete ? AudioClip.FromFile(file)
        : throw new InvalidDataException("it is incomplete");

    /// <summary>
    /// Decodes a whole file, so that damage is reported now, with the file's name. Otherwise the asset would simply be missing in the game.
    /// </summary>
    static T Read<T>(string path, Func<byte[], T> read) where T : Object, IDecodedSize, IStoredHooks
    {
        try
        {
            byte[] file = File.ReadAllBytes(path);
            T asset = file.Length > 0 ? read(file) : throw new InvalidDataException("it is empty");
            asset.name = Path.GetFileNameWithoutExtension(path);
            _ = asset.decodedSize;
            asset.Prepare();
            asset.BeforeStore(); // frees a texture's pixels; otherwise those of all textures would be in memory at the same time
            return asset;
        }
        catch (InvalidDataException error)
        {
            throw new InvalidDataException($"{path}: {error.Message.TrimEnd('.')}.");
        }
    }
}
