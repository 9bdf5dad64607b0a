namespace Engine;

/// <summary>What a type with an entry in the type table may do around loading and storing.</summary>
public interface IStoredHooks
{
    /// <summary>
    /// On a background thread, once the object has its own fields: decode a picture, check offsets.
    /// Other objects may still be empty.
    /// </summary>
    void Prepare() { }

    /// <summary>On the main thread, when all objects of the file, or of the copy, have their fields; before creation notices.</summary>
    void AfterLoad() { }

    /// <summary>On the main thread, before the fields are written or an asset's are copied.</summary>
    void BeforeStore() { }
}
