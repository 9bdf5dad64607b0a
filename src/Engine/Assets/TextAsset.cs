using System.Text;

namespace Engine;

/// <summary>The unchanged content of a file, as bytes or as text.</summary>
[Stored]
public sealed partial class TextAsset : Object
{
    public byte[] bytes = [];

    public string text => Encoding.UTF8.GetString(bytes);
}
