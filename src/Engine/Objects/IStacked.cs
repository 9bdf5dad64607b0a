namespace Engine;

/// <summary>A component that lies above those that came before it, where nothing else tells which one does.</summary>
public interface IStacked
{
    /// <summary>Higher than those of all that came before; 0 until it has come.</summary>
    int age { get; }

    /// <summary>It lies on top again, as if it had just come.</summary>
    void Renew();
}
