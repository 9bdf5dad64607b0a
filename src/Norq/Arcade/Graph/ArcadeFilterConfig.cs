using System.Collections.Generic;
using Engine;

namespace Norq.Arcade;

/// <summary>Groups of tags. An actor has at most one tag of each group.</summary>
[Stored]
public sealed partial class ArcadeFilterConfig : DataAsset
{
    [Stored]
    public partial class Group
    {
        public string name = "";
        public List<string> filters = [];
    }

    public List<Group> groups = [];
}
