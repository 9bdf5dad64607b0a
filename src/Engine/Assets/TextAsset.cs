using System.Text;

namespace Engine;

/// <summary>A file that is stored without any conversion.</summary>
[Stored]
public sealed partial class TextAsset : Object
{
    public byte[] bytes = [];

    public string text => Encoding.UTF8.GetString(bytes);
}
