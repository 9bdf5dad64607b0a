using System.Collections;
using System.Collections.Generic;

namespace Engine;

public abstract partial class Component
{
    /// <summary>Those that run, and some that are done.</summary>
    internal List<Routine>? routines;

    /// <summary>Runs a sequence at once up to where it first waits, then on in later frames, also while the component is switched off. It ends with the component.</summary>
    public Routine StartRoutine(IEnumerator sequence)
    {
        CheckAlive();
        return new Routine(this, sequence);
    }

    public void StopRoutine(Routine? routine) => routine?.Stop();

    public void StopAllRoutines()
    {
        for (int i = 0; i < routines?.Count; i++) routines[i].Stop();
    }
}
