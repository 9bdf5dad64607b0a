using System;
using Engine;

namespace Norq.Utils;

/// <summary>A <see cref="LinearKdTree{T}"/> that jobs can search.</summary>
public struct NativeLinearKdTree<T> : KdTree, IDisposable where T : unmanaged
{
    public NativeArray<KdTreeNode> nodes;
    public NativeArray<T> userdata;

    public readonly bool IsCreated => nodes.IsCreated && userdata.IsCreated;
    public readonly int Count => nodes.Length;
    public readonly ref readonly KdTreeNode this[int index] => ref nodes[index];

    public readonly KdTree.Enumerator<NativeLinearKdTree<T>, KdTree.FrustumSearcher> Search(in FrustumPlanes frustum) =>
        new(this, new KdTree.FrustumSearcher { frustum = frustum });

    public void Dispose()
    {
        nodes.Dispose();
        userdata.Dispose();
    }
}
