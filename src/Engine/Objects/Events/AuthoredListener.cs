namespace Engine.Events;

/// <summary>A method of an object that is called with the event's argument or with one that was written down.</summary>
[Stored]
public sealed partial class AuthoredListener
{
    public Object? target;
    public string method = "";

    /// <summary>Which of the following values the method gets; None is the event's own argument, or no argument.</summary>
    public ArgumentKind kind;
    public string text = "";
    public int integer;
    public float number;
    public bool flag;
    public Object? reference;

    internal void Call(in CallArgument own)
    {
        if (target == null) return;
        CallArgument given = kind switch
        {
            ArgumentKind.None => own, ArgumentKind.Text => text, ArgumentKind.Integer => integer,
            ArgumentKind.Number => number, ArgumentKind.Flag => flag, _ => reference,
        };
        bool isKnown = Call(target, given) || kind == ArgumentKind.None && Call(target, default);
        if (!isKnown) Log.Error("Event", $"{target} has no method {method} for a listener");
    }

    bool Call(Object target, in CallArgument argument)
    {
        if (target is not SceneObject thing) return TypeTable.Get(target.GetType()).Call(target, method, argument);
        // These have no stored type, and authors switch them more than anything else.
        if (method != nameof(SceneObject.SetActive) || argument.Kind != ArgumentKind.Flag) return false;
        thing.SetActive(argument.Flag);
        return true;
    }
}
