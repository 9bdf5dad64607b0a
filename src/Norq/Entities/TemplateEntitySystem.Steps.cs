/*
 * Takes each entity that has a TemplateEntity from having no scene object, through an asynchronous
 * creation if the pool has no free one, to owning one, and gives the object up after the entity is
 * destroyed. The components present record the state: TemplateAsyncInstantiate while a copy is
 * being made, TemplateInstance afterwards, even if creation failed. RunSteps goes through these
 * states in each update; Begin requests an object, and Finish collects one that had to be created.
 * They share a command buffer, which Begin plays back for each entity and RunSteps once more at
 * the end.
 */
using Engine;
using Engine.Entities;

namespace Norq;

// The steps by which entities get their scene objects, and release them.
public sealed partial class TemplateEntitySystem
{
    Query _newRoots = null!, _pendingRoots = null!, _newChildren = null!, _pendingChildren = null!;
    Query _endedEarly = null!, _ended = null!, _endedOnce = null!, _neverBound = null!;

    /// <summary>
    /// An entity matches at most one of these queries at a time. Roots need LocalTransform and
    /// children LocalToWorld, because Place reads these.
    /// </summary>
    protected override void OnCreate()
    {
        _newRoots = World.Query().All<TemplateEntity, LocalTransform>().Absent<TemplateInstance, TemplateAsyncInstantiate, Parent>().Build();
        _pendingRoots = World.Query().All<TemplateEntity, TemplateAsyncInstantiate, LocalTransform>().Absent<TemplateInstance, Parent>().Build();
        _newChildren = World.Query().All<TemplateEntity, Parent, LocalToWorld>().Absent<TemplateInstance, TemplateAsyncInstantiate>().Build();
        _pendingChildren = World.Query().All<TemplateEntity, TemplateAsyncInstantiate, Parent, LocalToWorld>().Absent<TemplateInstance>().Build();
        // Cleanup components outlive the destruction of their entity, so the last four queries
        // recognise a destroyed entity by such a component without a TemplateEntity.
        _endedEarly = World.Query().All<TemplateAsyncInstantiate>().Absent<TemplateEntity, TemplateInstance>().Build();
        _ended = World.Query().All<TemplateInstance>().Absent<TemplateEntity, TemplateInstanceOneTime>().Build();
        _endedOnce = World.Query().All<TemplateInstance, TemplateInstanceOneTime>().Absent<TemplateEntity>().Build();
        _neverBound = World.Query().All<TemplateInstanceOneTime>().Absent<TemplateEntity, TemplateInstance, TemplateAsyncInstantiate>().Build();
    }

    void RunSteps()
    {
        CommandBuffer commands = World.Commands();
        foreach (Entity entity in _newRoots.OneByOne()) Begin(commands, entity, isRoot: true);
        // Begin has already played back its commands, so an entity begun in the loop above can be
        // finished in this same pass if its operation is done.
        foreach (Entity entity in _pendingRoots.OneByOne()) Finish(commands, entity, isRoot: true);
        foreach (Entity entity in _newChildren.OneByOne()) Begin(commands, entity, isRoot: false);
        foreach (Entity entity in _pendingChildren.OneByOne()) Finish(commands, entity, isRoot: false);
        foreach (Entity entity in _endedEarly.OneByOne())
        {
            InstantiateOperation<SceneObject> operation = World.Get<TemplateAsyncInstantiate>(entity).value;
            // A copy that finished here was never bound, so it goes to the pool even if the entity
            // is marked TemplateInstanceOneTime.
            if (operation.isDone) SceneObjectPool.Release(ResultOf(operation));
            else operation.Cancel();
            commands.Remove<TemplateAsyncInstantiate>(entity);
            // Otherwise the entity would linger until _neverBound matches it in the next update,
            // as this pass plays back the removals only after that query has run.
            commands.Remove<TemplateInstanceOneTime>(entity);
        }
        foreach (Entity entity in _ended.OneByOne())
        {
            SceneObjectPool.Release(GetInstance(World, entity));
            commands.Remove<TemplateInstance>(entity);
        }
        foreach (Entity entity in _endedOnce.OneByOne())
        {
            // The instance is null if creation failed, but the components must still be removed,
            // or the entity would continue to exist.
            if (TryGetInstance(World, entity, out SceneObject? body)) Object.Destroy(body);
            commands.Remove<TemplateInstance>(entity);
            commands.Remove<TemplateInstanceOneTime>(entity);
        }
        // These entities were destroyed before they got a scene object. They continue to exist until their cleanup components are removed.
        foreach (Entity entity in _neverBound.OneByOne()) commands.Remove<TemplateInstanceOneTime>(entity);
        commands.Playback();
        commands.Dispose();
    }

