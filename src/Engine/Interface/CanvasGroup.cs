using System.Collections.Generic;
using Engine.UI;

namespace Engine;

/// <summary>Fades everything below it and switches its input off.</summary>
[Stored]
public sealed partial class CanvasGroup : Behaviour, IRaycastFilter, IAnimated
{
    [Stored] float _alpha = 1;
    [Stored] bool _interactable = true, _blocksRaycasts = true, _ignoreParentGroups;

    public float alpha
    {
        get => _alpha;
        set
        {
            if (_alpha == value) return;
            _alpha = value;
            MarkStructure();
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

    /// <summary>Whether pointers can hit what is below.</summary>
    public bool blocksRaycasts { get => _blocksRaycasts; set => _blocksRaycasts = value; }

    /// <summary>Groups above don't count from here on down.</summary>
    public bool ignoreParentGroups
    {
        get => _ignoreParentGroups;
        set
        {
            _ignoreParentGroups = value;
            MarkStructure();
            TellWidgets();
        }
    }

    public bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera) => _blocksRaycasts;

    /// <summary>Whether all groups that count for an object accept input.</summary>
    internal static bool IsInteractable(Transform place)
    {
        for (Transform? t = place; t is not null; t = t.parentOrNull)
            foreach (Component component in t.owner.Components)
                if (component is CanvasGroup { isActiveAndEnabled: true } group)
                {
                    if (!group._interactable) return false;
                    if (group._ignoreParentGroups) return true;
                }
        return true;
    }

    protected override void OnEnable()
    {
        MarkStructure();
        TellWidgets();
    }

    protected override void OnDisable() => OnEnable();

    void IAnimated.OnAnimated() => MarkStructure();

    void MarkStructure() => Canvas.FindAbove(transform)?.MarkStructure();

    void TellWidgets()
    {
        List<Selectable> widgets = Scratch<Selectable>.Rent();
        GetComponentsInChildren(true, widgets);
        for (int i = 0; i < widgets.Count; i++) widgets[i].ShowState();
        Scratch<Selectable>.Return(widgets);
    }
}
