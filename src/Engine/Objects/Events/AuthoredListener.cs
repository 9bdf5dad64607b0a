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
        StoredType type = TypeTable.Get(target.GetType());
        bool isKnown = kind switch
        {
            ArgumentKind.None => type.Call(target, method, own) || type.Call(target, method, default),
            ArgumentKind.Text => type.Call(target, method, text),
            ArgumentKind.Integer => type.Call(target, method, integer),
            ArgumentKind.Number => type.Call(target, method, number),
            ArgumentKind.Flag => type.Call(target, method, flag),
            _ => type.Call(target, method, reference),
        };
        if (!isKnown) Log.Error("Event", $"{target} has no method {method} for a listener");
    }
}
