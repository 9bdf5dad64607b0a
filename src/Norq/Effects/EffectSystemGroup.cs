using Engine.Entities;

namespace Norq;

/// <summary>Hits, shots and what is seen of them, once everybody stands where this frame has them.</summary>
[InGroup<SimulationGroup>, After<TransformGroup>]
public sealed class EffectSystemGroup : SystemGroup;
