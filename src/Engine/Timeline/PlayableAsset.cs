namespace Engine.Playables;

/// <summary>What a director can play.</summary>
[Stored]
public abstract partial class PlayableAsset : DataAsset
{
    /// <summary>In seconds.</summary>
    public virtual double duration => 0;
}
