using Engine.Entities;

namespace Norq;

/// <summary>The outlines of the regions around wonders.</summary>
public sealed partial class WonderChunkContourSystem : GameSystem;
