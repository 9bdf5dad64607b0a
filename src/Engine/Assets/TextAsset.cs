using System.Text;

namespace Engine;

/// <summary>Bytes that can also be read as text, usually the content of a file.</summary>
[Stored]
public sealed partial class TextAsset : Object
{
    public byte[] bytes = [];

    public string text => Encoding.UTF8.GetString(bytes);
}
