using Engine;

namespace Norq;

public partial class Framework
{
    /// <summary>What the player sees while the game starts.</summary>
    public sealed partial class PreludeCanvas : Component
    {
        public void UpdateLocaleText() { }
    }
}
