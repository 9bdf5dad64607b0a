using Engine;
using Engine.UI;
using Norq.Localization;

namespace Norq;

/// <summary>Sets the image on the same object to the sprite for the player's language.</summary>
[Stored]
public sealed partial class LocalizationSprite : Behaviour
{
    [Stored]
    public partial struct LocalizeSprite
    {
        /// <summary>In lower case, as in "pt-br".</summary>
        public string Locale;
        public Sprite? Sprite;
    }

    public LocalizeSprite[] items = [];

    protected override void OnEnable()
    {
        if (GetComponent<Image>() is not { } image) return;
        foreach (LocalizeSprite item in items)
        {
            if (item.Locale != LocalizationSystem.Instance.GetLocale()) continue;
            image.sprite = item.Sprite;
            return;
        }
    }
}
