using System;
using System.Collections.Generic;
using Engine;
using Engine.Playables;

namespace Norq;

/// <summary>A value of a graph of events. Those that share one object read and write the same variable.</summary>
[Stored, Shared]
public abstract partial class ArcadeParam
{
    public string name = "", uuid = "";
    /// <summary>Whether it points to an object of the scene.</summary>
    [FormerName("blackboard")]
    public bool isref;
    public SceneObject? refSceneObject;
    public bool isPublic, binded;
    public string bindUuid = "";

    public abstract Type ParameterType { get; }
    public abstract object? ValueBoxed { get; set; }
}

public abstract class ArcadeParam<T> : ArcadeParam
{
    public T value = default!;

    public T Value { get => value; set => this.value = value; }
    public override Type ParameterType => typeof(T);
    public override object? ValueBoxed { get => value; set => Value = (T)value!; }
}

[Stored] public sealed partial class ArcadeParamInt : ArcadeParam<int>;
[Stored] public sealed partial class ArcadeParamBool : ArcadeParam<bool>;
[Stored] public sealed partial class ArcadeParamFloat : ArcadeParam<float>;
[Stored] public sealed partial class ArcadeParamString : ArcadeParam<string>;
[Stored] public sealed partial class ArcadeParamVector3 : ArcadeParam<Vector3>;
[Stored] public sealed partial class ArcadeParamVector2Int : ArcadeParam<Vector2Int>;
[Stored] public sealed partial class ArcadeParamObject : ArcadeParam<Engine.Object>;
[Stored] public sealed partial class ArcadeParamSceneObject : ArcadeParam<SceneObject>;
[Stored] public sealed partial class ArcadeParamAnimator : ArcadeParam<Animator>;
[Stored] public sealed partial class ArcadeParamListSceneObject : ArcadeParam<List<SceneObject>>;
[Stored] public sealed partial class ArcadeParamPlayableDirector : ArcadeParam<PlayableDirector>;
[Stored] public sealed partial class ArcadeParamRigVirtualCamera : ArcadeParam<Rig.VirtualCamera>;
[Stored] public sealed partial class ArcadeParamListStr : ArcadeParam<List<string>>;
[Stored] public sealed partial class ArcadeParamActor : ArcadeParam<ArcadeActor>;
[Stored] public sealed partial class ArcadeParamListActor : ArcadeParam<List<ArcadeActor>>;
[Stored] public sealed partial class ArcadeParamListFloat : ArcadeParam<List<float>>;
[Stored] public sealed partial class ArcadeParamListInt : ArcadeParam<List<int>>;
[Stored] public sealed partial class ArcadeParamCollider : ArcadeParam<Collider>;
[Stored] public sealed partial class ArcadeParamSphereCollider : ArcadeParam<SphereCollider>;
[Stored] public sealed partial class ArcadeParamBoxCollider : ArcadeParam<BoxCollider>;
[Stored] public sealed partial class ArcadeParamTransform : ArcadeParam<Transform>;
[Stored] public sealed partial class ArcadeParamWaypoints : ArcadeParam<List<Transform>>;
[Stored] public sealed partial class ArcadeParamFilterContainer : ArcadeParam<ArcadeFilterContainer>;
[Stored] public sealed partial class ArcadeParamAddEnergyMissionConfig : ArcadeParam<ArcadeAddEnergyMissionConfig>;
[Stored] public sealed partial class ArcadeParamListVector2 : ArcadeParam<List<Vector2>>;
[Stored] public sealed partial class ArcadeParamLocalizationParam : ArcadeParam<LocalizationParam>;

[Stored]
public partial struct ArcadeAddEnergyMissionConfig
{
    public float coolDown, energy, lossEnergyVelocity, perGainEnergy;
}
