namespace Engine;

/// <summary>An asset whose stored form says little about the memory that it takes: a texture, a mesh, a clip.</summary>
public interface IDecodedSize
{
    long decodedSize { get; }
}
