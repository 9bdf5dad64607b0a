using System.Collections.Generic;
using Engine.UI;

namespace Engine;

/// <summary>Fades the graphics on its object and below it, and can disable input there.</summary>
[Stored]
public sealed partial class CanvasGroup : Behaviour, IRaycastFilter
{
    [Stored] float _alpha = 1;
    [Stored] bool _interactable = true, _blocksRaycasts = true, _ignoreParentGroups;
    bool _isApplied;

    public float alpha
    {
        get => _alpha;
        set
        {
            if (_alpha == value) return;
            _alpha = value;
            Fade(transform);
        }
    }

    /// <summary>Whether the group allows widgets on the object and below it to accept input.</summary>
    public bool interactable
    {
        get => _interactable;
        set
        {
            _interactable = value;
            UpdateWidgets();
        }
    }

    /// <summary>Whether the group allows pointers to hit the graphics on the object and below it.</summary>
    public bool blocksRaycasts { get => _blocksRaycasts; set => _blocksRaycasts = value; }

    /// <summary>Whether this object and everything below it ignore the canvas groups further up.</summary>
    public bool ignoreParentGroups
    {
        get => _ignoreParentGroups;
        set
        {
            _ignoreParentGroups = value;
            Fade(transform);
            UpdateWidgets();
        }
    }

    public bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) => _blocksRaycasts;

    /// <summary>Whether all groups that apply to an object accept input.</summary>
    internal static bool IsInteractable(Transform target)
    {
        for (Transform? t = target; t is not null; t = t.parentOrNull)
            if (FindOn(t) is { } group)
            {
                if (!group._interactable) return false;
                if (group._ignoreParentGroups) return true;
            }
        return true;
    }

    /// <summary>Updates the fade of graphics on the object and its active descendants, whichever canvas draws them.</summary>
    internal static void Fade(Transform target)
    {
        float alpha = 1;
        for (Transform? t = target.parentOrNull; t is not null; t = t.parentOrNull)
            if (FindOn(t) is { } group)
            {
                alpha *= group._alpha;
                if (group._ignoreParentGroups) break;
            }
        Fade(target, alpha);
    }

    static void Fade(Transform target, float alpha)
    {
        if (!target.owner.isActive) return;
        if (FindOn(target) is { } group) alpha = (group._ignoreParentGroups ? 1 : alpha) * group._alpha;
        foreach (Component component in target.owner.Components)
            if (component is Graphic graphic) graphic.fade = alpha;
        for (int i = 0; i < target.childCount; i++) Fade(target.ChildAt(i), alpha);
    }

    static CanvasGroup? FindOn(Transform target)
    {
        foreach (Component component in target.owner.Components)
            if (component is CanvasGroup { _isApplied: true } group) return group;
        return null;
    }

    protected override void OnEnable() => SetApplied(true);
    protected override void OnDisable() => SetApplied(false);

    void SetApplied(bool isApplied)
    {
        _isApplied = isApplied;
        Fade(transform);
        UpdateWidgets();
    }

    void UpdateWidgets() => UpdateWidgets(transform);

    /// <summary>
    /// Updates the appearance of all widgets on an object and below it.
    /// Called when the canvas groups that apply to these widgets may have changed.
    /// </summary>
    internal static void UpdateWidgets(Transform target)
    {
        List<Selectable> widgets = Scratch<Selectable>.Rent();
        target.GetComponentsInChildren(true, widgets);
        for (int i = 0; i < widgets.Count; i++) widgets[i].ShowState();
        Scratch<Selectable>.Return(widgets);
    }
}
