using System;
using Engine;

namespace Norq;

/// <summary>A set of tags. Tags of one group take each other's place.</summary>
[Stored]
public partial class ArcadeFilterContainer
{
    public string[] serializedContent = [];

    public int Count => serializedContent.Length;

    public bool Contains(string tag) => false;
    public bool Contains(int id) => false;
    public bool Set(string tag) => false;
    public bool Set(int id) => false;
    public bool Remove(string tag) => false;
    public bool Remove(int id) => false;

    public override string ToString() => string.Join(", ", serializedContent);
}
