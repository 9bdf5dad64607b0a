using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;

namespace Engine;

/// <summary>One value of a material as it is stored in files.</summary>
[Stored]
partial struct StoredProperty
{
    public string name;
    public PropertyKind kind;
    public Vector4 value;
    public Texture? texture;
}

/// <summary>
/// What a material reads from a texture: colours, colours with transparency, or the directions in a normal map.
/// </summary>
public enum TextureUse { Colors, CutOut, Directions }

public sealed partial class Material
{
    /// <summary>
    /// The values as stored in files. The game applies them when it loads the material, and then empties this array.
    /// </summary>
    [Stored] StoredProperty[] _properties = [];

    /// <summary>
    /// Returns how the material uses a texture; Colors if it uses the texture in several ways.
    /// Only for tools that read source files, because the game discards the list of stored properties after loading a material.
    /// </summary>
    public TextureUse UseOf(Texture texture)
    {
        ApplyStored(); // the blend mode may depend on a stored value
        TextureUse[] uses = [.. _properties.Where(one => ReferenceEquals(one.texture, texture)).Select(UseIn).Distinct()];
        // A texture that isn't stored in the material probably belongs to a sprite, which uses it as the material's main texture.
        return uses.Length == 1 ? uses[0] : uses.Length == 0 && isCutOut ? TextureUse.CutOut : TextureUse.Colors;
    }

    TextureUse UseIn(StoredProperty property)
    {
        int id = ShaderProperties.IdOf(property.name ?? "");
        if (Declared(id, out ShaderSource.Property declared) && declared.texture == "bump") return TextureUse.Directions;
        return id == s_mainTexture && isCutOut ? TextureUse.CutOut : TextureUse.Colors;
    }

    /// <summary>
    /// Whether the material hides transparent pixels of its main texture. An opaque material, for example, ignores alpha and shows
    /// these pixels.
    /// </summary>
    bool isCutOut => _keywords.Contains("_HOLES_ON") || shader is { } known && known.source.passes.TrueForAll(pass =>
    {
        GpuState state = pass.StateFor(this);
        return !pass.isDrawnByCameras || state.lockedChannels != 0 || state.blend.source == GpuBlendFactor.SourceAlpha;
    });

    void IStoredHooks.BeforeStore()
    {
        foreach (StoredProperty property in _properties)
        {
            if (property.name == null) throw new InvalidDataException($"Material '{name}': a property has no name.");
            if (property.kind == PropertyKind.Float && (property.texture is not null || property.value != new Vector4(property.value.x, 0, 0, 0)))
                throw new InvalidDataException($"Material '{name}': {property.name} isn't a single number, so its kind can't be Float.");
        }
        if (shader is { } known) WarnOfUnknown(known.source);
        ApplyStored();
        _properties = new StoredProperty[values.count];
        for (int i = 0; i < values.count; i++)
        {
            PropertyValue value = values.At(i);
            _properties[i] = new StoredProperty
            {
                name = ShaderProperties.NameOf(values.IdAt(i)), kind = value.kind,
                value = value.value, texture = value.content as Texture,
            };
        }
        _properties = Array.FindAll(_properties, static p =>
            p.kind is PropertyKind.Float or PropertyKind.Int or PropertyKind.Vector or PropertyKind.Color or PropertyKind.Texture);
    }

    /// <summary>
    /// Warns of properties and keywords that the shader doesn't have, such as misspelt ones.
    /// They aren't errors, because they may be left over from an earlier shader.
    /// </summary>
    void WarnOfUnknown(ShaderSource known)
    {
        void Warn(string kind, string what, IEnumerable<string> names) =>
            Log.Warning("Material", $"{name}: the shader {known.name} has no {kind} {what}{Spelling.Nearest(what, names)}.");
        foreach (StoredProperty property in _properties)
            if (!known.Knows(property.name)) Warn("property", property.name, known.properties.Select(static one => one.name));
        foreach (string keyword in _keywords)
            if (!known.keywords.Contains(keyword)) Warn("keyword", keyword, known.keywords);
    }

    void IStoredHooks.AfterLoad()
    {
        if (_shaderName != "" && shader == null) Log.Error("Material", $"{name}: there is no shader '{_shaderName}'");
        ApplyStored();
        _properties = [];
        ForgetPrograms();
    }

    /// <summary>Copies the stored values to <see cref="values"/>. Properties that already have a value there keep it.</summary>
    void ApplyStored()
    {
        foreach (StoredProperty property in _properties)
        {
            int id = ShaderProperties.IdOf(property.name ?? "");
            if (values.Find(id) >= 0) continue;
            switch (property.kind)
            {
                case PropertyKind.Texture: values.Set(id, property.texture); break;
                case PropertyKind.Color: values.Set(id, (Color)property.value); break;
                case PropertyKind.Vector: values.Set(id, property.value); break;
                case PropertyKind.Int: values.Set(id, Numbers.ToInt32(property.value.x)); break;
                default: values.Set(id, property.value.x); break;
            }
        }
    }
}
