using System.Collections;

namespace Engine;

public abstract partial class Component
{
    bool _hasRoutines;

    /// <summary>Runs a sequence at once up to where it first waits, then on in later frames, also while the component is switched off. It ends with the component.</summary>
    public Routine StartRoutine(IEnumerator sequence)
    {
        CheckAlive();
        _hasRoutines = true;
        return new Routine(this, sequence);
    }

    public void StopRoutine(Routine? routine) => routine?.Stop();

    public void StopAllRoutines()
    {
        if (_hasRoutines) Routine.StopAll(this);
    }
}
