namespace Engine;

/// <summary>An asset that can estimate how many bytes it takes in memory. Its stored form can be much smaller.</summary>
public interface IDecodedSize
{
    long decodedSize { get; }
}
