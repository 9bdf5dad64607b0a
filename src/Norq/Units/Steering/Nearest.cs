namespace Norq;

/// <summary>Keeps the nearest few of all added ids, sorted by distance. Equally near ones keep their order.</summary>
unsafe struct Nearest(float range, int capacity)
{
    public const int MOST = 8;

    /// <summary>Squared distance within which another id can still be added.</summary>
    public float rangeSq = range * range;
    public int count;
    public fixed int ids[MOST];
    fixed float _distances[MOST];

    public void Add(float distanceSq, int id)
    {
        if (!(distanceSq < rangeSq)) return;
        int at = count < capacity ? count++ : capacity - 1;
        for (; at > 0 && _distances[at - 1] > distanceSq; at--)
        {
            _distances[at] = _distances[at - 1];
            ids[at] = ids[at - 1];
        }
        _distances[at] = distanceSq;
        ids[at] = id;
        if (count == capacity) rangeSq = _distances[capacity - 1];
    }
}
