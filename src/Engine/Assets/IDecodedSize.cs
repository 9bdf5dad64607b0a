namespace Engine;

/// <summary>An asset that takes much more memory than its stored form: a texture, a mesh or a clip.</summary>
public interface IDecodedSize
{
    long decodedSize { get; }
}
