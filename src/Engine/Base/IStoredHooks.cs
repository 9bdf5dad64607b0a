namespace Engine;

/// <summary>Callbacks around loading, storing and copying, for types in the type table.</summary>
public interface IStoredHooks
{
    /// <summary>Called by the content packer on new assets and shared objects, to set defaults for fields that authors omit.</summary>
    void BeforeSource() { }

    /// <summary>
    /// Called when the object's own fields have been read, possibly on a background thread. Other objects may still be empty.
    /// </summary>
    void Prepare() { }

    /// <summary>
    /// Called on the main thread before OnCreate. Except in the content packer, all objects that are loaded or copied together have their
    /// field values by then.
    /// </summary>
    void AfterLoad() { }

    /// <summary>Called on the main thread before the object is stored. Also called before it is copied, unless it is a component.</summary>
    void BeforeStore() { }
}
