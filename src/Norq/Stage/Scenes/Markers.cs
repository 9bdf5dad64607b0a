using System;
using Engine;
using Engine.UI;

namespace Norq;

/// <summary>Deactivates its object when the object first becomes active.</summary>
[Stored]
public sealed partial class HideOnAwake : Component
{
    protected override void OnCreate() => sceneObject.SetActive(false);
}

/// <summary>Does the same as <see cref="HideOnAwake"/>, but authoring tools still show the object.</summary>
[Stored]
public sealed partial class HideOnPlaying : Component
{
    protected override void OnCreate() => sceneObject.SetActive(false);
}

/// <summary>Moves its object to the position of its parent when the object first becomes active.</summary>
[Stored]
public sealed partial class ResetPositionOnAwake : Component
{
    protected override void OnCreate() => transform.localPosition = default;
}

// Instructions for the exporter. They do nothing at runtime.
[Stored] public sealed partial class HideOnExport : Component;
[Stored] public sealed partial class RemoveOnExport : Component;
[Stored] public sealed partial class SetActiveOnExport : Component;

// Not used at runtime.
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

/// <summary>Tells authoring tools that the field contains the number of a layer.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class LayerAttribute : Attribute;

/// <summary>Tells authoring tools to show the field as read-only.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ReadonlyFieldAttribute : Attribute;
