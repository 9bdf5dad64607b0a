using System;
using System.Collections.Generic;

namespace Engine;

/// <summary>
/// A component that is notified when another collider starts or stops touching its object. At least one collider must be a trigger.
/// On the object of a <see cref="Rigidbody"/>, the component is notified for all the body's colliders.
/// </summary>
public interface ITriggerListener
{
    void OnEntered(Collider other, SceneObject otherObject);
    /// <summary>
    /// Also called when the other collider is disabled or destroyed. A destroyed collider can't return its object, so the object is passed
    /// separately.
    /// </summary>
    void OnLeft(Collider other, SceneObject otherObject);
}

/// <summary>Finds colliders that touch triggers. Once per frame, it checks the colliders that have changed since the last frame.</summary>
static class TriggerContacts
{
    readonly record struct Contact(Collider a, Collider b);

    static readonly List<Contact> s_contacts = [], s_left = [], s_entered = [];

    public static void Notify()
    {
        _ = ColliderList.tree; // updates the tree, which also adds all moved colliders to ColliderList.changed
        FindLeft();
        FindEntered();
        foreach (Contact contact in s_left) Report(contact, isEntering: false);
        s_left.Clear();
        foreach (Contact contact in s_entered)
        {
            // The listeners that were notified of earlier contacts may have disabled one of these colliders.
            if (contact.a.leaf < 0 || contact.b.leaf < 0) continue;
            s_contacts.Add(contact);
            contact.a.touching.Add(contact.b);
            contact.b.touching.Add(contact.a);
            Report(contact, isEntering: true);
        }
        s_entered.Clear();
    }

    public static void Reset()
    {
        s_contacts.Clear();
        s_left.Clear();
        s_entered.Clear();
    }

    static void FindLeft()
    {
        int kept = 0;
        for (int i = 0; i < s_contacts.Count; i++)
        {
            Contact contact = s_contacts[i];
            (Collider a, Collider b) = contact;
            if (a.leaf >= 0 && b.leaf >= 0 && (!a.needsContactCheck && !b.needsContactCheck || AreInContact(a, b)))
            {
                s_contacts[kept++] = contact;
                continue;
            }
            a.touching.Remove(b);
            b.touching.Remove(a);
            s_left.Add(contact);
        }
        s_contacts.RemoveRange(kept, s_contacts.Count - kept);
    }

    static void FindEntered()
    {
        List<Collider> changed = ColliderList.changed;
        foreach (Collider collider in changed)
        {
            if (collider.leaf < 0) continue;
            var search = new Search { collider = collider };
            ColliderList.tree.Overlap(collider.bounds, ref search);
        }
        foreach (Collider collider in changed) collider.needsContactCheck = false;
        changed.Clear();
    }

    struct Search : BoundsTree<Collider>.IVisitor
    {
        public Collider collider;

        public readonly float Visit(Collider other, float distance)
        {
            // If both colliders have changed, the search finds the pair twice, and one of the results is ignored.
            bool isDuplicate = other.needsContactCheck && other.leaf < collider.leaf;
            if (!isDuplicate && !AreTouching(collider, other) && AreInContact(collider, other)) s_entered.Add(new Contact(collider, other));
            return distance;
        }
    }

    /// <summary>Searches the shorter of the two contact lists, because a large trigger can touch many colliders.</summary>
    static bool AreTouching(Collider a, Collider b) =>
        a.touching.Count < b.touching.Count ? a.touching.Contains(b) : b.touching.Contains(a);

    static bool AreInContact(Collider a, Collider b) =>
        (a.isTrigger || b.isTrigger) && !ReferenceEquals(a.owner, b.owner) && Touch(a, b) && !AreOneBody(a, b);

    static bool AreOneBody(Collider a, Collider b) => a.body is { } body && ReferenceEquals(body, b.body);

    static bool Touch(Collider a, Collider b)
    {
        if (!a.bounds.Intersects(b.bounds)) return false;
        if (a is SphereCollider sphere) return Overlaps(sphere, b);
        if (b is SphereCollider other) return Overlaps(other, a);
        List<ConvexPart> parts = Scratch<ConvexPart>.Rent(), others = Scratch<ConvexPart>.Rent();
        a.GetParts(b.bounds, parts);
        b.GetParts(a.bounds, others);
        bool result = ConvexPart.AnyOverlap(parts, others) || ContainsParts(a, others) || ContainsParts(b, parts);
        Scratch<ConvexPart>.Return(parts);
        Scratch<ConvexPart>.Return(others);
        return result;
    }

    /// <summary>
    /// Whether the collider is a convex mesh that encloses the parts of another collider.
    /// Tests only one point, so the surfaces of the two colliders must not touch.
    /// </summary>
    static bool ContainsParts(Collider collider, List<ConvexPart> parts) =>
        collider is MeshCollider { convex: true } && parts.Count > 0 && collider.FindClosest(parts[0].middle) == parts[0].middle;

    static bool Overlaps(SphereCollider sphere, Collider other)
    {
        Vector3 center = sphere.bounds.center;
        return (other.FindClosest(center) - center).sqrMagnitude <= sphere.worldRadius * sphere.worldRadius;
    }

    static void Report(in Contact contact, bool isEntering)
    {
        Report(contact.a, contact.b, isEntering);
        Report(contact.b, contact.a, isEntering);
    }

    static void Report(Collider collider, Collider other, bool isEntering)
    {
        if (collider.owner.isDestroyed) return;
        ReportToComponents(collider.owner, other, isEntering);
        if (!collider.owner.isDestroyed && collider.owner.GetComponentInParent<Rigidbody>(true) is { } body
            && !ReferenceEquals(body.owner, collider.owner))
            ReportToComponents(body.owner, other, isEntering);
    }

    static void ReportToComponents(SceneObject listeners, Collider other, bool isEntering)
    {
        List<ITriggerListener> all = Scratch<ITriggerListener>.Rent();
        listeners.GetComponents(all);
        foreach (ITriggerListener listener in all)
            try
            {
                if (Object.IsNone(listener)) continue;
                if (isEntering) listener.OnEntered(other, other.owner);
                else listener.OnLeft(other, other.owner);
            }
            catch (Exception exception)
            {
                ((Component)listener).Report(exception);
            }
        Scratch<ITriggerListener>.Return(all);
    }
}
