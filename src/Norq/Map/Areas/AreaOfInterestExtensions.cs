using Engine;
using Norq.Lua;

namespace Norq;

/// <summary>Finds the map objects on the screen, for scripts.</summary>
[CustomExportToLua]
public static unsafe class AreaOfInterestExtensions
{
    public static void Bind(Context context) => context.Bind(typeof(AreaOfInterestExtensions), Binder);

    static void Binder(UserData.Builder builder) => builder.StaticMethod("Search", &Search);

    /// <summary>Returns a Lua table of the map objects in view. If fog is given, objects that it hides are left out.</summary>
    static int Search(nint L)
    {
        if (Stack.Count(L) != 3) return Stack.Raise(L, "failed to match arguments of method 'AreaOfInterestExtensions::Search'");
        var areas = Stack.CheckReferenceUserdata<AreaOfInterestSystem>(L, 1);
        var camera = Stack.CheckReferenceUserdata<CameraSystem>(L, 2);
        var fog = Stack.CheckReferenceOrNil<TerrainWarMaskBits>(L, 3);
        using var mapObjects = new NativeList<MapObjectInfo>(Allocator.Temporary);
        areas.GetMapObjectsInFrustum(camera.Frustum, mapObjects);
        FFI.lua_createtable(L, 0, 0);
        int count = 0;
        foreach (MapObjectInfo mapObject in mapObjects)
        {
            if (fog is not null && !fog.IsVisible(mapObject.x, mapObject.z)) continue;
            CodeGenStack.PushUserdata(L, mapObject);
            FFI.lua_rawseti(L, -2, ++count);
        }
        return 1;
    }
}
