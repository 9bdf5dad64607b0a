using Engine.EventSystems;

namespace Engine.UI;

public enum SelectableTransition { None, Color, Sprite }

/// <summary>A widget's colour in each of its states. The graphic's own colour is multiplied by it.</summary>
[Stored]
public partial struct StateColors
{
    public Color normal, highlighted, pressed, selected, disabled;
    public float fadeSeconds;

    /// <summary>Darkens hovered and pressed widgets, and makes widgets translucent while they aren't interactable.</summary>
    public static readonly StateColors STANDARD = new()
    {
        normal = Color.white, highlighted = new Color(0.95f, 0.95f, 0.95f), pressed = new Color(0.82f, 0.82f, 0.82f),
        selected = Color.white, disabled = new Color(0.8f, 0.8f, 0.8f, 0.5f),
        fadeSeconds = 0.15f,
    };
}

/// <summary>Sprites that a widget's image shows in different states; null for the image's own sprite.</summary>
[Stored]
public partial struct StateSprites
{
    public Sprite? highlighted, pressed, selected, disabled;
}

/// <summary>
/// A base for widgets that react to pointers. Can change the widget's colour or sprite while it is hovered, pressed, selected or not
/// interactable.
/// </summary>
[Stored]
public partial class Selectable : InterfaceBehaviour,
    IPointerOverHandler, IPointerAwayHandler, IPointerDownHandler, IPointerUpHandler, ISelectedHandler, IUnselectedHandler
{
    [Stored] bool _interactable = true;
    [Stored] SelectableTransition _transition = SelectableTransition.Color;
    [Stored] Graphic? _face;
    [Stored] StateColors _colors = StateColors.STANDARD;
    [Stored] StateSprites _sprites;

    bool _isHovered, _isPressed, _isSelected;

    /// <summary>Whether the widget itself allows input; see also <see cref="IsInteractable"/>.</summary>
    public bool interactable
    {
        get => _interactable;
        set
        {
            if (Change(ref _interactable, value)) ShowState();
        }
    }

    /// <summary>The graphic that shows the state; by default the one on the same object.</summary>
    public Graphic? face { get => _face == null ? GetComponent<Graphic>() : _face; set => SetAndShow(ref _face, value); }
    public SelectableTransition transition { get => _transition; set => SetAndShow(ref _transition, value); }
    public StateColors colors { get => _colors; set => SetAndShow(ref _colors, value); }
    public StateSprites sprites { get => _sprites; set => SetAndShow(ref _sprites, value); }

    /// <summary>Whether the widget accepts input now: it is active, enabled and interactable, and no canvas group disables it.</summary>
    public bool IsInteractable() => _interactable && isActiveAndEnabled && CanvasGroup.IsInteractable(transform);

    public virtual void OnPointerOver(PointerEventData eventData) => SetAndShow(ref _isHovered, true);
    public virtual void OnPointerAway(PointerEventData eventData) => SetAndShow(ref _isHovered, false);
    public virtual void OnPointerUp(PointerEventData eventData) => SetAndShow(ref _isPressed, false);
    public virtual void OnSelected() => SetAndShow(ref _isSelected, true);
    public virtual void OnUnselected() => SetAndShow(ref _isSelected, false);

    public virtual void OnPointerDown(PointerEventData eventData)
    {
        if (!IsInteractable()) return;
        SetAndShow(ref _isPressed, true); // before the selection changes, because that may disable the widget
        if (EventSystem.current is { } system) system.SetSelectedObject(sceneObject);
    }

    protected override void OnEnable() => ShowState(isInstant: true);

    protected override void OnDisable()
    {
        _isHovered = _isPressed = _isSelected = false;
        if (_transition == SelectableTransition.Color) TintFade.Start(face, Color.white, 0);
        else if (_transition == SelectableTransition.Sprite && face is Image image) image.shownSprite = null;
    }

    internal void ShowState(bool isInstant = false)
    {
        if (!isActiveAndEnabled || _transition == SelectableTransition.None || face is not { } target) return;
        bool isInteractable = IsInteractable();
        if (_transition == SelectableTransition.Color)
        {
            Color color = !isInteractable ? _colors.disabled
                : _isPressed ? _colors.pressed
                : _isHovered ? _colors.highlighted
                : _isSelected ? _colors.selected
                : _colors.normal;
            TintFade.Start(target, color, isInstant ? 0 : _colors.fadeSeconds);
        }
        else if (target is Image image)
            image.shownSprite = !isInteractable ? _sprites.disabled
                : _isPressed ? _sprites.pressed
                : _isHovered ? _sprites.highlighted
                : _isSelected ? _sprites.selected
                : null;
    }

    void SetAndShow<T>(ref T setting, T value)
    {
        setting = value;
        ShowState();
    }
}
