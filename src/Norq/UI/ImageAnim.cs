using System.Collections.Generic;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>
/// Lets an interface image play an animation that was made for a mesh. Copies the animated material properties from the mesh renderer on
/// the same object.
/// </summary>
[Stored]
public partial class ImageAnim : Component, IMaterialModifier
{
    [Stored]
    public partial class Data
    {
        /// <summary>Name of a material property that is copied from the mesh renderer to the image.</summary>
        public string name = "";
        /// <summary>Type of the material property: "Color", "Float", "Range" or "Vector".</summary>
        public string type = "";
        public bool enable;
    }

    public List<Data> Property = [];

    readonly PropertyBlock _values = new();
    Image _image = null!;
    MeshRenderer _renderer = null!;
    Material? _material;

    protected override void OnCreate()
    {
        _renderer = GetComponent<MeshRenderer>()!;
        _image = GetComponent<Image>()!;
        _material = new Material(_image.material!);
        _renderer.sharedMaterial = _material;
        _image.MarkMaterialDirty();
    }

    public Material? ModifyMaterial(Material? material) => _material;

    protected override void OnLateUpdate()
    {
        if (!_renderer.HasPropertyBlock()) return;
        _renderer.GetPropertyBlock(_values);
        foreach (Data property in Property)
        {
            int id = Shader.PropertyToID(property.name);
            if (!property.enable || !_values.HasProperty(id)) continue;
            switch (property.type)
            {
                case "Color":
                    _image.color = _values.GetVector(id);
                    break;
                case "Float" or "Range":
                    _material!.SetFloat(id, _values.GetFloat(id));
                    break;
                case "Vector":
                    _material!.SetVector(id, _values.GetVector(id));
                    break;
            }
        }
    }

    protected override void OnDestroy()
    {
        DestroyNow(_material);
        if (_image != null) _image.MarkMaterialDirty();
    }
}
