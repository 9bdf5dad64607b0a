using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq.Lua;

/// <summary>
/// A fast path for bindings: converts C# values to typed Lua tables and back, without serializer lookups or boxing. A typed table contains
/// numbers, and has the metatable of the C# type.
/// </summary>
public static class CodeGenStack
{
    /// <summary>
    /// The serializers by C# type, for types whose values Lua gets as tables of numbers. Serializers for <see cref="Handle{Tag}"/> are
    /// created on demand instead.
    /// </summary>
    static readonly Dictionary<Type, Serializer> s_serializers = new()
    {
        [typeof(Vector2)] = new Vector2Serializer(),
        [typeof(Vector3)] = new Vector3Serializer(),
        [typeof(Vector4)] = new Vector4Serializer(),
        [typeof(Vector2Int)] = new Vector2IntSerializer(),
        [typeof(Vector3Int)] = new Vector3IntSerializer(),
        [typeof(Quaternion)] = new QuaternionSerializer(),
        [typeof(Color)] = new ColorSerializer(),
        [typeof(Color32)] = new Color32Serializer(),
        [typeof(Rect)] = new RectSerializer(),
        [typeof(Handle)] = new HandleSerializer(),
        [typeof(Entity)] = new EntitySerializer(),
        [typeof(AOIKey)] = new AOIKeySerializer(),
        [typeof(MapObjectInfo)] = new MapObjectInfoSerializer(),
    };

    static class Of<T>
    {
        public static readonly Serializer<T> Serializer = SerializerOf<T>() ?? throw new LuaException($"{typeof(T)} has no serializer.");
    }

    /// <summary>Returns a type's serializer, to be registered with <see cref="UserDataCache.Serializable"/>; null if it has none.</summary>
    public static Serializer<T>? SerializerOf<T>()
    {
        Type type = typeof(T);
        bool isKnown = s_serializers.TryGetValue(type, out Serializer? serializer);
        if (!isKnown && type.IsGenericType && type.GetGenericTypeDefinition() == typeof(Handle<>))
            serializer = (Serializer)Activator.CreateInstance(typeof(HandleSerializer<>).MakeGenericType(type.GenericTypeArguments))!;
        return (Serializer<T>?)serializer;
    }

    /// <summary>Reads a typed table. Throws if the value isn't a table of exactly this type.</summary>
    public static void CheckUserdata<T>(nint L, int index, out T value)
    {
        UserDataCache.Assert<T>(L, index);
        value = Of<T>.Serializer.Check(L, index);
    }

    public static T CheckUserdata<T>(nint L, int index)
    {
        CheckUserdata(L, index, out T value);
        return value;
    }

    public static void PushUserdata<T>(nint L, T value) => Of<T>.Serializer.Push(L, value, Buffers.GetTypeIndex<T>());

    /// <summary>Writes the value into the existing Lua table at the index, so that all references to this table see the change.</summary>
    public static void SetUserdata<T>(nint L, int index, T value) => Of<T>.Serializer.Set(L, index, value);
}
