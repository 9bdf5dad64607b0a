using System;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;
using Norq.Utils;

namespace Norq;

/// <summary>A group of units in a battle scene. It finds its enemies on its own and follows orders.</summary>
[Stored]
public sealed partial class ArcadeUnitGroup : BattleGroup<ArcadeUnitGroup>
{
    float _healthRatio = 1;

    private protected override bool isAttackable => _healthRatio > 0;

    /// <param name="hit">Ignored unless its emitter and receiver are leaders of groups of this class.</param>
    public static void OnHitEvent(HitEvent hit)
    {
        if (TryGet(hit.emitter, out ArcadeUnitGroup emitter) && TryGet(hit.receiver, out ArcadeUnitGroup receiver))
            receiver.OnUnderAttack(emitter);
    }

    public static ArcadeUnitGroup Bake(ArcadeUnitGroupAuthoring authoring, int team)
    {
        ArcadeUnitPlatoon[] platoons = authoring.platoons!;
        int count = platoons.Length; // without a list, this throws before the group is created
        ArcadeUnitGroup group = authoring.sceneObject.AddComponent<ArcadeUnitGroup>();
        group.Create(team);
        for (int i = 0; i < count; i++)
        {
            ref ArcadeUnitPlatoon platoon = ref platoons[i];
            if (platoon.data == null)
            {
                Log.Warning(nameof(ArcadeUnitGroup), $"ArcadeUnitGroup: {authoring.name} has a platoon with no data assigned.");
                continue;
            }
            int units = AuthoredCount.Limit(platoon.count, authoring);
            group.CreateUnits(units, platoon.data, platoon.troop, (byte)(authoring.priority - i));
        }
        group.UpdatePlacements(true);
        return group;
    }

    /// <summary>Creates a group that represents a building and its guns, so that they can be attacked.</summary>
    public static ArcadeUnitGroup Bake(ArcadeBuildingAuthoring authoring, int team)
    {
        ArcadeUnitGroup group = authoring.sceneObject.AddComponent<ArcadeUnitGroup>();
        group.Create(team);
        if (authoring.troop == null || authoring.data == null)
        {
            Log.Warning(nameof(ArcadeUnitGroup), $"ArcadeUnitGroup: {authoring.name} has no troop or data assigned.");
            return group;
        }
        ArcadeUnitData values = group.ValuesOf(authoring.troop);
        Transform root = authoring.transform;
        Entity building = PlaceholderUnit.Bind(ArcadePlaceholderUnit.Create(group.handle, authoring.data, values), root);
        ArcadeAreaBuff.InitializeAreaBuffs(building, root);
        foreach (TerrainTowerGun gun in authoring.GetComponentsInChildren<TerrainTowerGun>())
            group.Mount(gun, authoring.data, gun.transform.localPosition * root.lossyScale.x, values);
        group.UpdateObstacleRadius();
        return group;
    }

    /// <summary>
    /// Creates a group at this object's position, and destroys the object's previous group. The object then moves with the group.
    /// </summary>
    public Entity Create(int team)
    {
        _healthRatio = 1; // reset, because it is 0 if this object's previous group has died
        return CreateGroup((ArcadeTeam)team);
    }

    public Entity[] CreateUnits(int n, UnitData? data, ArcadePveTroopData? arcade, byte priority = 0, float scale = 1)
    {
        Entity[] units = AllocateUnits(n);
        for (int i = 0; i < n; i++)
            if ((units[i] = CreateUnit(data, arcade, priority, scale)) == Entity.Null) break; // the group is full
        return units;
    }

    /// <summary>
    /// Returns the null entity if the group is full. Extends the group's search and attack distances if the troop's are longer.
    /// </summary>
    public Entity CreateUnit(UnitData? data, ArcadePveTroopData? arcade, byte priority = 0, float scale = 1)
    {
        const float NONE = 1e-10f;
        ArcadeUnitData values = ValuesOf(arcade!);
        if (arcade!.speedMinMax.sqrMagnitude >= NONE) values.speed = MainRandom.Range(arcade.speedMinMax.x, arcade.speedMinMax.y);
        ExtendDistances(arcade);
        return ArcadeSoldierUnit.Create(handle, data, values, ArcadeActor.GetTeamColor(_data.team), priority, scale);
    }

    /// <summary>Adds the active guns on this object and below it to the group, which then no longer chases enemies.</summary>
    public void CreateTowerGuns(ArcadePveTroopData arcade)
    {
        ExtendDistances(arcade);
        _data.moveable = false;
        foreach (TerrainTowerGun gun in GetComponentsInChildren<TerrainTowerGun>())
        {
            Vector3 offset = gun.transform == transform ? default : gun.transform.localPosition * transform.lossyScale.x;
            Mount(gun, gun.unitData, offset, ValuesOf(arcade));
            gun.Reset();
        }
        UpdateObstacleRadius();
    }

