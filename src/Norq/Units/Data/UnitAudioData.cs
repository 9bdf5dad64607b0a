using Engine;

namespace Norq;

/// <summary>The sounds of a unit.</summary>
[Stored]
public sealed partial class UnitAudioData : DataAsset
{
    [Stored]
    public partial struct Item
    {
        public UnitData.Animation animation;
        /// <summary>The sound that is played with the animation, and the one for hits by attacks with this animation.</summary>
        public AudioClip? clip, hit;
        public AudioMixerGroup? channel;
    }

    public Item[] items = [];
}