    void Begin(CommandBuffer commands, Entity entity, bool isRoot)
    {
        SceneObject template = World.Get<TemplateEntity>(entity).value;
        SceneObject? body = null;
        // The empty TemplateInstance takes the entity out of the queries for new entities, so a
        // missing template isn't tried again in each frame.
        if (template == null) commands.Add(entity, new TemplateInstance());
        else if (SceneObjectPool.HasFree(template))
        {
            body = SceneObjectPool.AllocInactive(template, Framework.DefaultTransform);
            Bind(commands, entity, body, isRoot);
        }
        else commands.Add(entity, new TemplateAsyncInstantiate { value = Make(template, entity) });
        // Adds the entity's TemplateInstance before the scene object becomes active, because the object's scripts may destroy the entity.
        // Without a TemplateInstance, the scene object would then never be released.
        commands.Playback();
        if (body is not null) body.SetActive(true);
    }

    /// <summary>
    /// Starts to create the entity's scene object. A separate method, so that <see cref="Begin"/> allocates no closure if the pool has a
    /// free object.
    /// </summary>
    InstantiateOperation<SceneObject> Make(SceneObject template, Entity entity) =>
        SceneObjectPool.AllocAsync(template, Framework.DefaultTransform, body =>
        {
            if (!World.Has<TemplateEntity>(entity)) return; // the entity was destroyed in the meantime
            // Looks up Parent again, because it may have changed since Begin. The pose is set
            // before activation, so scripts that start then already see it.
            Place(entity, body, isRoot: !World.Has<Parent>(entity));
            body.SetActive(true);
        });

    void Finish(CommandBuffer commands, Entity entity, bool isRoot)
    {
        InstantiateOperation<SceneObject> operation = World.Get<TemplateAsyncInstantiate>(entity).value;
        // The entity keeps its TemplateAsyncInstantiate, so the next update asks again.
        if (!operation.isDone) return;
        SceneObject? body = ResultOf(operation);
        if (World.Get<TemplateEntity>(entity).value == null)
        {
            // The template was destroyed while its copy was being created.
            if (body != null) Object.Destroy(body);
            body = null;
        }
        // Removal and addition are played back together, so the entity never looks new in between
        // and isn't begun twice.
        commands.Remove<TemplateAsyncInstantiate>(entity);
        if (body == null) commands.Add(entity, new TemplateInstance());
        else Bind(commands, entity, body, isRoot);
    }

    void Bind(CommandBuffer commands, Entity entity, SceneObject body, bool isRoot)
    {
        // Needed even if the callback in Make has placed the object, since the entity may have
        // moved in the meantime.
        Place(entity, body, isRoot);
        if (isRoot || World.Has<FollowingChild>(entity)) commands.Add(entity, CompanionLink.To(body.transform));
        commands.Add(entity, TemplateInstance.Of(body));
    }

    /// <summary>
    /// A root has no parent, so its local pose is its world pose; a child's world pose is in
    /// LocalToWorld. Scale isn't applied here.
    /// </summary>
    void Place(Entity entity, SceneObject body, bool isRoot)
    {
        if (isRoot)
        {
            LocalTransform pose = World.Get<LocalTransform>(entity);
            body.transform.SetPositionAndRotation(pose.Position, pose.Rotation);
        }
        else
        {
            LocalToWorld matrix = World.Get<LocalToWorld>(entity);
            body.transform.SetPositionAndRotation(matrix.Position, matrix.Rotation);
        }
    }

    /// <summary>
    /// Gives null for a missing or empty result array and for a null first element. The second test
    /// uses the engine's own comparison, which also counts a destroyed object as null.
    /// </summary>
    static SceneObject? ResultOf(InstantiateOperation<SceneObject> operation) =>
        operation.result is [{ } body, ..] && body != null ? body : null;
}