    void UpdateObstacleRadius()
    {
        if (!groups.World.Has<UnitGroup>(handle)) return;
        ref float obstacleRadius = ref groups.World.Get<UnitGroup>(handle).obstacleRadius;
        foreach (SteeringObstacleBehaviour obstacle in GetComponentsInChildren<SteeringObstacleBehaviour>())
            obstacleRadius = MathF.Max(obstacleRadius, obstacle.GetRadius(position));
    }

    void Mount(TerrainTowerGun gun, UnitData? data, Vector3 offset, in ArcadeUnitData values)
    {
        gun.minRotationYInLocal = -180;
        gun.maxRotationYInLocal = 180;
        TowerGunUnit.Arcade(TowerGunUnit.Create(handle, data, offset, gun.transform, gun.attackSpeed), values);
        _data.moveable = false;
    }

    /// <summary>Returns the health, speed and attack values of the troop's units, with this group's team.</summary>
    ArcadeUnitData ValuesOf(ArcadePveTroopData troop)
    {
        ArcadeUnitData values = troop.data;
        values.team = _data.team;
        return values;
    }

    void ExtendDistances(ArcadePveTroopData troop)
    {
        if (troop.data.attackRadius > _data.attackRadius) _data.attackRadius = troop.data.attackRadius;
        if (troop.searchDistance > _data.searchDistance) _data.searchDistance = troop.searchDistance;
        if (troop.chaseDistance > _data.chaseDistance) _data.chaseDistance = troop.chaseDistance;
    }

    /// <param name="immediate">
    /// If true, members are moved to their slots immediately, and fade in there. If false, only the slots and the group's radius change,
    /// because arcade soldiers don't walk to their slots.
    /// </param>
    public void UpdatePlacements(bool immediate = false)
    {
        groups.UpdatePlacementsRandom(handle, immediate);
        if (immediate)
        {
            groups.SequenceClear(handle);
            groups.SequenceFade(handle, 0, 0, 0);
            if (slots.Length > 1) groups.SequenceRandomize(handle, 0, 0.67f, 1);
            groups.SequenceAnimation(handle, UnitData.Animation.ENTER);
            groups.SequenceFade(handle, 0, 1, 0.5f);
        }
        _data.radius = groups.GetRadius(handle);
    }

    Span<UnitGroup.Placement> slots => groups.PlacementsOf(handle);

    /// <summary>Returns the member in the first slot; the null entity if there is none.</summary>
    public Entity GetLeader() => slots is [UnitGroup.Placement first, ..] ? first.member : Entity.Null;

    /// <summary>
    /// Returns the group's health as a fraction of its full health. Dead members count until their bodies disappear, so the fraction rises
    /// at that moment. Updated once per frame.
    /// </summary>
    public float GetHealthRatio() => _healthRatio;
    public bool IsAlive() => _healthRatio > 0;

    /// <summary>Raises the health of living members to this fraction of their full health, unless they already have more.</summary>
    public void HealUnitToPercent(float percent)
    {
        percent = Maths.Clamp01(percent);
        foreach (ref UnitGroup.Placement slot in slots)
            if (groups.World.Entities[slot.member].TryGet(out ArcadeUnit.Behaviour unit) && unit.health < percent * unit.data.health)
                ArcadeBattleField.CreateTargetUnitDamageEvent(slot.member, percent * unit.data.health - unit.health);
    }

    /// <param name="speed">0 restores the speed in each member's <see cref="ArcadeUnitData"/>.</param>
    public void SetSpeed(float speed)
    {
        bool isNew = false;
        foreach (ref UnitGroup.Placement slot in slots)
        {
            EntityRow unit = groups.World.Entities[slot.member];
            float pace = speed;
            if (unit.Has<ArcadeUnit.Behaviour>())
            {
                ref ArcadeUnit.Behaviour own = ref unit.Get<ArcadeUnit.Behaviour>();
                isNew |= own.speed != speed;
                own.speed = speed;
                pace = own.GetSpeed();
            }
            if (unit.Has<SteeringAgent>()) unit.Get<SteeringAgent>().speed = unit.Get<SteeringAgent>().normalSpeed = pace;
        }
        if (isNew) action.UpdateSpeed(); // only after a change: scripts may call this in every frame, and each update can search a path
    }

    public void SetMinHealth(float health)
    {
        foreach (ref UnitGroup.Placement slot in slots) ArcadeUnit.SetMinHealth(slot.member, health);
    }

    public void SetPosition(Vector3 position) => Stop(position);

    protected override void OnUpdate()
    {
        if (handle == Entity.Null) _healthRatio = 0;
        else base.OnUpdate();
    }

    private protected override void Refresh()
    {
        base.Refresh();
        _healthRatio = ArcadeUnit.GetHealthRatio(handle);
    }
}
