namespace Norq;

/// <summary>Which regions have an outline: none, those with a mark, all.</summary>
public enum WonderChunkContourMode
{
    NONE, MARK, ALL,
}
