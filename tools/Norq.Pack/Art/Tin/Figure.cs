using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Engine;

namespace Norq.Pack.Tin;

/// <summary>A bone's rotation about its joint in degrees, and its offset from the joint.</summary>
readonly record struct Pose(Vector3 Turn, Vector3 Move)
{
    public Pose(float x, float y = 0, float z = 0) : this(new Vector3(x, y, z), default) { }
}

/// <summary>Returns a bone's pose at a time from 0 (the start of the clip) to 1 (its end).</summary>
delegate Pose Motion(string bone, float time);

/// <summary>
/// A figure made of simple shapes on bones, with its clips as functions of time. <see cref="Bake"/> writes the clips into a texture, which
/// has the bones' matrices of one frame in each row.
/// </summary>
sealed class Figure(string name)
{
    /// <summary>Clips store their first frame in 12 bits.</summary>
    const int MAX_FRAMES = 4096;

    /// <summary>
    /// Fallback values for shader properties that the game normally sets for each unit. They are needed when a mesh renderer draws the
    /// figure.
    /// </summary>
    static readonly (string property, Vector4 value)[] s_defaults =
        [("_SampleParams", new Vector4(0, 0, 1, 0)), ("_Color", new Vector4(0, 0, 0, 1)), ("_ColorPalette", new Vector4(0.914f, 0.882f, 0.82f, 1))];

    readonly record struct Bone(string Name, int Parent, Vector3 Joint);

    readonly List<Bone> _bones = [];
    readonly Facets _body = new(), _turret = new();
    readonly List<(string name, int frames, Motion motion)> _clips = [];
    int _turretBone = -1;

    public string Name => name;

    /// <summary>The pose while no clip plays.</summary>
    public Motion Rest { get; set; } = static (_, _) => default;

    /// <param name="joint">Position relative to the parent's joint.</param>
    public void AddBone(string bone, string parent, Vector3 joint) =>
        _bones.Add(new Bone(bone, parent == "" ? -1 : IndexOf(parent), joint));

    /// <summary>
    /// Makes this bone the figure's turret, which rotates independently. Must be called before shapes are added to the turret, because they
    /// go into a separate mesh.
    /// </summary>
    public void MakeTurret(string bone) => _turretBone = IndexOf(bone);

    /// <summary>Adds a box. It may get wider or narrower towards the top.</summary>
    /// <param name="foot">Centre of the box's bottom, relative to the bone's joint.</param>
    /// <param name="top">Size of the top as a fraction of the bottom.</param>
    public void Box(string bone, Vector3 foot, Vector3 size, Color32 paint, float top = 1, Vector3 turn = default, Ends ends = Ends.Top) =>
        Add(bone, 4, foot, size, paint, top, turn, ends);

    /// <summary>Like <see cref="Box"/>, but with the given number of sides.</summary>
    public void Round(string bone, int sides, Vector3 foot, Vector3 size, Color32 paint,
        float top = 1, Vector3 turn = default, Ends ends = Ends.Top) => Add(bone, sides, foot, size, paint, top, turn, ends);

    void Add(string bone, int sides, Vector3 foot, Vector3 size, Color32 paint, float top, Vector3 turn, Ends ends)
    {
        int index = IndexOf(bone);
        var low = new Vector2(size.x / 2, size.z / 2);
        Facets part = IsOnTurret(index) ? _turret : _body;
        part.Add(index, sides, Matrix4x4.TRS(foot, Quaternion.Euler(turn), Vector3.one), low, low * top, size.y, paint, ends);
    }

    public void AddClip(UnitData.Animation animation, float seconds, Motion motion) =>
        _clips.Add((UnitData.AnimationNames[animation], (int)MathF.Round(seconds * GPUAnimationData.FRAMES_PER_SECONDS), motion));

