using System.Collections;
using System.Linq;

namespace Norq;

/// <summary>A service that exists from the start of the program to its end. See <see cref="Globals"/>.</summary>
public interface IGlobalSystem
{
    void OnInitialize() { }

    /// <summary>Called before new scripts start, to clean up after the previous ones. May take several frames.</summary>
    IEnumerator OnReset() => Enumerable.Empty<object>().GetEnumerator();

    void OnRevoke() { }
}
