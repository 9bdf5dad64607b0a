using System.Text;

namespace Engine;

/// <summary>A file that is taken as it is.</summary>
[Stored]
public sealed partial class TextAsset : Object
{
    public byte[] bytes = [];

    public string text => Encoding.UTF8.GetString(bytes);
}
