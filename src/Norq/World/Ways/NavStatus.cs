namespace Norq;

/// <summary>How far a question for a way has got.</summary>
public enum NavStatus
{
    INVALID, PENDING, PARTIAL, COMPLETE,
}
