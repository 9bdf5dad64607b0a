using Engine;
using Norq.Lua;

namespace Norq.Arcade;

/// <summary>Runs the events of the graph beside it.</summary>
[Stored]
public sealed partial class Director : Engine.Behaviour
{
    public void Fire(string name) { }
    public void RegisterConditionHandler(string name, LuaFunction handler) { }
    public void RegisterActionHandler(string name, LuaFunction handler) { }
}
