using System.Collections;
using System.Collections.Generic;
using System.Linq;
using Engine;
using Norq.Arcade;

namespace Norq;

/// <summary>
/// A set of tags. Adding a tag removes the other tags of its group. <see cref="Count"/>, <see cref="ToString"/> and enumerations only cover
/// the authored tags, not changes at runtime.
/// </summary>
[Stored]
public partial class ArcadeFilterContainer : IEnumerable<string>, IStoredHooks
{
    readonly HashSet<string> _filters = [];

    public string[] serializedContent = [];

    public string[] SerializedContent => serializedContent;
    public int Count => serializedContent.Length;

    public bool Contains(string tag) => _filters.Contains(tag);
    public bool Contains(int id) => ArcadeActor.TryGetFilter(id, out string tag) && Contains(tag);

    /// <summary>Whether the set has all these tags. Always false if the same tag is given twice.</summary>
    public bool Match(IEnumerable<string> tags)
    {
        if (tags is ArcadeFilterContainer container) tags = container.serializedContent; // faster: searching an array needs no enumerator
        int asked = tags.Count(), matches = 0;
        foreach (string tag in _filters)
            if (tags.Contains(tag)) matches++;
        return matches == asked;
    }

    /// <summary>Adds a tag. Returns false if the set already has it.</summary>
    public bool Set(string tag)
    {
        if (_filters.Contains(tag)) return false;
        if (ArcadeData.Filters is { isDestroyed: false } config)
            foreach (ArcadeFilterConfig.Group group in config.groups)
                if (group.filters.Contains(tag)) _filters.ExceptWith(group.filters);
        return _filters.Add(tag);
    }

    public bool Set(int id) => ArcadeActor.TryGetFilter(id, out string tag) && Set(tag);

    public bool Remove(string tag) => _filters.Remove(tag);
    public bool Remove(int id) => ArcadeActor.TryGetFilter(id, out string tag) && Remove(tag);

    public override string ToString() => string.Join(", ", serializedContent);

    public IEnumerator<string> GetEnumerator() => serializedContent.AsEnumerable().GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    void IStoredHooks.AfterLoad() => _filters.UnionWith(serializedContent);
}
