namespace Engine;

/// <summary>What a type with an entry in the type table may do around loading and storing.</summary>
public interface IStoredHooks
{
    /// <summary>In the content packer, on a new object that is no component: fields that its author leaves out stay as they are set here.</summary>
    void BeforeSource() { }

    /// <summary>
    /// On a background thread, once the object has its own fields: decode a picture, check offsets.
    /// Other objects may still be empty.
    /// </summary>
    void Prepare() { }

    /// <summary>On the main thread, when all objects of the file, or of the copy, have their fields; before creation notices.</summary>
    void AfterLoad() { }

    /// <summary>On the main thread, before the fields are written or copied; a component's are copied without it.</summary>
    void BeforeStore() { }
}
