using System;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;
using Norq.Utils;

namespace Norq;

/// <summary>A group of an authored battle. It finds its enemies by itself and follows orders.</summary>
[Stored]
public sealed partial class ArcadeUnitGroup : BattleGroup<ArcadeUnitGroup>
{
    float _healthRatio = 1;

    private protected override bool isPresent => _healthRatio > 0;

    /// <param name="hit">Between leaders of groups.</param>
    public static void OnHitEvent(HitEvent hit)
    {
        if (TryGet(hit.emitter, out ArcadeUnitGroup emitter) && TryGet(hit.receiver, out ArcadeUnitGroup receiver))
            receiver.OnUnderAttack(emitter);
    }

    public static ArcadeUnitGroup Bake(ArcadeUnitGroupAuthoring authoring, int team)
    {
        ArcadeUnitPlatoon[] platoons = authoring.platoons!;
        int count = platoons.Length; // a group without a list fails before it is there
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

    /// <summary>A building that can be struck, with its guns and auras.</summary>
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
        Transform place = authoring.transform;
        Entity building = PlaceholderUnit.Bind(ArcadePlaceholderUnit.Create(group.handle, authoring.data, values), place);
        ArcadeAreaBuff.InitializeAreaBuffs(building, place);
        foreach (TerrainTowerGun gun in authoring.GetComponentsInChildren<TerrainTowerGun>())
            group.Mount(gun, authoring.data, gun.transform.localPosition * place.lossyScale.x, values);
        group.TakeWalls();
        return group;
    }

    /// <summary>The group stands where this object does, and takes it along. One that it had before goes.</summary>
    public Entity Create(int team)
    {
        _healthRatio = 1; // that one may have fallen
        return CreateGroup((ArcadeTeam)team);
    }

    public Entity[] CreateUnits(int n, UnitData? data, ArcadePveTroopData? arcade, byte priority = 0, float scale = 1)
    {
        Entity[] units = AllocateUnits(n);
        for (int i = 0; i < n; i++)
            if ((units[i] = CreateUnit(data, arcade, priority, scale)) == Entity.Null) break; // who is full takes no other either
        return units;
    }

    /// <summary>The longest reach and the widest look of all troops count for the group.</summary>
    public Entity CreateUnit(UnitData? data, ArcadePveTroopData? arcade, byte priority = 0, float scale = 1)
    {
        const float NONE = 1e-10f;
        ArcadeUnitData values = ValuesOf(arcade!);
        if (arcade!.speedMinMax.sqrMagnitude >= NONE) values.speed = MainRandom.Range(arcade.speedMinMax.x, arcade.speedMinMax.y);
        Widen(arcade);
        return ArcadeSoldierUnit.Create(handle, data, values, ArcadeActor.GetTeamColor(_data.team), priority, scale);
    }

    /// <summary>All guns below this object belong to the group, which stays where it is.</summary>
    public void CreateTowerGuns(ArcadePveTroopData arcade)
    {
        Widen(arcade);
        _data.moveable = false;
        foreach (TerrainTowerGun gun in GetComponentsInChildren<TerrainTowerGun>())
        {
            Vector3 place = gun.transform == transform ? default : gun.transform.localPosition * transform.lossyScale.x;
            Mount(gun, gun.unitData, place, ValuesOf(arcade));
            gun.Reset();
        }
        TakeWalls();
    }

    void TakeWalls()
    {
        if (!groups.World.Has<UnitGroup>(handle)) return;
        ref float walls = ref groups.World.Get<UnitGroup>(handle).walls;
        foreach (SteeringObstacleBehaviour obstacle in GetComponentsInChildren<SteeringObstacleBehaviour>())
            walls = MathF.Max(walls, obstacle.GetRadius(position));
    }

    void Mount(TerrainTowerGun gun, UnitData? data, Vector3 offset, in ArcadeUnitData values)
    {
        (gun.minRotationYInLocal, gun.maxRotationYInLocal) = (-180, 180);
        TowerGunUnit.Arcade(TowerGunUnit.Create(handle, data, offset, gun.transform, gun.attackSpeed), values);
        _data.moveable = false;
    }

    /// <summary>What a unit of the troop is worth on our side.</summary>
    ArcadeUnitData ValuesOf(ArcadePveTroopData troop)
    {
        ArcadeUnitData values = troop.data;
        values.team = _data.team;
        return values;
    }

    void Widen(ArcadePveTroopData troop)
    {
        if (troop.data.attackRadius > _data.attackRadius) _data.attackRadius = troop.data.attackRadius;
        if (troop.searchDistance > _data.searchDistance) _data.searchDistance = troop.searchDistance;
        if (troop.chaseDistance > _data.chaseDistance) _data.chaseDistance = troop.chaseDistance;
    }

    /// <param name="immediate">Its members are there at once, and enter one by one.</param>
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

    /// <summary>The member in the first place; the null entity when there is none.</summary>
    public Entity GetLeader() => slots is [UnitGroup.Placement first, ..] ? first.member : Entity.Null;

    /// <summary>As of the last frame.</summary>
    public float GetHealthRatio() => _healthRatio;
    public bool IsAlive() => _healthRatio > 0;

    /// <summary>Who has less gets so much. The dead stay dead.</summary>
    public void HealUnitToPercent(float percent)
    {
        percent = Maths.Clamp01(percent);
        foreach (ref UnitGroup.Placement slot in slots)
            if (groups.World.Entities[slot.member].TryGet(out ArcadeUnit.Behaviour unit) && unit.health < percent * unit.data.health)
                ArcadeBattleField.CreateTargetUnitDamageEvent(slot.member, percent * unit.data.health - unit.health);
    }

    /// <param name="speed">0 gives each his own again.</param>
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
            if (unit.Has<SteeringAgent>()) unit.Get<SteeringAgent>().speed = unit.Get<SteeringAgent>().pace = pace;
        }
        if (isNew) action.UpdateSpeed(); // scripts may set it in each frame, and each time a way is searched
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
