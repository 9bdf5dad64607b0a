using System.Collections.Generic;
using Engine;

namespace Norq.Arcade;

/// <summary>Groups of tags. Adding a tag to an actor removes the other tags of the same group.</summary>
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
