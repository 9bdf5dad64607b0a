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

    /// <summary>
    /// Called on the main thread, before OnCreate, when the fields of all objects that are loaded or copied together have been set.
    /// In the content packer, other objects may still be incomplete.
    /// </summary>
    void AfterLoad() { }

    /// <summary>Called on the main thread before the object is stored. Also called before it is copied, unless it is a component.</summary>
    void BeforeStore() { }
}
