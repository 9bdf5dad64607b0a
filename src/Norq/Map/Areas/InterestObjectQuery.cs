using System.Collections.Generic;
using Engine;
using Norq.Lua;
using Norq.Utils;

namespace Norq;

/// <summary>Collects rectangles for an <see cref="InterestObjectQuery"/>. Each rectangle has a numeric id.</summary>
public sealed class InterestObjectQueryBuilder
{
    struct InterestObject : IKdTreeUserdata
    {
        public int userdata;
        public Vector2 position, size;

        public readonly Vector3 min => position.xz();
        public readonly Vector3 max => (position + size).xz();
        public readonly Vector3 center => (position + size / 2).xz();
    }

    readonly List<InterestObject> _objects = [];

    /// <param name="userdata">The rectangle's id, which searches return.</param>
    /// <param name="position">The lower left corner on the ground: x and z.</param>
    public void Add(int userdata, Vector2 position, Vector2 size) =>
        _objects.Add(new InterestObject { userdata = userdata, position = position, size = size });

    /// <param name="leafSize">
    /// Maximum number of rectangles per leaf of the search tree. A search returns either all rectangles of a leaf or none of them.
    /// </param>
    public InterestObjectQuery Build(int leafSize)
    {
        KdTree.Build(_objects, leafSize, out KdTreeNode[] nodes, out KdTreeNodeData[] data);
        var tree = new LinearKdTree<KdTreeNodeData> { nodes = nodes, userdata = data };
        return new InterestObjectQuery(tree, [.. _objects.ConvertAll(static thing => thing.userdata)]);
    }
}

/// <summary>Finds all rectangles that touch a given rectangle. The search is rough, so it may also find others.</summary>
[CustomExportToLua]
public sealed unsafe class InterestObjectQuery
{
    readonly LinearKdTree<KdTreeNodeData> _ktree;
    /// <summary>The ids of the rectangles. Each leaf of the search tree refers to a range of this array.</summary>
    readonly int[] _userdata;

    internal InterestObjectQuery(LinearKdTree<KdTreeNodeData> ktree, int[] userdata) => (_ktree, _userdata) = (ktree, userdata);

    public static void Bind(Context context) => context.Bind(typeof(InterestObjectQuery), Binder);

    static void Binder(UserData.Builder builder) => builder.Method("Search", &Search);

    /// <summary>The Lua method query:Search(rectangle). Returns a table with the ids of the rectangles that were found.</summary>
    static int Search(nint L)
    {
        if (Stack.Count(L) != 2) return Stack.Raise(L, "failed to match arguments of method 'InterestObjectQuery::Search'");
        var query = Stack.CheckReferenceUserdata<InterestObjectQuery>(L, 1);
        Rect rect = CodeGenStack.CheckUserdata<Rect>(L, 2);
        FFI.lua_createtable(L, 0, 0);
        int count = 0;
        foreach (int leaf in query._ktree.Search(new Bounds(rect.center.xz(), new Vector3(rect.width, 1, rect.height))))
            for (int i = query._ktree.userdata![leaf].lhs; i < query._ktree.userdata[leaf].rhs; i++)
            {
                Stack.PushInt32(L, query._userdata[i]);
                FFI.lua_rawseti(L, -2, ++count);
            }
        return 1;
    }
}
