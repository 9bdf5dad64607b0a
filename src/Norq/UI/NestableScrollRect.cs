using Engine;
using Engine.UI;

namespace Norq.UI;

/// <summary>Leaves drags across its own way to the view around it.</summary>
[Stored]
public sealed partial class NestableScrollRect : ScrollRect;
