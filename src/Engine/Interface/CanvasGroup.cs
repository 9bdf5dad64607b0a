using System.Collections.Generic;
using Engine.UI;

namespace Engine;

/// <summary>Fades everything below it, and can disable its input.</summary>
[Stored]
public sealed partial class CanvasGroup : Behaviour, IRaycastFilter
{
    [Stored] float _alpha = 1;
    [Stored] bool _interactable = true, _blocksRaycasts = true, _ignoreParentGroups;
    bool _isOn;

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

    /// <summary>Whether widgets below accept input.</summary>
    public bool interactable
    {
        get => _interactable;
        set
        {
            _interactable = value;
            TellWidgets();
        }
    }

    /// <summary>Whether pointers can hit the graphics below.</summary>
    public bool blocksRaycasts { get => _blocksRaycasts; set => _blocksRaycasts = value; }

    /// <summary>Whether groups further up don't apply to this object and everything below it.</summary>
    public bool ignoreParentGroups
    {
        get => _ignoreParentGroups;
        set
        {
            _ignoreParentGroups = value;
            Fade(transform);
            TellWidgets();
        }
    }

    public bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) => _blocksRaycasts;

    /// <summary>Whether all groups that apply to an object accept input.</summary>
    internal static bool IsInteractable(Transform place)
    {
        for (Transform? t = place; t is not null; t = t.parentOrNull)
            if (On(t) is { } group)
            {
                if (!group._interactable) return false;
                if (group._ignoreParentGroups) return true;
            }
        return true;
    }

    /// <summary>Updates the fade of all graphics on the object and below it, whichever canvas draws them.</summary>
    internal static void Fade(Transform place)
    {
        float alpha = 1;
        for (Transform? t = place.parentOrNull; t is not null; t = t.parentOrNull)
            if (On(t) is { } group)
            {
                alpha *= group._alpha;
                if (group._ignoreParentGroups) break;
            }
        Fade(place, alpha);
    }

    static void Fade(Transform place, float alpha)
    {
        if (!place.owner.isActive) return;
        if (On(place) is { } group) alpha = (group._ignoreParentGroups ? 1 : alpha) * group._alpha;
        foreach (Component component in place.owner.Components)
            if (component is Graphic graphic) graphic.fade = alpha;
        for (int i = 0; i < place.childCount; i++) Fade(place.ChildAt(i), alpha);
    }

    static CanvasGroup? On(Transform place)
    {
        foreach (Component component in place.owner.Components)
            if (component is CanvasGroup { _isOn: true } group) return group;
        return null;
    }

    protected override void OnEnable() => Switch(true);
    protected override void OnDisable() => Switch(false);

    void Switch(bool isOn)
    {
        _isOn = isOn;
        Fade(transform);
        TellWidgets();
    }

    void TellWidgets() => TellWidgets(transform);

    /// <summary>Updates all widgets on the object and below it, because other groups may apply to them now.</summary>
    internal static void TellWidgets(Transform place)
    {
        List<Selectable> widgets = Scratch<Selectable>.Rent();
        place.GetComponentsInChildren(true, widgets);
        for (int i = 0; i < widgets.Count; i++) widgets[i].ShowState();
        Scratch<Selectable>.Return(widgets);
    }
}
