using System;
using System.Collections.Generic;
using Engine;
using Norq.TerrainEditor;

namespace Norq;

/// <summary>Creates animals in a circular area, away from obstacles and from each other, and replaces those that leave.</summary>
[Stored, Requires(typeof(BoxCollider)), Requires(typeof(TerrainLevelOfDetails)), Requires(typeof(TerrainSceneObject))]
public sealed partial class TerrainAnimalSpawner : Behaviour, IRecyclable
{
    const int TRIES = 10;

    public List<TerrainAnimal> animalTemplates = [];
    /// <summary>Number of animals per unit of area. The spawner counts its area as the square of its radius.</summary>
    public float density;
    /// <summary>Seconds until a new animal replaces one that has left.</summary>
    public float spawnerInterval = 1;
    /// <summary>The parent of the animals. If this is null, the spawner itself becomes their parent.</summary>
    public Transform? content;
    /// <summary>New animals appear at a distance of at least 1 + offset from the others.</summary>
    public float offset = 0.5f;
    /// <summary>Whether animals stay forever.</summary>
    public bool isResident;
    public bool bornAtGround = true;

    readonly List<TerrainAnimal> _animals = [];
    Action<TerrainAnimal>? _endCallback;
    BoxCollider? _collider;
    int _maxCount;
    float _cooldown;

    /// <summary>Half the longer horizontal side of the box collider, without any scale.</summary>
    public float Radius
    {
        get
        {
            Vector3 size = (_collider != null ? _collider : _collider = GetComponent<BoxCollider>()!).size;
            return MathF.Max(size.x, size.z) * 0.5f;
        }
    }

    protected override void OnEnable()
    {
        if (content == null) content = transform;
        _endCallback ??= animal =>
        {
            _animals.Remove(animal);
            SceneObjectPool.Release(animal.sceneObject);
        };
        animalTemplates.RemoveAll(static template => template == null); // templates are null if their asset is missing
        for (int i = 0; i < animalTemplates.Count; i++) animalTemplates[i].index = i;
        float wanted = MathF.Ceiling(Radius * Radius * density);
        _maxCount = wanted is >= 2 and < int.MaxValue ? (int)wanted : 1;
        for (int i = 0; i < _maxCount && animalTemplates.Count > 0; i++) Spawn(isInit: true);
        _cooldown = spawnerInterval;
    }

    protected override void OnUpdate()
    {
        _animals.RemoveAll(static animal => animal == null); // other code may have destroyed animals
        foreach (TerrainAnimal animal in _animals)
            if (animal.isIdle) animal.Play(_endCallback, isInit: true, isResident); // restarts an animal that was inactive
        if (animalTemplates.Count == 0 || _animals.Count >= _maxCount || (_cooldown -= Time.deltaTime) > 0) return;
        _cooldown = spawnerInterval;
        Spawn(isInit: false);
    }

    void Spawn(bool isInit)
    {
        if (!TryGetSpawnPosition(out Vector3 position)) return;
        TerrainAnimal template = animalTemplates[MainRandom.Range(0, animalTemplates.Count)];
        Quaternion rotation = Quaternion.Euler(0, MainRandom.Range(0, 360), 0);
        SceneObject made = SceneObjectPool.AllocInactive(template.sceneObject, content);
        made.transform.SetPositionAndRotation(position, rotation);
        made.SetActive(true);
        TerrainAnimal animal = made.GetComponent<TerrainAnimal>()!;
        _animals.Add(animal);
        animal.Play(_endCallback, isInit, isResident);
    }

    /// <summary>
    /// Finds a random free position. Returns false if all tries fail. The spawner then tries again after the next interval.
    /// </summary>
    bool TryGetSpawnPosition(out Vector3 position)
    {
        for (int i = 0; i < TRIES; i++)
        {
            position = transform.position + (MainRandom.InDisc() * Radius).xz();
            if (Framework.Nav.HasObstacle(position.xz()) || !IsFree(position.xz())) continue;
            if (bornAtGround && Framework.DefaultEntities.HasSingleton<TerrainAltitude>())
                position.y = Framework.Get<TerrainAltitudeSystem>().SampleAltitude(position.xz());
            return true;
        }
        position = default;
        return false;
    }

    bool IsFree(Vector2 position)
    {
        float apart = offset + 1;
        foreach (TerrainAnimal animal in _animals)
            if (animal != null && (animal.transform.position.xz() - position).sqrMagnitude < apart * apart) return false;
        return true;
    }

    /// <summary>Returns the animals to the pool together with this object.</summary>
    public void OnRecycle()
    {
        if (!Framework.Active) return;
        foreach (TerrainAnimal animal in _animals)
            if (animal != null) SceneObjectPool.Release(animal.sceneObject);
        _animals.Clear();
    }

    protected override void OnDisable()
    {
        foreach (TerrainAnimal animal in _animals)
            if (animal != null) Destroy(animal.sceneObject);
        _animals.Clear();
    }
}
