namespace Norq;

/// <summary>
/// Collects the nearest ids up to a capacity, sorted by distance. Equally near ids stay in the order in which they were added.
/// </summary>
unsafe struct Nearest(float range, int capacity)
{
    public const int MAX_COUNT = 8;

    /// <summary>Squared search range; ids that are farther away aren't added. The range shrinks once the capacity is reached.</summary>
    public float rangeSq = range * range;
    public int count;
    public fixed int ids[MAX_COUNT];
    fixed float _distances[MAX_COUNT];

    public void Add(float distanceSq, int id)
    {
        if (!(distanceSq < rangeSq)) return;
        int index = count < capacity ? count++ : capacity - 1;
        for (; index > 0 && _distances[index - 1] > distanceSq; index--)
        {
            _distances[index] = _distances[index - 1];
            ids[index] = ids[index - 1];
        }
        _distances[index] = distanceSq;
        ids[index] = id;
        if (count == capacity) rangeSq = _distances[capacity - 1];
    }
}
