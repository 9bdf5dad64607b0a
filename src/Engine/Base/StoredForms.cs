using System;
using System.Collections.Generic;
using System.Numerics;
using System.Reflection;

namespace Engine;

/// <summary>Creates the <see cref="StoredForm{T}"/> for each kind of field. Generated code calls the function that fits.</summary>
public static class StoredForms
{
    public static StoredForm<bool> Flag() => new FlagForm();
    public static StoredForm<string> Text() => new TextForm();
    public static StoredForm<T> Number<T>() where T : unmanaged, INumberBase<T> => new NumberForm<T>();
    public static StoredForm<T> Enumeration<T>() where T : unmanaged, Enum => new EnumerationForm<T>();

    /// <summary>A value that consists only of numbers of one type, such as a vector.</summary>
    public static StoredForm<T> Row<T, TNumber>() where T : unmanaged where TNumber : unmanaged, INumberBase<TNumber> =>
        new RowForm<T, TNumber>();

    /// <summary>An array of numbers, or of structs that consist of numbers. Stored as bytes outside the JSON text.</summary>
    public static StoredForm<T[]> Numbers<T>(StoredForm<T> element) where T : unmanaged => new NumbersForm<T>(element);
    public static StoredForm<List<T>> NumberList<T>(StoredForm<T> element) where T : unmanaged =>
        new ListForm<T>(new NumbersForm<T>(element));
    public static StoredForm<T[]> Array<T>(StoredForm<T> element) => new ArrayForm<T>(element);
    public static StoredForm<List<T>> List<T>(StoredForm<T> element) => new ListForm<T>(new ArrayForm<T>(element));

    /// <summary>A reference to an engine object, which is stored separately.</summary>
    public static StoredForm<T> Reference<T>() where T : Object => new ReferenceForm<T>();
    public static StoredForm<T> Shared<T>() where T : class => new SharedForm<T>();

    /// <summary>For fields that contain an object other than an engine object. The object is stored inside its owner.</summary>
    /// <param name="entry">Returns the type's description. Only needed for types that aren't in the <see cref="TypeTable"/>.</param>
    public static StoredForm<T> Owned<T>(Func<StoredType>? entry = null) where T : class => new OwnedForm<T>(entry);
    public static StoredForm<T> Struct<T>(Func<StoredType>? entry = null) where T : struct => new StructForm<T>(entry);

    /// <summary>
    /// For fields whose type is a type parameter, as in "T value". Unless the actual type is simple or an engine object, it must be in the
    /// type table.
    /// </summary>
    public static StoredForm<T> Given<T>()
    {
        Type type = typeof(T);
        string name = type == typeof(bool) ? nameof(Flag)
            : type == typeof(string) ? nameof(Text)
            : type.IsEnum ? nameof(Enumeration)
            : type.IsPrimitive ? nameof(Number)
            : type.IsAssignableTo(typeof(Object)) ? nameof(Reference)
            : type.IsValueType ? nameof(Struct)
            : nameof(Owned);
        MethodInfo form = typeof(StoredForms).GetMethod(name)!;
        if (form.IsGenericMethodDefinition) form = form.MakeGenericMethod(type);
        return (StoredForm<T>)form.Invoke(null, form.GetParameters().Length == 0 ? null : [null])!;
    }

    public static StoredForm<AnimationCurve> Curve() => StoredCurve.s_form;
    public static StoredForm<Gradient> Gradient() => StoredGradient.s_form;
    public static StoredForm<Spline> Spline() => StoredSpline.s_form;
    public static StoredForm<RectOffset> Offset() => StoredOffset.s_form;

    /// <summary>A type that is converted to another one for storing.</summary>
    public static StoredForm<T> As<T, TStored>(StoredForm<TStored> form, Func<T, TStored> store, Func<TStored, T> load) where T : class =>
        new ConvertedForm<T, TStored>(form, store, load);
}
