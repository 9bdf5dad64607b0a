using System.Collections;
using System.Linq;

namespace Norq;

/// <summary>A service that lives from the start of the program to its end. See <see cref="Globals"/>.</summary>
public interface IGlobalSystem
{
    void OnInitialize() { }

    /// <summary>Before each run of the scripts: forgets what the last run left. It may take many frames.</summary>
    IEnumerator OnReset() => Enumerable.Empty<object>().GetEnumerator();

    void OnRevoke() { }
}
