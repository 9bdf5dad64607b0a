/*
 * Typed values of an event graph, which actions, conditions and scripts read and change through
 * shared instances. ArcadeParam holds the identity and the untyped view; ArcadeParam<T> stores the
 * value and implements both views on one field, so a write through Value or ValueBoxed is visible
 * through the other. The sealed classes only fix T. Push hands the value to Lua in the form that
 * suits its runtime type.
 */
using System;
using System.Collections.Generic;
using System.Globalization;
using System.Linq;
using Engine;
using Engine.Playables;
using Norq.Lua;

namespace Norq;

/// <summary>A value in an event graph. Actions and conditions that refer to the same instance share it like a variable.</summary>
[Stored, Shared]
public abstract partial class ArcadeParam
{
    public string name = "", uuid = "";
    /// <summary>
    /// Whether the parameter refers to a scene object, and is neither a literal nor a variable of the graph. Doesn't affect its value.
    /// </summary>
    [FormerName("blackboard")]
    public bool isref;
    /// <summary>The referenced object. Only <see cref="object.ToString"/> uses it, to show its name.</summary>
    public SceneObject? refSceneObject;
    public bool isPublic, binded;
    public string bindUuid = "";

    public abstract Type ParameterType { get; }
    public abstract object? ValueBoxed { get; set; }
    public virtual string Name { get => name; set => name = value; }
    public virtual string Guid => uuid;
    /// <summary>The parameter's name, or its value if it has no name.</summary>
    public virtual string Desc =>
        !string.IsNullOrEmpty(name) ? name
            : ValueBoxed is Engine.Object { isDestroyed: true } ? "Null"
            : string.Format(CultureInfo.InvariantCulture, "{0}", ValueBoxed);

    public bool IsRef => isref;
    /// <summary>Whether the parameter is a variable of the graph.</summary>
    public bool IsBlackboard => !isref && !string.IsNullOrEmpty(uuid);

    /// <summary>Returns the name of a type with its type arguments, for example List&lt;Transform&gt;.</summary>
    public static string GetTypeName(Type type)
    {
        if (!type.IsGenericType) return type.Name;
        // The runtime name of a generic type carries a backtick and its argument count, which is
        // cut off here; for a list the index is 4, leaving List.
        int end = type.Name.IndexOf('`');
        // Recursion handles nested arguments, so a dictionary from string to lists of int gives
        // Dictionary<String, List<Int32>>. A name without a backtick, as for a type nested in a
        // generic one, is kept whole.
        return $"{(end > 0 ? type.Name[..end] : type.Name)}<{string.Join(", ", type.GetGenericArguments().Select(GetTypeName))}>";
    }

    /// <summary>Pushes the value onto the Lua stack.</summary>
    internal abstract void Push(nint L);
}

public abstract class ArcadeParam<T> : ArcadeParam
{
    /// <summary>
    /// Null for reference types until something is assigned, so readers must check it.
    /// </summary>
    public T value = default!;

    public T Value { get => value; set => this.value = value; }
    /// <summary>
    /// Taken from T rather than from the value, so it is known even when the value is null.
    /// </summary>
    public override Type ParameterType => typeof(T);
    /// <summary>
    /// The cast unboxes or downcasts: a boxed int given to a float parameter throws instead of
    /// converting, and so does null for a value type. Null is fine where T is a reference type.
    /// </summary>
    public override object? ValueBoxed { get => value; set => Value = (T)value!; }

    public override string ToString()
    {
        // A reference shows its scene object and ignores the value, which nothing in this class
        // keeps in step with it.
        if (isref) return refSceneObject == null ? "Ref: Null" : $"Ref:[{refSceneObject!.name}] {uuid}";
        // The order matters: destroyed objects must be caught before their name is read. List
        // elements are named from T, so a List<float> parameter shows List<Single>.
        return value switch
        {
            null or Engine.Object { isDestroyed: true } => "Null",
            Engine.Object known => known.name,
            System.Collections.IList => $"List<{typeof(T).GetGenericArguments()[0].Name}>",
            _ => string.Format(CultureInfo.InvariantCulture, "{0}", value),
        };
    }

