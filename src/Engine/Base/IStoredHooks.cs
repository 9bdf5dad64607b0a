namespace Engine;

/// <summary>Callbacks around loading, storing and copying, for types in the type table.</summary>
public interface IStoredHooks
{
    /// <summary>Called by the content packer on new assets and shared objects, to set defaults for fields that authors omit.</summary>
    void BeforeSource() { }

    /// <summary>
    /// Called when the object's own fields have been read, for example to decode an image or check offsets.
    /// Other objects may still be empty. Runs in the background if the file is loaded there.
    /// </summary>
    void Prepare() { }

    /// <summary>Called on the main thread when all objects of the file or the copy have their fields, before OnCreate.</summary>
    void AfterLoad() { }

    /// <summary>Called on the main thread before the object's fields are stored or copied. Not called when components are copied.</summary>
    void BeforeStore() { }
}
