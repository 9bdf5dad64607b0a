using System;

namespace Engine;

/// <summary>
/// NotSaved: not stored or copied with its parent.
/// NotEditable: belongs to the program, so it isn't destroyed with the scripts' objects when the game restarts.
/// KeptWhenUnused: no effect.
/// </summary>
[Flags]
public enum ObjectFlags { None = 0, NotSaved = 1, NotEditable = 2, KeptWhenUnused = 4 }
