using System;
using Engine;

namespace Norq;

public partial class Framework
{
    /// <summary>What the player sees while the game starts.</summary>
    public sealed partial class PreludeCanvas : Component
    {
        public void UpdateLocaleText() { }

        /// <summary>An alert with a button for each action.</summary>
        public void ShowAlert(string title, string content, Action? confirm, Action? cancel) => Log.Warning("Prelude", $"{title}: {content}");
    }
}
