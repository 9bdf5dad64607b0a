using System;
using System.Collections.Generic;
using System.Diagnostics.CodeAnalysis;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Gives entities scene objects, which are copies of a template. A scene object may appear some frames after its entity, and is released
/// when the entity is destroyed.
/// </summary>
[After<TransformGroup>]
public sealed partial class TemplateEntitySystem : GameSystem
{
    const int REFERENCES_VALIDATION_PER_FRAME = 16;

    /// <summary>The template from which an entity's scene object is created.</summary>
    public sealed class TemplateEntity : IManagedComponent
    {
        public required SceneObject value;
    }

    /// <summary>
    /// Holds the scene object of an entity, or null if it couldn't be created, for example because its template was destroyed.
    /// </summary>
    public sealed class TemplateInstance : IManagedComponent, ICleanup
    {
        static readonly ConditionalWeakTable<SceneObject, TemplateInstance> s_instances = [];

        public SceneObject? value;

        /// <summary>
        /// Always returns the same component for a scene object, so scene objects that are used repeatedly need no new allocations.
        /// </summary>
        public static TemplateInstance Of(SceneObject body) =>
            s_instances.GetValue(body, static body => new TemplateInstance { value = body });
    }

    /// <summary>
    /// Marks a child entity whose scene object moves along with it. Scene objects of other children don't follow their entities.
    /// </summary>
    public struct FollowingChild : IComponent;

    /// <summary>The asynchronous creation of an entity's scene object, while it is running.</summary>
    sealed class TemplateAsyncInstantiate : IManagedComponent, ICleanup
    {
        public required InstantiateOperation<SceneObject> value;
    }

    /// <summary>Marks an entity whose scene object should be destroyed together with it, instead of returning to the pool.</summary>
    struct TemplateInstanceOneTime : IComponent, ICleanup;

    /// <summary>The templates and their entities, by the template's id.</summary>
    readonly Dictionary<int, (SceneObject Template, Entity Entity)> _templates = [];
    /// <summary>Ids of the templates that <see cref="ForgetDeadTemplates"/> still has to check.</summary>
    readonly List<int> _cursors = [];

    /// <summary>Returns the entity that represents the template; the null entity if there is no template.</summary>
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

    /// <param name="once">Whether the scene object is destroyed after use, instead of returning to the pool.</param>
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

    /// <summary>Returns null if the entity has no scene object.</summary>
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

    /// <summary>Checks a few templates in each frame, and removes the entities of those that were destroyed.</summary>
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

/// <summary>A component that holds a handle. No system adds or reads it.</summary>
public struct TemplateInstanceHandle(Handle handle) : IComponent
{
    public Handle handle = handle;
}
