using System;
using System.Collections.Generic;
using Engine;
using Engine.Entities;
using Norq.Utils;

namespace Norq.Lua;

/// <summary>The short way of the generated wrappers for values that cross as typed tables: no registry, no boxing.</summary>
public static class CodeGenStack
{
    /// <summary>Every type that crosses this way, but for typed handles. A subsystem with such a type adds its line here.</summary>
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

    /// <summary>For <see cref="UserDataCache.Serializable"/> when the type is registered.</summary>
    public static Serializer<T>? SerializerOf<T>()
    {
        Type type = typeof(T);
        bool isKnown = s_serializers.TryGetValue(type, out Serializer? serializer);
        if (!isKnown && type.IsGenericType && type.GetGenericTypeDefinition() == typeof(Handle<>))
            serializer = (Serializer)Activator.CreateInstance(typeof(HandleSerializer<>).MakeGenericType(type.GenericTypeArguments))!;
        return (Serializer<T>?)serializer;
    }

    /// <summary>Raises unless the value is a table of exactly this type.</summary>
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

    /// <summary>Overwrites the table in place, so that every reference to it sees the change.</summary>
    public static void SetUserdata<T>(nint L, int index, T value) => Of<T>.Serializer.Set(L, index, value);
}