    internal override void Push(nint L)
    {
        switch (value)
        {
            case int number: Stack.PushInt32(L, number); break;
            case bool flag: Stack.PushBoolean(L, flag); break;
            case float number: Stack.PushFloat(L, number); break;
            case string text: Stack.PushStr(L, text); break;
            // Null matches no type pattern, so a missing string would otherwise fall through to
            // the default case and be pushed as userdata.
            case null when typeof(T) == typeof(string): throw new InvalidOperationException($"The parameter '{name}' has no text");
            case Engine.Object known: Stack.PushObject(L, known); break;
            // Takes everything else, such as vectors, lists and structs, and also null where T
            // isn't string.
            default: Stack.PushUserdata(L, value); break;
        }
    }
}

[Stored] public sealed partial class ArcadeParamInt : ArcadeParam<int>;
[Stored] public sealed partial class ArcadeParamBool : ArcadeParam<bool>;
[Stored] public sealed partial class ArcadeParamFloat : ArcadeParam<float>;
[Stored] public sealed partial class ArcadeParamString : ArcadeParam<string?>;
[Stored] public sealed partial class ArcadeParamVector3 : ArcadeParam<Vector3>;
[Stored] public sealed partial class ArcadeParamVector2Int : ArcadeParam<Vector2Int>;
[Stored] public sealed partial class ArcadeParamObject : ArcadeParam<Engine.Object?>;
[Stored] public sealed partial class ArcadeParamSceneObject : ArcadeParam<SceneObject?>;
[Stored] public sealed partial class ArcadeParamAnimator : ArcadeParam<Animator?>;
[Stored] public sealed partial class ArcadeParamListSceneObject : ArcadeParam<List<SceneObject>?>;
[Stored] public sealed partial class ArcadeParamPlayableDirector : ArcadeParam<PlayableDirector?>;
[Stored] public sealed partial class ArcadeParamRigVirtualCamera : ArcadeParam<Rig.VirtualCamera?>;
[Stored] public sealed partial class ArcadeParamListStr : ArcadeParam<List<string>?>;
[Stored] public sealed partial class ArcadeParamActor : ArcadeParam<ArcadeActor?>;
[Stored] public sealed partial class ArcadeParamListActor : ArcadeParam<List<ArcadeActor>?>;
[Stored] public sealed partial class ArcadeParamListFloat : ArcadeParam<List<float>?>;
[Stored] public sealed partial class ArcadeParamListInt : ArcadeParam<List<int>?>;
[Stored] public sealed partial class ArcadeParamCollider : ArcadeParam<Collider?>;
[Stored] public sealed partial class ArcadeParamSphereCollider : ArcadeParam<SphereCollider?>;
[Stored] public sealed partial class ArcadeParamBoxCollider : ArcadeParam<BoxCollider?>;
[Stored] public sealed partial class ArcadeParamTransform : ArcadeParam<Transform?>;
[Stored] public sealed partial class ArcadeParamWaypoints : ArcadeParam<List<Transform>?>;
[Stored] public sealed partial class ArcadeParamFilterContainer : ArcadeParam<ArcadeFilterContainer?>;
[Stored] public sealed partial class ArcadeParamAddEnergyMissionConfig : ArcadeParam<ArcadeAddEnergyMissionConfig>;
[Stored] public sealed partial class ArcadeParamListVector2 : ArcadeParam<List<Vector2>?>;
[Stored] public sealed partial class ArcadeParamLocalizationParam : ArcadeParam<LocalizationParam?>;

[Stored]
public partial struct ArcadeAddEnergyMissionConfig
{
    /// <summary>
    /// The parameter's Value property returns a copy of this struct, so changing one field through
    /// it takes editing the copy and assigning the whole back.
    /// </summary>
    public float coolDown, energy, lossEnergyVelocity, perGainEnergy;
}
