/*
 * Holds a stored list of pairs, each joining a name to a virtual camera that may be null, so check
 * vc before using it.
 */
using System.Collections.Generic;
using Engine;
using Rig;

namespace Norq;

/// <summary>Virtual cameras of which one is on.</summary>
[Stored]
public sealed partial class RigCameraList : Component
{
    [Stored]
    public partial class Pair
    {
        public string name = "";
        public VirtualCameraBase? vc;
    }

    public List<Pair> list = [];
    public bool rename;

    public bool Use(int index) => false;
    public bool Use(string name) => false;
    public bool IsActive(VirtualCameraBase? camera) => false;
}