    /// <param name="shaders">One for each of the <see cref="GPUAnimationData.materials"/>. They read the poses from a texture.</param>
    public GPUAnimationData Bake(Shader[] shaders)
    {
        int frames = 1 + _clips.Sum(clip => clip.frames);
        if (frames > MAX_FRAMES) throw new InvalidDataException($"{name} has {frames} frames, but at most {MAX_FRAMES} are possible");
        var texture = new Texture2D(_bones.Count * 3, frames, GpuFormat.RGBA16F) { name = name };
        string[] paths = [.. _bones.Select(static (_, i) => i).Select(PathOf)];
        var data = new GPUAnimationData { name = name, animTexture = texture, bonePaths = paths };
        Write(texture, 0, Rest, 0); // the first row is the rest pose, which belongs to no clip
        int from = 1;
        foreach ((string clip, int length, Motion motion) in _clips)
        {
            data.clips = [.. data.clips, new GPUAnimationData.ClipInfo(clip, from, length, [])];
            bool loops = UnitData.LoopAnimations.Any(animation => UnitData.AnimationNames[animation] == clip);
            for (int i = 0; i < length; i++) Write(texture, from + i, motion, (float)i / (loops ? length : Math.Max(length - 1, 1)));
            from += length;
        }
        data.materials = Array.ConvertAll(shaders, shader => MakeMaterial(shader, texture));
        data.meshes = _turretBone < 0 ? [Finish(_body)] : [Finish(_body), Finish(_turret)];
        data.meshBoneIndices = [0, _turretBone];
        Bounds all = data.meshes[0]!.bounds;
        foreach (Mesh? mesh in data.meshes) all.Encapsulate(mesh!.bounds);
        data.bounds = new Vector4(all.center.x, all.center.y, all.center.z, all.extents.magnitude);
        return data;
    }

    Material MakeMaterial(Shader shader, Texture2D clips)
    {
        var material = new Material(shader) { name = name + shader.name["Norq/Unit".Length..] };
        material.SetTexture("_AnimTex", clips);
        foreach ((string property, Vector4 value) in s_defaults)
            if (!material.HasProperty(property)) material.SetVector(property, value);
        return material;
    }

    void Write(Texture2D texture, int frame, Motion motion, float time)
    {
        Span<Half> row = texture.GetPixels<Half>().Slice(frame * _bones.Count * 12, _bones.Count * 12);
        Matrix4x4[] bones = PoseAll(motion, time);
        for (int i = 0; i < row.Length; i += 4)
        {
            Vector4 pixel = bones[i / 12].GetRow(i / 4 % 3);
            row[i] = (Half)pixel.x;
            row[i + 1] = (Half)pixel.y;
            row[i + 2] = (Half)pixel.z;
            row[i + 3] = (Half)pixel.w;
        }
    }

    /// <summary>Returns the matrices from each bone's space to the figure's.</summary>
    Matrix4x4[] PoseAll(Motion motion, float time)
    {
        var bones = new Matrix4x4[_bones.Count];
        for (int i = 0; i < bones.Length; i++)
        {
            Pose pose = motion(_bones[i].Name, time);
            var own = Matrix4x4.TRS(_bones[i].Joint + pose.Move, Quaternion.Euler(pose.Turn), Vector3.one);
            bones[i] = _bones[i].Parent < 0 ? own : bones[_bones[i].Parent] * own;
        }
        return bones;
    }

    /// <summary>Makes the mesh. Its bounds are those of the rest pose.</summary>
    Mesh Finish(Facets facets)
    {
        Mesh mesh = facets.ToMesh(name);
        Matrix4x4[] rest = PoseAll(Rest, 0);
        BoneWeight[] weights = mesh.boneWeights;
        Vector3[] corners = mesh.vertices;
        Bounds bounds = new(rest[weights[0].bone0].MultiplyPoint3x4(corners[0]), Vector3.zero);
        for (int i = 1; i < corners.Length; i++) bounds.Encapsulate(rest[weights[i].bone0].MultiplyPoint3x4(corners[i]));
        mesh.bounds = bounds;
        return mesh;
    }

    bool IsOnTurret(int bone) =>
        _turretBone >= 0 && (bone == _turretBone || _bones[bone].Parent >= 0 && IsOnTurret(_bones[bone].Parent));
    string PathOf(int bone) => _bones[bone].Parent < 0 ? _bones[bone].Name : $"{PathOf(_bones[bone].Parent)}/{_bones[bone].Name}";

    int IndexOf(string bone)
    {
        int index = _bones.FindIndex(known => known.Name == bone);
        return index >= 0 ? index : throw new InvalidDataException($"{name} has no bone {bone}");
    }
}
