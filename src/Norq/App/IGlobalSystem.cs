using System.Collections;
using System.Linq;

namespace Norq;

/// <summary>A service that exists from the start of the program to its end. See <see cref="Globals"/>.</summary>
public interface IGlobalSystem
{
    void OnInitialize() { }

    /// <summary>Called before each run of the scripts, to remove what the previous run left. May take many frames.</summary>
    IEnumerator OnReset() => Enumerable.Empty<object>().GetEnumerator();

    void OnRevoke() { }
}
