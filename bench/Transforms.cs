/*
 * Times how long it takes to get 10,000 world matrices after all local positions have changed,
 * once through a hierarchy of parents with ten children each and once from flat arrays. Setup
 * gives both sides the same parent poses and child rotations, and the parents don't move
 * afterwards.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>
/// Moving 10,000 transforms and reading their world matrices, compared with calculating these matrices from arrays. Target: at most 4 times
/// as long.
/// </summary>
public class Transforms
{
    const int PARENTS = 1000, CHILDREN = 10;

    readonly Transform[] _children = new Transform[PARENTS * CHILDREN];
    readonly Matrix4x4[] _parentMatrices = new Matrix4x4[PARENTS];
    readonly Vector3[] _positions = new Vector3[PARENTS * CHILDREN], _scales = new Vector3[PARENTS * CHILDREN];
    readonly Quaternion[] _rotations = new Quaternion[PARENTS * CHILDREN];
    readonly Matrix4x4[] _matrices = new Matrix4x4[PARENTS * CHILDREN];
    float _x;

    [GlobalSetup]
    public void Setup()
    {
        for (int i = 0; i < _children.Length; i++)
        {
            // Each tenth index makes a parent and all ten of its children, so the child at i
            // exists when its rotation is set below. For i = 20, parent 2 stands at x = 20, turned
            // by 20 degrees, and gets children 20 to 29.
            if (i % CHILDREN == 0)
            {
                var parent = new SceneObject("parent").transform;
                parent.SetPositionAndRotation(new Vector3(i, 0, 0), Quaternion.Euler(0, i, 0));
                // Read after the pose is set. Arrays relies on this copy, so a parent that moved
                // later would make it wrong.
                _parentMatrices[i / CHILDREN] = parent.localToWorldMatrix;
                for (int child = i; child < i + CHILDREN; child++)
                {
                    _children[child] = new SceneObject("child").transform;
                    _children[child].SetParent(parent, false);
                }
            }
            _rotations[i] = Quaternion.Euler(i, 0, 0);
            _scales[i] = Vector3.one;
            _children[i].localRotation = _rotations[i];
        }
    }

    [GlobalCleanup]
    public void CleanUp() => Loop.Reset();

    [Benchmark(Baseline = true)]
    public void Arrays()
    {
        _x += 0.1f;
        for (int i = 0; i < _positions.Length; i++)
        {
            _positions[i] = new Vector3(_x, i, 0);
            _matrices[i] = _parentMatrices[i / CHILDREN] * Matrix4x4.TRS(_positions[i], _rotations[i], _scales[i]);
        }
    }

    [Benchmark]
    public void Move()
    {
        _x += 0.1f;
        // Writes all positions before reading any matrix, so the second loop meets 10,000 changed
        // transforms.
        for (int i = 0; i < _children.Length; i++) _children[i].localPosition = new Vector3(_x, i, 0);
        for (int i = 0; i < _children.Length; i++) _matrices[i] = _children[i].localToWorldMatrix;
    }
}
