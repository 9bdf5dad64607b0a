namespace Engine;

/// <summary>A machine of states with a clip each.</summary>
[Stored]
public partial class RuntimeAnimatorController : DataAsset;
