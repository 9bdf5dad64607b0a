using System.Collections.Generic;
using Engine;

namespace Norq.Arcade;

/// <summary>Groups of tags. An actor has one of each at most.</summary>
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
