/*
 * Measures Copier.Copy on a root with 49 children against Make, which builds such a tree in code.
 * Make also creates the template in Setup, so both benchmarks produce the same objects.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Norq.Bench;

/// <summary>Copying a template of 50 objects, compared with code that creates the same objects. Target: at most 3 times as long.</summary>
public partial class TemplateCopies
{
    [Stored]
    public sealed partial class Part : Behaviour
    {
        public float size;
        public Transform? next;
    }

    SceneObject _template = null!;

    [GlobalSetup]
    public void Setup() => _template = Make();

    [Benchmark(Baseline = true)]
    public SceneObject Make()
    {
        SceneObject root = MakeOne(0);
        for (int i = 1; i < 50; i++)
        {
            SceneObject child = MakeOne(i);
            child.transform.SetParent(root.transform, false);
            // Each pass overwrites the reference, so the root ends up pointing to the last child.
            // This gives the copier a reference within the template to handle.
            root.GetComponent<Part>()!.next = child.transform;
        }
        return root;
    }

    static SceneObject MakeOne(int i)
    {
        SceneObject made = SceneObject.CreateTemplate("part");
        made.transform.localPosition = new Vector3(i, 0, 0);
        made.AddComponent<Part>().size = i;
        return made;
    }

    [Benchmark]
    public SceneObject Copy() => Copier.Copy(_template)[0];
}
