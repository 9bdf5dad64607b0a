using System.Collections.Generic;
using Engine;
using Engine.Entities;

namespace Norq;

/// <summary>Joins templates of scene objects to the entity world.</summary>
[After<TransformGroup>]
public sealed partial class TemplateEntitySystem : GameSystem
{
    /// <summary>On an entity that stands for a template, and on all made from it.</summary>
    public sealed class TemplateEntity : IManagedComponent
    {
        public required SceneObject value;
    }

    readonly Dictionary<int, Entity> _entities = [];

    /// <summary>The entity that stands for the template, the null entity for none.</summary>
    public static Entity GetEntity(World world, SceneObject? template)
    {
        if (template == null) return Entity.Null;
        Dictionary<int, Entity> entities = world.System<TemplateEntitySystem>()._entities;
        if (entities.TryGetValue(template.instanceId, out Entity entity)) return entity;
        entity = world.Create(world.Archetype(typeof(Template), typeof(TemplateEntity), typeof(LocalTransform), typeof(LocalToWorld)), template.name);
        world.Set(entity, new TemplateEntity { value = template });
        world.Set(entity, LocalTransform.Identity);
        world.Set(entity, new LocalToWorld { Value = Matrix4x4.identity });
        entities.Add(template.instanceId, entity);
        return entity;
    }
}
