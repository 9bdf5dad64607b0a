using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Archive;
using Norq.Utils;

namespace Norq;

// One buff on one target. Nothing is seen of it before its template is loaded.
public sealed partial class BuffEffectSystem
{
    abstract class BaseBuffEffectInfo : IEquatable<BaseBuffEffectInfo>
    {
        /// <summary>Above the land, so that it doesn't sink in.</summary>
        const float EPSILON = 0.001f;

        public required string path;
        public required Entity target;
        /// <summary>What a member must still be to show it.</summary>
        public required Query units;
        SceneObject? _reference;
        ArchiveSystem.WaitForLoad _loadHandle;
        BuffEffect.BuffPositionType _positionType;

        /// <summary>The target is still what it was.</summary>
        protected abstract bool OnIsValid();
        public abstract void Refresh(World world);
        protected abstract void OnDispose();

        public bool IsValid() => ArchiveSystem.Instance.Contains(path) && OnIsValid();

        /// <summary>A template that can't be loaded is never seen.</summary>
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

        /// <summary>Too many others show theirs, or it is out of sight.</summary>
        protected static bool IsCulled(World world, Entity unit) => world.Get<Unit.Fallback>(unit).CullAttackEffect;

        /// <param name="instance">One is made when there is none.</param>
        protected SceneObject Show(World world, Entity unit, SceneObject? instance)
        {
            bool isNew = instance == null;
            if (isNew) instance = SceneObjectPool.AllocInactive(_reference!, Framework.DefaultTransform);
            LocalTransform place = world.Get<LocalTransform>(unit);
            UnitEffectBlob effects = world.Get<Unit>(unit).effect.Value;
            float height = _positionType == BuffEffect.BuffPositionType.Ground
                ? Framework.Terrain.GetAltitude(place.Position.xz()) + EPSILON
                : place.Position.y + effects.buffHeights[(uint)_positionType % BuffEffect.POSITION_COUNT] * place.Scale;
            instance!.transform.localScale = new Vector3(effects.buffScale, effects.buffScale, effects.buffScale);
            instance.transform.position = new Vector3(place.Position.x, height, place.Position.z);
            if (isNew) instance.SetActive(true);
            return instance;
        }

        public void Dispose()
        {
            OnDispose();
            if (_loadHandle.IsCreated) _loadHandle.Unload();
            (_reference, _loadHandle) = (null, default);
            (path, target) = ("", Entity.Null);
        }

        public bool Equals(BaseBuffEffectInfo? other) => other is not null && path == other.path && target == other.target;
        public override bool Equals(object? other) => Equals(other as BaseBuffEffectInfo);
        public override int GetHashCode() => HashCode.Combine(path, target);
    }

    /// <summary>On each member of a group that is alive and moves.</summary>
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
            // A picture's own components may change entities, so the list is fetched for each.
            for (int i = 0; groups.Matches(target) && i < world.Buffer<UnitGroup.Placement>(target).Length; i++)
            {
                UnitGroup.Placement placement = world.Buffer<UnitGroup.Placement>(target)[i];
                if (!placement.IsAliveCommonDynamicUnit || !units.Matches(placement.member) || IsCulled(world, placement.member)) continue;
                left.Remove(placement.member, out SceneObject? instance);
                _instances.Add(placement.member, Show(world, placement.member, instance));
            }
            Release(left); // the dead, and those who went to another group
        }

        protected override void OnDispose() => Release(_instances);

        static void Release(Dictionary<Entity, SceneObject> instances)
        {
            foreach (SceneObject instance in instances.Values) SceneObjectPool.Release(instance);
            DictionaryPool<Entity, SceneObject>.Release(instances);
        }
    }

    /// <summary>On a single unit while it is seen.</summary>
    sealed class UnitBuffEffectInfo : BaseBuffEffectInfo
    {
        SceneObject? _instance;
        /// <summary>As of the last update.</summary>
        bool _isSeen;

        protected override bool OnIsValid() => units.Matches(target);

        public override void Refresh(World world)
        {
            bool isShown = _isSeen && !IsCulled(world, target);
            _isSeen = world.TryGet(target, out Visibility seen) && seen.value;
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
