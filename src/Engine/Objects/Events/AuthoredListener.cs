namespace Engine.Events;

/// <summary>
/// A listener that is stored with its event. Calls a method of the target, or sets a property, with the event's argument or a stored value.
/// </summary>
[Stored]
public sealed partial class AuthoredListener
{
    public Object? target;
    public string method = "";

    /// <summary>
    /// Selects which of the fields below is passed to the method. <see cref="ArgumentKind.None"/> passes the event's argument instead, or
    /// nothing if the method has no parameter.
    /// </summary>
    public ArgumentKind kind;
    public string text = "";
    public int integer;
    public float number;
    public bool flag;
    public Object? reference;

    internal void Call(in CallArgument eventArgument)
    {
        if (target == null) return;
        CallArgument given = kind switch
        {
            ArgumentKind.None => eventArgument, ArgumentKind.Text => text, ArgumentKind.Integer => integer,
            ArgumentKind.Number => number, ArgumentKind.Flag => flag, _ => reference,
        };
        bool isKnown = Call(target, given) || kind == ArgumentKind.None && Call(target, default);
        if (!isKnown) Log.Error("Event", $"{target} has no method {method} for a listener");
    }

    bool Call(Object target, in CallArgument argument)
    {
        if (target is not SceneObject sceneObject) return TypeTable.Get(target.GetType()).Call(target, method, argument);
        // Scene objects have no entry in the type table, so SetActive is their only method that listeners can call.
        if (method != nameof(SceneObject.SetActive) || argument.Kind != ArgumentKind.Flag) return false;
        sceneObject.SetActive(argument.Flag);
        return true;
    }
}
