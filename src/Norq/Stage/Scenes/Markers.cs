using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Takes itself away when it is made.</summary>
[Stored]
public sealed partial class HideOnAwake : Component
{
    protected override void OnCreate() => sceneObject.SetActive(false);
}

/// <summary>The same; authors still see it.</summary>
[Stored]
public sealed partial class HideOnPlaying : Component
{
    protected override void OnCreate() => sceneObject.SetActive(false);
}

/// <summary>Stands where its parent stands, wherever its author has put it.</summary>
[Stored]
public sealed partial class ResetPositionOnAwake : Component
{
    protected override void OnCreate() => transform.localPosition = default;
}

// What an export does with an object; nothing here.
[Stored] public sealed partial class HideOnExport : Component;
[Stored] public sealed partial class RemoveOnExport : Component;
[Stored] public sealed partial class SetActiveOnExport : Component;

// Nobody reads these while the game runs.
[Stored] public sealed partial class DontCheckUIRaycast : Component;
[Stored] public sealed partial class CameraTemplateTools : Component;
[Stored] public sealed partial class TemplatePlaceholder : Component;
[Stored] public sealed partial class GizmosVisualiers : Component;

[Stored]
public sealed partial class LuaBinder : Component
{
    public string ModulePath = "";
}

[Stored]
public sealed partial class PerformanceProfilerButton : Component
{
    public static readonly Color DISABLED = new(0.31f, 0.31f, 0.31f, 1), ENABLED = new(0.44f, 0.44f, 0.44f, 1);

    public Button? ProfileButton;
}

/// <summary>For authors: the number is a layer.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class LayerAttribute : Attribute;

/// <summary>For authors: seen, not set.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ReadonlyFieldAttribute : Attribute;
