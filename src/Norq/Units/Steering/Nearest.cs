namespace Norq;

/// <summary>The nearest few of all that are added, in order. Equally near ones stay as they came.</summary>
unsafe struct Nearest(float range, int capacity)
{
    public const int MOST = 8;

    /// <summary>The square of the distance within which there is still room for another one.</summary>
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
