using Engine.Entities;
using Norq.Utils;

namespace Norq;

/// <summary>Tells handles of assets from others.</summary>
public readonly struct AssetLabel;

/// <summary>Lets entities refer to assets by label.</summary>
public sealed partial class AssetHandleSystem : GameSystem
{
    public Handle<AssetLabel> CreateLabel(Object asset) => default;
    public void SetAssetReference(Handle<AssetLabel> label, Object asset) { }
}
