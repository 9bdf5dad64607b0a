using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Archive;
using Norq.Utils;

namespace Norq;

// Each BaseBuffEffectInfo shows the effect of one buff on one target. The effect is invisible until its template is loaded.
public sealed partial class BuffEffectSystem
{
    abstract class BaseBuffEffectInfo : IEquatable<BaseBuffEffectInfo>
    {
        /// <summary>Height above the terrain, so that the effect doesn't sink into it.</summary>
        const float EPSILON = 0.001f;

        public required string path;
        public required Entity target;
        /// <summary>Matches units that can show the effect.</summary>
        public required Query units;
        SceneObject? _reference;
        ArchiveSystem.WaitForLoad _loadHandle;
        BuffEffect.BuffPositionType _positionType;

        /// <summary>Whether the target unit or group still exists.</summary>
        protected abstract bool OnIsValid();
        public abstract void Refresh(World world);
        protected abstract void OnDispose();

        public bool IsValid() => ArchiveSystem.Instance.Contains(path) && OnIsValid();

        /// <summary>Whether the template is loaded. Starts to load it if necessary. If loading fails, the effect is never shown.</summary>
        protected bool IsLoaded()
        {
            if (_reference != null) return true;
            if (!_loadHandle.IsCreated) _loadHandle = ArchiveSystem.Instance.LoadAsync(path);
            if (!_loadHandle.IsDone || _loadHandle.Error is not null) return false;
            _reference = _loadHandle.Get<SceneObject>();
            if (_reference == null) return false;
            if (_reference.GetComponent<BuffEffect>() is { } effect) _positionType = effect.positionType;
            return true;
        }

        /// <summary>Whether the unit is out of view, or other units have used up the budget for models or effects.</summary>
        protected static bool IsCulled(World world, Entity unit) => world.Get<Unit.Fallback>(unit).CullAttackEffect;

        /// <param name="instance">The effect's scene object, or null to create one.</param>
        protected SceneObject Show(World world, Entity unit, SceneObject? instance)
        {
            bool isNew = instance == null;
            if (isNew) instance = SceneObjectPool.AllocInactive(_reference!, Framework.DefaultTransform);
            LocalTransform transform = world.Get<LocalTransform>(unit);
            UnitEffectBlob effects = world.Get<Unit>(unit).effect.Value;
            float height = _positionType == BuffEffect.BuffPositionType.Ground
                ? Framework.Terrain.GetAltitude(transform.Position.xz()) + EPSILON
                : transform.Position.y + effects.buffHeights[(uint)_positionType % BuffEffect.POSITION_COUNT] * transform.Scale;
            instance!.transform.localScale = new Vector3(effects.buffScale, effects.buffScale, effects.buffScale);
            instance.transform.position = new Vector3(transform.Position.x, height, transform.Position.z);
            if (isNew) instance.SetActive(true);
            return instance;
        }

        public void Dispose()
        {
            OnDispose();
            if (_loadHandle.IsCreated) _loadHandle.Unload();
            _reference = null;
            _loadHandle = default;
            target = Entity.Null;
            path = "";
        }

        public bool Equals(BaseBuffEffectInfo? other) => other is not null && path == other.path && target == other.target;
        public override bool Equals(object? other) => Equals(other as BaseBuffEffectInfo);
        public override int GetHashCode() => HashCode.Combine(path, target);
    }

    /// <summary>Shows the effect on the living members of a group, except for siege units and static members, such as guns.</summary>
    sealed class UnitGroupBuffEffectInfo : BaseBuffEffectInfo
    {
        public required Query groups;
        Dictionary<Entity, SceneObject> _instances = DictionaryPool<Entity, SceneObject>.Alloc();

        protected override bool OnIsValid() => groups.Matches(target);

        public override void Refresh(World world)
        {
            if (!IsLoaded()) return;
            Dictionary<Entity, SceneObject> left = _instances;
            _instances = DictionaryPool<Entity, SceneObject>.Alloc();
            // The buffer is fetched again for each member, because components of the effect may add or remove entities when it is shown.
            for (int i = 0; groups.Matches(target) && i < world.Buffer<UnitGroup.Placement>(target).Length; i++)
            {
                UnitGroup.Placement placement = world.Buffer<UnitGroup.Placement>(target)[i];
                if (!placement.IsAliveCommonDynamicUnit || !units.Matches(placement.member) || IsCulled(world, placement.member)) continue;
                left.Remove(placement.member, out SceneObject? instance);
                _instances.Add(placement.member, Show(world, placement.member, instance));
            }
            Release(left); // effects of members that died, left the group or are hidden
        }

        protected override void OnDispose() => Release(_instances);

        static void Release(Dictionary<Entity, SceneObject> instances)
        {
            foreach (SceneObject instance in instances.Values) SceneObjectPool.Release(instance);
            DictionaryPool<Entity, SceneObject>.Release(instances);
        }
    }

    /// <summary>Shows the effect on a single unit while the unit is visible.</summary>
    sealed class UnitBuffEffectInfo : BaseBuffEffectInfo
    {
        SceneObject? _instance;
        /// <summary>Whether the unit was visible in the last update.</summary>
        bool _isVisible;

        protected override bool OnIsValid() => units.Matches(target);

        public override void Refresh(World world)
        {
            bool isShown = _isVisible && !IsCulled(world, target);
            _isVisible = world.TryGet(target, out Visibility visibility) && visibility.value;
            if (!IsLoaded()) return;
            if (isShown) _instance = Show(world, target, _instance);
            else OnDispose();
        }

        protected override void OnDispose()
        {
            SceneObjectPool.Release(_instance);
            _instance = null;
        }
    }
}
