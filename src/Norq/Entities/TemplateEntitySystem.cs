using System;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Gives entities bodies. An entity stands for each template of scene objects; whoever copies it gets an entity
/// whose scene object comes from the pool, or is made over the next frames, and goes back when the entity ends.
/// </summary>
[After<TransformGroup>]
public sealed partial class TemplateEntitySystem : GameSystem
{
    const int REFERENCES_VALIDATION_PER_FRAME = 16;

    /// <summary>On an entity that stands for a template, and on all made from it.</summary>
    public sealed class TemplateEntity : IManagedComponent
    {
        public required SceneObject value;
    }

    /// <summary>The body of an entity. Empty when its template was gone.</summary>
    public sealed class TemplateInstance : IManagedComponent, ICleanup
    {
        static readonly ConditionalWeakTable<SceneObject, TemplateInstance> s_instances = [];

        public SceneObject? value;

        /// <summary>Always the same for a body, see <see cref="CompanionLink.To"/>.</summary>
        public static TemplateInstance Of(SceneObject body) =>
            s_instances.GetValue(body, static body => new TemplateInstance { value = body });
    }

    /// <summary>On a child whose body goes where it goes. That of others is placed once.</summary>
    public struct FollowingChild : IComponent;

    /// <summary>The body is being made.</summary>
    sealed class TemplateAsyncInstantiate : IManagedComponent, ICleanup
    {
        public required InstantiateOperation<SceneObject> value;
    }

    /// <summary>The body ends with its entity and isn't kept for others.</summary>
    struct TemplateInstanceOneTime : IComponent, ICleanup;

    /// <summary>By the template's id.</summary>
    readonly Dictionary<int, (SceneObject Template, Entity Entity)> _templates = [];
    /// <summary>Ids that wait to be looked at.</summary>
    readonly List<int> _cursors = [];

    /// <summary>The entity that stands for the template, the null entity for none.</summary>
    public static Entity GetEntity(World world, SceneObject? template)
    {
        if (template == null) return Entity.Null;
        Dictionary<int, (SceneObject Template, Entity Entity)> templates = world.System<TemplateEntitySystem>()._templates;
        if (templates.TryGetValue(template.instanceId, out (SceneObject Template, Entity Entity) known)) return known.Entity;
        Archetype archetype = world.Archetype(typeof(Template), typeof(TemplateEntity), typeof(LocalTransform), typeof(LocalToWorld));
        Entity entity = world.Create(archetype, template.name);
        world.Set(entity, new TemplateEntity { value = template });
        world.Set(entity, LocalTransform.Identity);
        world.Set(entity, new LocalToWorld { Value = Matrix4x4.identity });
        templates.Add(template.instanceId, (template, entity));
        return entity;
    }

    /// <param name="once">The body isn't kept for others.</param>
    public static Entity Instantiate(CommandBuffer commands, Entity template, Vector3 translation, Quaternion rotation, float scale,
        bool once)
    {
        Entity entity = commands.Instantiate(template);
        if (once) commands.Add<TemplateInstanceOneTime>(entity);
        var pose = new LocalTransform(translation, rotation, scale);
        commands.Set(entity, pose);
        commands.Set(entity, new LocalToWorld { Value = pose.ToMatrix() });
        return entity;
    }

    /// <summary>Null while the entity has no body.</summary>
    public static SceneObject? GetInstance(World world, Entity entity) =>
        world.Has<TemplateInstance>(entity) ? world.Get<TemplateInstance>(entity).value : null;

    public static bool TryGetInstance(World world, Entity entity, [NotNullWhen(true)] out SceneObject? instance)
    {
        instance = GetInstance(world, entity);
        return instance != null;
    }

    protected override void OnUpdate()
    {
        ForgetDeadTemplates();
        RunSteps();
    }

    /// <summary>Looks at a few templates whether they still live.</summary>
    void ForgetDeadTemplates()
    {
        if (_cursors.Count == 0) _cursors.AddRange(_templates.Keys);
        for (int i = 0; i < Math.Min(REFERENCES_VALIDATION_PER_FRAME, _cursors.Count); i++)
        {
            int id = _cursors[^1];
            _cursors.RemoveAt(_cursors.Count - 1);
            if (!_templates.TryGetValue(id, out (SceneObject Template, Entity Entity) known) || known.Template != null) continue;
            World.Destroy(known.Entity);
            _templates.Remove(id);
        }
    }
}

/// <summary>For whoever keeps instances in a table of his own.</summary>
public struct TemplateInstanceHandle(Handle handle) : IComponent
{
    public Handle handle = handle;
}
