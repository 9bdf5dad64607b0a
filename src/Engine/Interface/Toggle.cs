using Engine.Events;
using Engine.EventSystems;

namespace Engine.UI;

[Stored]
public sealed partial class ToggleEvent : EngineEvent<bool>;

/// <summary>A widget that is on or off, and switches when it is clicked.</summary>
[Stored]
public partial class Toggle : Selectable, IPointerClickHandler, IAnimated, IStoredHooks
{
    const float FADE_SECONDS = 0.15f;

    [Stored(isQuiet = true)] bool _isOn;
    /// <summary>The mark, which shows whether the toggle is on.</summary>
    [Stored] Graphic? _graphic;
    [Stored] ToggleGroup? _group;
    [Stored] ToggleEvent? _onValueChanged = new();

    /// <summary>
    /// Value of <see cref="ToggleGroup.choiceCount"/> when this toggle was last chosen in a group; 0 if that hasn't happened since loading.
    /// </summary>
    internal int lastChoice { get; private set; }

    public ToggleEvent? onValueChanged { get => _onValueChanged; set => _onValueChanged = value; }

    public bool isOn { get => _isOn; set => Set(value, notifies: true); }
    public void SetIsOnWithoutNotify(bool value) => Set(value, notifies: false);

    public Graphic? graphic
    {
        get => _graphic == null ? null : _graphic;
        set
        {
            _graphic = value;
            ShowMark(0);
        }
    }

    /// <summary>Null if the toggle isn't in a group.</summary>
    public ToggleGroup? group
    {
        get => _group == null ? null : _group;
        set
        {
            group?.Leave(this);
            _group = value;
            if (isActiveAndEnabled) group?.Join(this);
        }
    }

    public virtual void OnPointerClick(PointerEventData eventData)
    {
        if (IsInteractable()) isOn = !isOn;
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        group?.Join(this);
        ShowMark(0);
    }

    protected override void OnDisable()
    {
        group?.Leave(this);
        base.OnDisable();
    }

    void IAnimated.OnAnimated() => ShowMark(0);

    void Set(bool value, bool notifies)
    {
        bool isChange = _isOn != value;
        if (value && group is { } currentGroup)
        {
            // Several disabled toggles of a group can be on, but normally only the last chosen one stays on when they are enabled.
            // Choosing another toggle therefore counts as a change even if it was already on.
            isChange |= !isActiveAndEnabled && lastChoice < currentGroup.choiceCount;
            lastChoice = ++currentGroup.choiceCount;
        }
        if (!isChange) return;
        if (!value && isActiveAndEnabled && group is { allowsNone: false } strictGroup && strictGroup.IsLast(this)) return;
        _isOn = value;
        ShowMark(FADE_SECONDS);
        if (value && isActiveAndEnabled) group?.SwitchOthersOff(this, notifies);
        if (notifies && _isOn == value) _onValueChanged?.Invoke(value); // another toggle's listener may have changed it back
    }

    /// <summary>
    /// Shows or hides the mark. Needed for toggles that are disabled when they are loaded, because OnEnable isn't called for them.
    /// </summary>
    void IStoredHooks.AfterLoad() => ShowMark(0);

    void ShowMark(float seconds) => TintFade.Start(graphic, new Color(1, 1, 1, _isOn ? 1 : 0), isActiveAndEnabled ? seconds : 0);
}
