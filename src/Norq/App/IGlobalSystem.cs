using System.Collections;
using System.Linq;

namespace Norq;

/// <summary>A service that exists from the start of the program to its end. See <see cref="Globals"/>.</summary>
public interface IGlobalSystem
{
    void OnInitialize() { }

    /// <summary>Called when the scripts are reset, to remove what they have left. May take many frames.</summary>
    IEnumerator OnReset() => Enumerable.Empty<object>().GetEnumerator();

    void OnRevoke() { }
}
