/*
 * Calls OnStart, OnUpdate and OnLateUpdate on the components whose classes override them. Enlist
 * gives a component a place in a list, SwitchSteps turns that place on or off and Delist empties
 * it; the component remembers its places, so none of them has to search. UpdateAll walks s_first
 * and then s_updates, with OnStart right before a component's first OnUpdate, and UpdateAllLate
 * walks the third list. Emptied places stay as gaps until the start of a later Run, so that places
 * don't shift during a walk.
 */
using System;

namespace Engine;

public abstract partial class Component
{
    // Components get their index when they are created and keep their order from then on, also while they are disabled.
    static readonly StepList s_first = new(isLate: false), s_updates = new(isLate: false), s_lateUpdates = new(isLate: true);

    /// <summary>
    /// -1 means that the component has no place in that list. Compact rewrites the places of
    /// components it moves.
    /// </summary>
    int _updatePlace = -1, _latePlace = -1;

    internal static void UpdateAll()
    {
        s_first.Run();
        s_updates.Run();
    }

    internal static void UpdateAllLate() => s_lateUpdates.Run();

    /// <summary>Removes components that are left after all scenes were closed.</summary>
    internal static void ResetSteps()
    {
        s_first.Clear();
        s_updates.Clear();
        s_lateUpdates.Clear();
    }

    StepList Updates => _type.updatesFirst ? s_first : s_updates;

    void Enlist()
    {
        // A class with only OnStart is listed too, until Start has run. With neither method there
        // is nothing to wait for, so the component counts as started and UpdateLate accepts it at
        // once.
        if (_type.updates || _type.starts) _updatePlace = Updates.Add(this);
        else _hasStarted = true;
        if (_type.updatesLate) _latePlace = s_lateUpdates.Add(this);
    }

    void SwitchSteps(bool isOn)
    {
        if (_updatePlace >= 0) Updates.Switch(_updatePlace, isOn);
        if (_latePlace >= 0) s_lateUpdates.Switch(_latePlace, isOn);
    }

    void Delist()
    {
        if (_updatePlace >= 0) Updates.Remove(_updatePlace);
        if (_latePlace >= 0) s_lateUpdates.Remove(_latePlace);
        _updatePlace = _latePlace = -1;
    }

    void Start()
    {
        _hasStarted = true;
        // Done before OnStart, so that a Delist from within it finds -1 and doesn't count the same
        // gap twice.
        if (!_type.updates)
        {
            Updates.Remove(_updatePlace);
            _updatePlace = -1;
        }
        CallGuarded(this, static component => component.OnStart());
    }

    /// <summary>Components that are updated in every frame, in order of creation.</summary>
    sealed class StepList(bool isLate)
    {
        Component?[] _items = new Component?[64];
        bool[] _isOn = new bool[64];
        int _count, _gone;

        public int Add(Component component)
        {
            if (_count == _items.Length)
            {
                Array.Resize(ref _items, _count * 2);
                Array.Resize(ref _isOn, _count * 2);
            }
            // The new place is off until Switch turns it on.
            _items[_count] = component;
            return _count++;
        }

        public void Switch(int place, bool isOn) => _isOn[place] = isOn;

        public void Remove(int place)
        {
            _items[place] = null;
            _isOn[place] = false;
            _gone++;
        }

        /// <summary>Updates all enabled components. Those created meanwhile start in the next frame.</summary>
        public void Run()
        {
            // With 200 places, 101 gaps are closed but 100 aren't. This must come before the walk,
            // as it changes places and _count.
            if (_gone > 64 && _gone > _count / 2) Compact();
            int place = 0, end = _count;
            while (place < end)
            {
                // Passing place by reference lets the handler know which component threw. The walk
                // then resumes behind it.
                try
                {
                    if (isLate) UpdateLate(ref place, end);
                    else Update(ref place, end);
                }
                catch (Exception exception)
                {
                    if (_items[place] is { } component) component.Report(exception);
                    else Log.Exception("Component", exception); // the component has destroyed itself
                    place++;
                }
            }
        }

        void Update(ref int place, int end)
        {
            for (; place < end; place++)
            {
                if (!_isOn[place]) continue;
                Component component = _items[place]!;
                if (!component._hasStarted)
                {
                    component.Start();
                    // OnStart may have switched the component off, and Start has already removed
                    // one without OnUpdate.
                    if (!_isOn[place]) continue;
                }
                component.OnUpdate();
            }
        }

        void UpdateLate(ref int place, int end)
        {
            for (; place < end; place++)
                if (_isOn[place] && _items[place]!._hasStarted) _items[place]!.OnLateUpdate();
        }

        public void Clear()
        {
            Array.Clear(_items);
            Array.Clear(_isOn);
            _count = _gone = 0;
        }

        void Compact()
        {
            int count = 0;
            for (int i = 0; i < _count; i++)
            {
                Component? component = _items[i];
                if (component is null) continue;
                // Components only move down: A, gap, C becomes A, C, and C's place changes from 2
                // to 1.
                _items[count] = component;
                _isOn[count] = _isOn[i];
                if (isLate) component._latePlace = count;
                else component._updatePlace = count;
                count++;
            }
            Array.Clear(_items, count, _count - count);
            Array.Clear(_isOn, count, _count - count);
            _count = count;
            _gone = 0;
        }
    }
}
