/*
 * Decides which components get OnStart, OnUpdate and OnLateUpdate in a frame, and in what order.
 * AddToUpdates appends a component to the lists its class needs and stores the indices in the
 * component, so that EnableUpdates and RemoveFromUpdates can go straight to its slots. UpdateAll
 * finishes s_firstUpdates before it begins s_updates; UpdateAllLate runs the late list. A removal
 * only blanks a slot, and Compact closes the blanks before a later run and writes the new indices
 * back.
 */
using System;

namespace Engine;

public abstract partial class Component
{
    // Each list contains components in the order of their creation. Disabled components keep their position.
    static readonly UpdateList s_firstUpdates = new(isLate: false), s_updates = new(isLate: false), s_lateUpdates = new(isLate: true);

    int _updateIndex = -1, _lateUpdateIndex = -1;

    internal static void UpdateAll()
    {
        // Each list fixes its end when its own Run begins. A component that joins s_updates during
        // the first run, and is enabled by then, is still updated in this frame.
        s_firstUpdates.Run();
        s_updates.Run();
    }

    internal static void UpdateAllLate() => s_lateUpdates.Run();

    /// <summary>Empties the update lists, which may still contain components after all scenes were closed.</summary>
    internal static void ResetUpdates()
    {
        s_firstUpdates.Clear();
        s_updates.Clear();
        s_lateUpdates.Clear();
    }

    UpdateList Updates => _type.updatesFirst ? s_firstUpdates : s_updates;

    void AddToUpdates()
    {
        if (_type.updates || _type.starts) _updateIndex = Updates.Add(this);
        else _hasStarted = true;
        if (_type.updatesLate) _lateUpdateIndex = s_lateUpdates.Add(this);
    }

    void EnableUpdates(bool isEnabled)
    {
        if (_updateIndex >= 0) Updates.Switch(_updateIndex, isEnabled);
        if (_lateUpdateIndex >= 0) s_lateUpdates.Switch(_lateUpdateIndex, isEnabled);
    }

    void RemoveFromUpdates()
    {
        if (_updateIndex >= 0) Updates.Remove(_updateIndex);
        if (_lateUpdateIndex >= 0) s_lateUpdates.Remove(_lateUpdateIndex);
        _updateIndex = _lateUpdateIndex = -1;
    }

    void Start()
    {
        // Set before OnStart is called, so that a failure there doesn't make it run again.
        _hasStarted = true;
        // Without OnUpdate, the component was listed only for its OnStart. It gives up its slot
        // first, so that RemoveFromUpdates skips it if OnStart leads there.
        if (!_type.updates)
        {
            Updates.Remove(_updateIndex);
            _updateIndex = -1;
        }
        CallGuarded(this, static component => component.OnStart());
    }

    /// <summary>Components to update, in order of creation.</summary>
    sealed class UpdateList(bool isLate)
    {
        Component?[] _items = new Component?[64];
        bool[] _isEnabled = new bool[64];
        int _count, _removedCount;

        public int Add(Component component)
        {
            // The arrays may be replaced while Run is under way, so Update and UpdateLate must
            // read the fields anew for each index.
            if (_count == _items.Length)
            {
                Array.Resize(ref _items, _count * 2);
                Array.Resize(ref _isEnabled, _count * 2);
            }
            _items[_count] = component;
            return _count++;
        }

        public void Switch(int index, bool isEnabled) => _isEnabled[index] = isEnabled;

        /// <summary>
        /// _count stays, so later components keep their indices. Both entries are cleared together,
        /// as an enabled slot is expected to hold a component.
        /// </summary>
        public void Remove(int index)
        {
            _items[index] = null;
            _isEnabled[index] = false;
            _removedCount++;
        }

        /// <summary>
        /// Updates all enabled components. Components that are added to this list meanwhile are first updated in the next frame.
        /// </summary>
        public void Run()
        {
            // Both limits must be passed: 60 blanks among 80 slots stay, 70 among 120 are closed.
            if (_removedCount > 64 && _removedCount > _count / 2) Compact();
            int index = 0, end = _count;
            while (index < end)
            {
                try
                {
                    if (isLate) UpdateLate(ref index, end);
                    else Update(ref index, end);
                }
                catch (Exception exception)
                {
                    if (_items[index] is { } component) component.Report(exception);
                    else Log.Exception("Component", exception); // the component was destroyed by this call, so its name is unknown
                    // Without this step, the loop would call the failing component again and
                    // again.
                    index++;
                }
            }
        }

        void Update(ref int index, int end)
        {
            for (; index < end; index++)
            {
                if (!_isEnabled[index]) continue;
                Component component = _items[index]!;
                if (!component._hasStarted)
                {
                    component.Start();
                    if (!_isEnabled[index]) continue;
                }
                component.OnUpdate();
            }
        }

        void UpdateLate(ref int index, int end)
        {
            // A component created after its list has run in this frame hasn't had OnStart yet, so
            // its late update waits, too.
            for (; index < end; index++)
                if (_isEnabled[index] && _items[index]!._hasStarted) _items[index]!.OnLateUpdate();
        }

        public void Clear()
        {
            Array.Clear(_items);
            Array.Clear(_isEnabled);
            _count = _removedCount = 0;
        }

        void Compact()
        {
            int count = 0;
            for (int i = 0; i < _count; i++)
            {
                Component? component = _items[i];
                if (component is null) continue;
                _items[count] = component;
                _isEnabled[count] = _isEnabled[i];
                if (isLate) component._lateUpdateIndex = count;
                else component._updateIndex = count;
                count++;
            }
            // Drops the leftover references behind the new end and turns those slots off, so that
            // the next Add there starts disabled.
            Array.Clear(_items, count, _count - count);
            Array.Clear(_isEnabled, count, _count - count);
            _count = count;
            _removedCount = 0;
        }
    }
}
