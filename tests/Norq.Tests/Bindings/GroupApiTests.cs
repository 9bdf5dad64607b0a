using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Bindings;

/// <summary>Lines of script that command groups.</summary>
public class GroupApiTests
{
    const string LOCALS = """
        local N, V3, U = Norq, Engine.Vector3, Norq.Gameplay.UnitGroup
        local here = Engine.Quaternion.identity
        local function group() return U:Create(V3(1, 2, 3), here, 'Teal') end
        """;

    [Theory]
    [InlineData("(function() local g = U:Create(V3(1,2,3), here); U:SetColor(g, Engine.Color(1,0,0,1)); local c = U:GetColor(g); local f, d, t, p = U:TryGetDestination(g); U:Remove(g); "
        + "return c.r, c.a, f, t, p, U:GetRadius(g), (select('#', U:March(g, 1, V3(0,0,0), false))), E(U.Create, U) end)()",
        "255.0 | 255.0 | false | 0.0 | false | 0.0 | 0 | failed to match arguments of method UnitGroupSystem::Create")]
    [InlineData("E(U.Create, U, nil), E(U.Create, U, 1, 2, 3, 4):match('failed to match'), E(U.Attack, U, {1, 1}, group()):match('Entity expected, got TABLE'), E(U.March, U, group(), 1, V3(0, 0, 0))",
        "System.NullReferenceException: Value cannot be null. (Parameter 'transform') | failed to match | Entity expected, got TABLE | failed to match arguments of method UnitGroupSystem::March")]
    [InlineData("(function() local g = group(); U:Idle(g, nil); U:Idle(g); U:Idle(g, V3(5, 0, 5)); local t = U:GetTransform(g); return t.name, t.position.z, U:IsArrive(g), U:March(g, V3(9, 9, 9)), U:IsVisibleUnderWarMask(g), U:CountAliveMembers(g) end)()",
        "Teal | 3.0 | true | false | true | 0")]
    [InlineData("(function() local g, e = group(), U.onAttackEffect; U.onAttackEffect = nil; local none = U.onAttackEffect; U.onAttackEffect = e; return none, e == U.onAttackEffect, U:SetHealthRatio(g, 0/0), U:UpdatePlacementsRandom(g), U:UpdatePlacementsToSquare(g, true) end)()",
        "nil | true | nil | nil")]
    public void Lines_of_script_hold(string expressions, string results) => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        new Gameplay().OnInitialize();
        Assert.Equal(results, ScriptLines.Values(LOCALS, expressions));
    });
}
