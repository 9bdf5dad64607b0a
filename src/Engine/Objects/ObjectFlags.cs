using System;

namespace Engine;

/// <summary>How tools, copies of what it is in and the unloading of unused assets treat an object.</summary>
[Flags]
public enum ObjectFlags { None = 0, NotSaved = 1, NotEditable = 2, KeptWhenUnused = 4 }
