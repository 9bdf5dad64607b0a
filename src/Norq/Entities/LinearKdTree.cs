using System.Runtime.CompilerServices;
using Engine;

namespace Norq.Utils;

/// <summary>A <see cref="KdTree"/> with a value for each node, in the form in which maps store it.</summary>
[Stored]
public partial struct LinearKdTree<T> : KdTree where T : unmanaged
{
    public KdTreeNode[]? nodes;
    public T[]? userdata;

    public readonly bool IsCreated => nodes is { Length: > 0 } && userdata is not null;
    public readonly int Count => nodes?.Length ?? 0;
    public readonly ref readonly KdTreeNode this[int index] => ref nodes![index];

    public readonly KdTree.Enumerator<LinearKdTree<T>, KdTree.FrustumSearcher> Search(in FrustumPlanes frustum) =>
        new(this, new KdTree.FrustumSearcher { frustum = frustum });
    public readonly KdTree.Enumerator<LinearKdTree<T>, KdTree.BoundsSearcher> Search(Bounds bounds) =>
        new(this, new KdTree.BoundsSearcher { bounds = bounds });

    /// <summary>Returns a copy for jobs, which the caller has to dispose.</summary>
    public readonly NativeLinearKdTree<T> ToNative(Allocator allocator, [CallerFilePath] string file = "", [CallerLineNumber] int line = 0) => new()
    {
        nodes = new NativeArray<KdTreeNode>(nodes ?? [], allocator, file, line), userdata = new NativeArray<T>(userdata ?? [], allocator, file, line),
    };
}
