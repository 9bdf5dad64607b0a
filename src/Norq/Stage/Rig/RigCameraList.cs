using System;
using System.Collections.Generic;
using Engine;
using Rig;

namespace Norq;

/// <summary>Virtual cameras of which one at most is on.</summary>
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

    /// <param name="index">From 0. False for one that isn't there.</param>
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

    /// <summary>Whether it is the one that was switched on last; null while there is none.</summary>
    public bool IsActive(VirtualCameraBase? camera) => _visible == camera;
}
