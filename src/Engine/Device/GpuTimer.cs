using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// Measures how long the graphics card works on a part of the drawing.
/// The result arrives some frames later, because waiting for it would stall the program.
/// </summary>
public sealed class GpuTimer : GpuResource
{
    const int COUNT = 4;

    readonly uint[] _queries = new uint[COUNT];
    int _begun, _read;

    /// <summary>The latest result.</summary>
    public float milliseconds { get; private set; }

    public GpuTimer(string name) : base(name)
    {
        for (int i = 0; i < COUNT; i++) _queries[i] = GraphicsDevice.gl.GenQuery();
        Own(_queries[0]);
    }

    public void Begin()
    {
        GL gl = GraphicsDevice.gl;
        while (_read < _begun)
        {
            uint query = _queries[_read % COUNT];
            gl.GetQueryObject(query, QueryObjectParameterName.ResultAvailable, out int ready);
            if (ready == 0 && _begun - _read < COUNT) break;
            gl.GetQueryObject(query, QueryObjectParameterName.Result, out ulong nanoseconds);
            milliseconds = nanoseconds / 1e6f;
            _read++;
        }
        gl.BeginQuery(QueryTarget.TimeElapsed, _queries[_begun % COUNT]);
        _begun++;
    }

    public void End() => GraphicsDevice.gl.EndQuery(QueryTarget.TimeElapsed);

    protected override void Free()
    {
        foreach (uint query in _queries) GraphicsDevice.gl.DeleteQuery(query);
    }
}
