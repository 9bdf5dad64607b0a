using System.Collections;
using Engine;

namespace Norq;

public partial class Framework
{
    /// <summary>Leads from the first frame to the hand-over to the entry script.</summary>
    public sealed partial class Prelude : Component
    {
        /// <param name="entrance">The entry script; none when somebody else takes over.</param>
        public IEnumerator Run(string? entrance, PreludeCanvas screen, bool needRepair)
        {
            yield break;
        }

        public void Dispose() { }
    }
}
