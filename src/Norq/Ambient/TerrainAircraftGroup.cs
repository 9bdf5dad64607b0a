using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.Entities;
using Norq.TerrainEditor;
using Norq.Utils;

namespace Norq;

/// <summary>Creates aircraft that follow the spline on the same object, fly between two positions, or don't move.</summary>
[Stored, Requires(typeof(SplineContainer)), Requires(typeof(BoxCollider)), Requires(typeof(TerrainSceneObject))]
public sealed partial class TerrainAircraftGroup : Behaviour
{
    [Stored]
    public partial class Aircraft
    {
        public UnitData? unitData;
        /// <summary>Minimum and maximum speed of an aircraft.</summary>
        public Vector2 speed;
        public Vector2Int count;
        /// <summary>Minimum and maximum pause at the ends of the path, in seconds. Not used if the aircraft fly in a loop.</summary>
        public Vector2 spawneCD;
    }

    public bool viewRoadRadius, playOnAwake = true;
    public TerrainAircraftUnit.MoveMode moveMode;
    /// <summary>
    /// Maximum random distance of aircraft from the path, or from this object if they don't move.
    /// Usually multiplied by this object's scale.
    /// </summary>
    public float roadRadius = 0.5f;
    public List<Aircraft> aircrafts = [];

    readonly List<Entity> _units = [];
    Blob<NativeSplineBlob> _splineBlob;
    Matrix4x4 _lastMatrix;

    /// <summary>Adds aircraft that fly back and forth between two positions.</summary>
    public void PlayWithLine(Vector3 start, Vector3 end)
    {
        if (start == end) return;
        foreach (Aircraft entry in aircrafts)
            for (int left = AuthoredCount.Limit(MainRandom.Range(entry.count.x, entry.count.y + 1), this); left > 0; left--)
                if (TryChoose(entry, out float speed, out float rest, out Vector2 offset))
                    _units.Add(TerrainAircraftUnit.CreateWithLine(entry.unitData, start, end, speed, rest, offset));
    }

    protected override void OnEnable()
    {
        if (!playOnAwake || !Framework.Active || GetComponent<SplineContainer>() is not { } container) return;
        _lastMatrix = transform.localToWorldMatrix;
        bool isStatic = moveMode == TerrainAircraftUnit.MoveMode.Static;
        // All splines of the container are joined into a single path, which is never closed.
        if (!isStatic)
            _splineBlob = NativeSplineBlob.CreateNativeSplineBlobAssetRef(
                [.. container.Splines.SelectMany(spline => spline.Knots)], closed: false, Matrix4x4.identity);
        foreach (Aircraft entry in aircrafts)
            for (int left = AuthoredCount.Limit(MainRandom.Range(entry.count.x, entry.count.y), this); left > 0; left--)
            {
                if (isStatic)
                {
                    Vector3 position = _lastMatrix.MultiplyPoint3x4((MainRandom.InDisc() * roadRadius).xz());
                    _units.Add(TerrainAircraftUnit.CreateWithIdle(entry.unitData, position, transform.rotation));
                }
                else if (TryChoose(entry, out float speed, out float rest, out Vector2 offset) && _splineBlob.Value.length > 0)
                    _units.Add(TerrainAircraftUnit.CreateWithSpline(
                        moveMode, entry.unitData, speed, rest, offset, _lastMatrix, _splineBlob));
            }
    }

    /// <summary>
    /// Chooses a random speed, pause between flights, and offset for an aircraft. Returns false if the speed isn't above 0.
    /// </summary>
    bool TryChoose(Aircraft entry, out float speed, out float rest, out Vector2 offset)
    {
        speed = MainRandom.Range(entry.speed.x, entry.speed.y);
        rest = MainRandom.Range(entry.spawneCD.x, entry.spawneCD.y);
        offset = MainRandom.InDisc() * roadRadius;
        return speed > 0;
    }

    /// <summary>When this object has moved, also moves the spline that its aircraft follow.</summary>
    protected override void OnUpdate()
    {
        if (_units.Count == 0 || transform.localToWorldMatrix == _lastMatrix) return;
        _lastMatrix = transform.localToWorldMatrix;
        foreach (Entity unit in _units)
            if (Framework.DefaultEntities.Has<TerrainAircraftUnit.AircraftInfo>(unit))
                Framework.DefaultEntities.Get<TerrainAircraftUnit.AircraftInfo>(unit).ltw = _lastMatrix;
    }

    protected override void OnDisable() => RemoveAll();

    /// <summary>Called when this component is destroyed. Removes aircraft that were added while the component was disabled.</summary>
    protected override void ForgetOthers()
    {
        base.ForgetOthers();
        RemoveAll();
    }

    void RemoveAll()
    {
        foreach (Entity unit in _units)
            if (Framework.Active && Framework.DefaultEntities.Exists(unit)) Framework.DefaultEntities.Destroy(unit);
        _units.Clear();
        _splineBlob.Dispose();
        _splineBlob = default;
    }
}
