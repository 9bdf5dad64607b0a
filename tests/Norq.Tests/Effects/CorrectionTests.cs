using Engine;
using Engine.Entities;
using Xunit;

namespace Norq.Tests.Effects;

/// <summary>Hit and muzzle effects that are adjusted to their shots.</summary>
public class CorrectionTests
{
    static SceneObject Template(string name, params SceneObject[] parts)
    {
        SceneObject template = SceneObject.CreateTemplate(name);
        foreach (SceneObject part in parts) part.transform.SetParent(template.transform, false);
        return template;
    }

    [Theory]
    [InlineData(0.5f, true)]
    [InlineData(3, false)]
    public void A_hit_raises_dust_only_near_the_ground(float height, bool hasDust) => TestEngine.Run(() =>
    {
        Framework.InitializeEntities();
        World world = Framework.DefaultWorld;
        new SceneObject("pool").AddComponent<SceneObjectPool>().OnInitialize();
        SceneObject dust = SceneObject.CreateTemplate("dust"), sparks = SceneObject.CreateTemplate("sparks");
        SceneObject shield = SceneObject.CreateTemplate("shield"), ring = SceneObject.CreateTemplate("ring");
        dust.transform.localEulerAngles = new Vector3(30, 50, 20);
        ring.transform.localPosition = new Vector3(1, 7, 0);
        SceneObject hit = Template("hit", dust, sparks, shield), muzzle = Template("muzzle", ring), bare = Template("bare");
        hit.transform.localScale = Vector3.one * 2;
        hit.AddComponent<UnitEffectHit>().info = new()
        {
            altitudeThreshold = 1, atPlaneSceneObjects = [dust], lookSourceSceneObjects = [sparks], shieldParts = [shield],
        };
        muzzle.AddComponent<UnitEffectAtkSource>().info.atPlaneSceneObjects = [ring];

        using CommandBuffer commands = world.Commands();
        Entity Play(SceneObject template) => EffectSystem.Play(
            commands, TemplateEntitySystem.GetEntity(world, template), new Vector3(10, height, 0), Quaternion.identity, 1);
        // The template "bare" lacks the components that are adjusted to a shot. This must not keep other effects from being adjusted.
        UnitEffectCorrectSystem.WithHitCorrection(commands, Play(bare), default, 1);
        UnitEffectCorrectSystem.WithAtkSourceCorrection(commands, Play(bare));
        Entity strike = Play(hit), shot = Play(muzzle);
        UnitEffectCorrectSystem.WithHitCorrection(commands, strike, new Vector3(0, height, 0), 3);
        UnitEffectCorrectSystem.WithAtkSourceCorrection(commands, shot);
        commands.Playback();
        for (int i = 0; i < 6; i++) TestEngine.Frame();

        Assert.True(EffectSystem.TryGetInstanceSceneObject(world, strike, out SceneObject? instance));
        Transform Part(int i) => instance.transform.GetChild(i);
        Assert.Equal(hasDust, Part(0).sceneObject.activeSelf);
        if (hasDust)
        {
            Assert.Equal("(10.00, 0.02, 0.00)", Part(0).position.ToString());
            Assert.True((Part(0).up - Vector3.up).magnitude < 1e-4f && Part(0).forward.x > 0.7f, $"{Part(0).eulerAngles}");
        }
        Assert.True((Part(1).forward - Vector3.right).magnitude < 1e-4f, $"{Part(1).forward}");
        Assert.Equal(1.5f, Part(2).localScale.x, 1e-4f);
        Assert.True(EffectSystem.TryGetInstanceSceneObject(world, shot, out SceneObject? flash));
        Assert.Equal("(11.00, 0.02, 0.00)", flash.transform.GetChild(0).position.ToString());

        // When an effect is destroyed, its scene object returns to the pool. Parts that were moved must then be back at their original
        // positions.
        world.Destroy(shot);
        for (int i = 0; i < 3; i++) TestEngine.Frame();
        Assert.Equal(new Vector3(1, 7, 0), flash.transform.GetChild(0).localPosition);

        // Only an effect's first scene object is adjusted to the shot. When a hidden effect is shown again, its new scene object has no
        // dust, and its shield has the original size.
        world.Add(strike, new Visibility());
        for (int i = 0; i < 3; i++) TestEngine.Frame();
        world.Get<Visibility>(strike).value = true;
        for (int i = 0; i < 6; i++) TestEngine.Frame();
        Assert.True(EffectSystem.TryGetInstanceSceneObject(world, strike, out instance));
        Assert.Equal((false, 1f), (Part(0).sceneObject.activeSelf, Part(2).localScale.x));
    });
}
