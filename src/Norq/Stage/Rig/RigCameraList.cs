using System;
using System.Collections.Generic;
using Engine;
using Rig;

namespace Norq;

/// <summary>Activates one of several virtual cameras at a time.</summary>
[Stored]
public sealed partial class RigCameraList : Behaviour
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public VirtualCameraBase? vc;
    }

    public List<Pair> list = [];
    public bool rename;

    VirtualCameraBase? _visible;

    protected override void OnCreate()
    {
        foreach (Pair pair in list)
            if (pair.vc != null && pair.vc != _visible) pair.vc!.sceneObject.SetActive(false);
    }

    /// <param name="index">Position in the list, from 0. The method returns false if there is no such position.</param>
    public bool Use(int index)
    {
        if ((uint)index >= (uint)list.Count) return false;
        VirtualCameraBase? next = list[index].vc;
        if (next == null) throw new InvalidOperationException($"{name} has no camera at {index} ({list[index].name})");
        if (_visible != null) _visible.sceneObject.SetActive(false);
        _visible = next;
        next.sceneObject.SetActive(true);
        return true;
    }

    public bool Use(string name) => Use(list.FindIndex(pair => pair.name == name));

    /// <summary>Whether this camera was activated last. If none was activated yet, this is true for null.</summary>
    public bool IsActive(VirtualCameraBase? camera) => _visible == camera;
}
