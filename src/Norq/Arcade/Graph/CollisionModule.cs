/*
 * Turns mouse clicks and actor collisions into signals for the director, which tests them against
 * its events' conditions by calling Meets. Clicks are polled in Update, once per director update;
 * collisions arrive through a static event, from construction until Dispose. Meets can also change
 * state: it may store the actor or disable the collider.
 */
using System;
using Engine;

namespace Norq.Arcade;

/// <summary>Notifies the director of collisions with actors, and of clicks on colliders.</summary>
sealed class CollisionModule : IDisposable
{
    const float CLICK_DISTANCE = 1000;

    readonly Director _director;

    public CollisionModule(Director director)
    {
        _director = director;
        ArcadeActor.OnCollisionEnter += OnEnter;
    }

    /// <summary>
    /// The static event would otherwise keep this module and its director alive and still deliver
    /// contacts.
    /// </summary>
    public void Dispose() => ArcadeActor.OnCollisionEnter -= OnEnter;

    public void Update()
    {
        if (Input.GetMouseButtonUp(0) && Framework.Camera?.Camera is { } camera)
            _director.Fire<OnClickConditionData, Click>(new Click(camera.ScreenPointToRay(Input.mousePosition)));
    }

    void OnEnter(Collider collider, ArcadeActor actor)
    {
        var contact = new Contact(collider, actor);
        _director.Fire<OnCollisionConditionData, Contact>(contact);
        _director.Fire<OnCollisionWithFiltersConditionData, Contact>(contact);
    }

    readonly record struct Click(Ray Ray) : ISignal<OnClickConditionData>
    {
        /// <summary>
        /// Tests this collider alone, so objects in front of it don't block the click.
        /// </summary>
        public bool Meets(OnClickConditionData condition) =>
            condition.collider.Value is { isDestroyed: false } collider && collider.Raycast(Ray, out _, CLICK_DISTANCE);
    }

    /// <summary>Signals that a collider has started to touch an actor.</summary>
    readonly record struct Contact(Collider Collider, ArcadeActor Actor)
        : ISignal<OnCollisionConditionData>, ISignal<OnCollisionWithFiltersConditionData>
    {
        public bool Meets(OnCollisionConditionData condition)
        {
            if (!IsRelevant(condition.active, condition.collider) || condition.actor.Value != Actor) return false;
            if (condition.once) Collider.enabled = false;
            return true;
        }

        public bool Meets(OnCollisionWithFiltersConditionData condition)
        {
            if (!IsRelevant(condition.active, condition.collider) || !Accepts(condition)) return false;
            // Stored before the director starts the action, so the action can already read the
            // actor.
            if (condition.saveToVariable is { } variable) variable.Value = Actor;
            if (condition.once) Collider.enabled = false;
            return true;
        }

        /// <summary>
        /// A missing or destroyed active object doesn't block the condition; only an existing
        /// inactive one does.
        /// </summary>
        bool IsRelevant(ArcadeParamSceneObject active, ArcadeParamCollider collider) =>
            active.Value is not { isDestroyed: false, activeSelf: false } && collider.Value == Collider;

        /// <summary>
        /// One match is enough. An empty tag container must not count, because HasAll returns true
        /// for no tags and would accept every actor.
        /// </summary>
        bool Accepts(OnCollisionWithFiltersConditionData condition) =>
            condition.actor.Value == Actor || condition.actors.Value?.Contains(Actor) == true
            || condition.filters.Value is { Count: > 0 } filters && HasAll(filters);

        bool HasAll(ArcadeFilterContainer filters)
        {
            foreach (string tag in filters.serializedContent)
                if (!Actor.Contains(tag)) return false;
            return true;
        }
    }
}
