using Engine;

namespace Norq;

/// <summary>What a unit sounds like.</summary>
[Stored]
public sealed partial class UnitAudioData : DataAsset
{
    [Stored]
    public partial struct Item
    {
        public UnitData.Animation animation;
        /// <summary>Heard with the animation, and where its blow lands.</summary>
        public AudioClip? clip, hit;
        public AudioMixerGroup? channel;
    }

    public Item[] items = [];
}
