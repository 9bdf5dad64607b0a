namespace Engine;

/// <summary>A component that lies above those that came before it, where nothing else tells which one does.</summary>
public interface IStacked
{
    /// <summary>It is off, and shall lie on top when it comes again, as if it were new.</summary>
    void Renew();
}
