/*
 * Checks what scripts can do with C# types that have been bound to Lua. Bind registers Animal,
 * ISwimmer, Pair and Vector3 with static callbacks for their members. The first test then runs
 * short scripts and compares their result or error message. The second calls the registered
 * functions with random arguments to see that the process and the state survive. In instance
 * members the object is at stack index 1 and further arguments follow it.
 */
using Engine;
using Norq.Lua;
using Xunit;

namespace Norq.Tests.Lua;

public class UserdataTests
{
    class Animal(string name)
    {
        public string Name = name;
        public override string ToString() => "a " + Name;
    }

    interface ISwimmer;
    /// <summary>
    /// Isn't bound itself, so scripts see the members of its base class and its interface. Both
    /// have a Say, and the tests expect the one from ISwimmer.
    /// </summary>
    sealed class Duck() : Animal("duck"), ISwimmer;

    /// <summary>
    /// A mutable struct, which Lua holds as a copy, so a setter has to write the changed value
    /// back.
    /// </summary>
    struct Pair
    {
        public int A, B;
        public override readonly string ToString() => $"{A}/{B}";
    }

    static unsafe void Bind(Context context)
    {
        void Type<T>(string name, UserDataCache.UserDataBinder binder)
        {
            // The last argument is true only for Vector3, the one type here that goes to Lua as a
            // table through a serializer.
            UserData.Builder builder = new(context, typeof(T), name, typeof(T) == typeof(Vector3));
            binder(builder);
            context.Userdata.Bind(builder.Build(), binder).NonStatic<T>();
        }

        // A null setter makes a property read-only, and assigning to it reports an undefined
        // field. GetLegs can serve both an instance and a static property because it reads no
        // arguments.
        Type<Animal>("Animal", b => b
            .Ctor(&New).Method("Say", &Say)
            .Property("name", &GetName, &SetName).Property("legs", &GetLegs, null)
            .StaticProperty("count", &GetLegs, null).Enumeration("Four", 4));
        Type<ISwimmer>("ISwimmer", b => b.Method("Say", &Swim));
        Type<Pair>("Pair", b => b.Property("a", &GetA, &SetA));
        // x, y and z are slots 1 to 3 of the table, so v.y and v[2] are the same value. They need
        // no callbacks, unlike magnitude, which is computed.
        Type<Vector3>("Vector3", b => b
            .Ctor(&NewVector)
            .SerializedProperty("x", 1, null, null).SerializedProperty("y", 2, null, null).SerializedProperty("z", 3, null, null)
            .MetaMethod(UserData.MetaMethod.Addition, &Add).Property("magnitude", &Magnitude, null));
        context.Userdata.Serializable(CodeGenStack.SerializerOf<Vector3>());
    }

    static int New(nint L) { Stack.PushUserdata(L, new Animal(Stack.CheckStr(L, 1)!)); return 1; }
    /// <summary>
    /// Appends the number of arguments, which shows how the call arrived: a:Say(1, 2) gives 3, as
    /// the object counts too, and T.Animal.Say(a) gives 1.
    /// </summary>
    static int Say(nint L) { Stack.PushStr(L, Stack.CheckReferenceUserdata<Animal>(L, 1).Name + Stack.Count(L)); return 1; }
    static int Swim(nint L) { Stack.PushStr(L, "splash"); return 1; }
    static int GetName(nint L) { Stack.PushStr(L, Stack.CheckReferenceUserdata<Animal>(L, 1).Name); return 1; }
    static int SetName(nint L) { Stack.CheckReferenceUserdata<Animal>(L, 1).Name = Stack.CheckStr(L, 2)!; return 0; }
    static int GetLegs(nint L) { Stack.PushInt32(L, 4); return 1; }
    static int GetA(nint L) { Stack.PushInt32(L, Stack.CheckStructUserdata<Pair>(L, 1).A); return 1; }
    static int SetA(nint L)
    {
        Pair pair = Stack.CheckStructUserdata<Pair>(L, 1);
        pair.A = Stack.CheckInt32(L, 2);
        // pair is a local copy, so without this line the script's assignment would have no effect.
        Stack.SetUserdata(L, 1, pair);
        return 0;
    }
    /// <summary>
    /// The arguments start at index 1, with no type or object before them. So 'x' as the third one
    /// is reported as argument #3.
    /// </summary>
    static int NewVector(nint L)
    {
        CodeGenStack.PushUserdata(L, new Vector3(Stack.CheckFloat(L, 1), Stack.CheckFloat(L, 2), Stack.CheckFloat(L, 3)));
        return 1;
    }
    static int Add(nint L)
    {
        CodeGenStack.CheckUserdata(L, 1, out Vector3 a);
        // Lua also calls this when only one operand is a Vector3, so both must be checked. A plain
        // table like {1, 2, 3} is rejected even though its contents would fit.
        CodeGenStack.CheckUserdata(L, 2, out Vector3 b);
        CodeGenStack.PushUserdata(L, a + b);
        return 1;
    }
    static int Magnitude(nint L)
    {
        CodeGenStack.CheckUserdata(L, 1, out Vector3 v);
        Stack.PushFloat(L, v.magnitude);
        return 1;
    }

    const string T = "local T = Norq.Tests.Lua ";

    /// <summary>
    /// For the vector case, v + v is (2, 4, 6) and x becomes 3, so the magnitude is the square root
    /// of 9 + 16 + 36 = 61. It is computed as a float, which explains the digits after 7.81024. For
    /// the Pair, a goes from 1 to 5, so the text is "5/2" followed by 5. The cases that change a
    /// metatable show that scripts can override or extend bound members.
    /// </summary>
    [Theory]
    [InlineData("local a = T.Animal('cat') a.name = a.name .. 's' return a:Say(1, 2) .. T.Animal.Say(a) .. tostring(a)", "cats3cats1a cats")]
    [InlineData("return T.Animal('cat').nothing", "nil")]
    [InlineData("return T.Animal.count .. T.Animal.Four .. tostring(T.Animal) .. tostring(T)", "44Norq.Tests.Lua.AnimalNorq.Tests.Lua")]
    [InlineData("T.Animal('cat').legs = 3", "a cat: undefined field legs")]
    [InlineData("T.Animal.count = 3", "Norq.Tests.Lua.Animal: undefined field count")]
    [InlineData("T.Animal = 3", "Norq.Tests.Lua is read-only.")]
    [InlineData("T.ISwimmer()", "attempt to call a nil value (field '__ctor')")]
    [InlineData("return T.Animal.Say({})", "Animal expected, got TABLE.")]
    [InlineData("return T.Animal.Say()", "Animal expected, got NONE.")]
    [InlineData("return T.Animal.Say(Engine.Vector3(1, 2, 3))", "Animal expected, got Vector3.")]
    [InlineData("return T.Animal.Say(loadblt)", "Animal expected, got NativeFunctionPtr.")]
    [InlineData("return T.Animal.Say(pair)", "Animal expected, got NIL.")]
    [InlineData("return T.Animal.Say(io.stdout)", "Animal expected, got USERDATA.")]
    [InlineData("return duck:Say()", "splash")]
    [InlineData("return duck.name", "duck")]
    [InlineData("getmetatable(duck).Say = function() return 'quack' end return duck:Say()", "quack")]
    [InlineData("getmetatable(T.Animal).Say = function() return 'moo' end return T.Animal.Say()", "moo")]
    [InlineData("""
        local of = getmetatable(duck)
        local index = of.__index
        function of.__index(v, k) return k == 'feet' and 2 or index(v, k) end
        return duck.feet .. duck.name
        """, "2duck")]
    [InlineData("pair.a = pair.a + 4 return tostring(pair) .. pair.a", "5/25")]
    [InlineData("""
        local v = Engine.Vector3(1, 2, 3)
        local w = v + v
        w.x = w.x + 1
        return w.x .. w[2] .. w.z .. w.magnitude .. tostring(w.q)
        """, "3.04.06.07.8102498054504nil")]
    [InlineData("Engine.Vector3(1, 2, 3).q = 1", "undefined field q")]
    [InlineData("return Engine.Vector3(1, 2, 3) + {1, 2, 3}", "Vector3 expected, got TABLE.")]
    [InlineData("return Engine.Vector3(1, 2, 'x')", "bad argument #3 to 'Engine.Vector3' (number expected, got string)")]
    public void Scripts_can_use_the_members_of_bound_types(string code, string result)
    {
        using TestContext test = new();
        // Must come before the pushes, since a Pair is passed as a value only after its type has
        // been registered as one.
        Bind(test.Context);
        Stack.PushUserdata(test.L, new Duck());
        test.SetGlobal("duck");
        Stack.PushUserdata(test.L, new Pair { A = 1, B = 2 });
        test.SetGlobal("pair");
        string answer;
        try
        {
            answer = test.Eval(T + code)!;
        }
        catch (LuaException e)
        {
            // Some cases expect a result and others an error, so the message takes the place of
            // the answer.
            answer = e.Message;
        }
        Assert.Contains(result, answer);
    }

    /// <summary>Scripts can also call metamethods and wrappers directly, with any arguments.</summary>
    [Fact]
    public void Functions_handle_any_arguments()
    {
        using TestContext test = new();
        Bind(test.Context);
        Stack.PushUserdata(test.L, new Duck());
        test.SetGlobal("duck");
        Stack.PushUserdata(test.L, new Pair());
        test.SetGlobal("pair");
        // Gathers the functions from the metatables, including those one table deeper, and calls
        // them 20,000 times with 0 to 4 random values. any() can pick an index one past the end,
        // which adds nil to the values. The fixed seed lets a failure be repeated. pcall hides
        // ordinary errors, so only a crash or a broken state makes the test fail.
        Assert.Equal("still here", test.Eval("""
            local T, V = Norq.Tests.Lua, Engine.Vector3
            local values = {
                false, 0, -1, 2^53, 0/0, "", "12", "twelve bytes", {}, {1, 2, 3}, T, V, T.Animal, duck, pair, V(1, 2, 3),
                loadblt, io.stdout, print, coroutine.create(print)
            }
            local functions = {loadblt, package.searchers[1]}
            for _, value in ipairs {T, V, V(1, 2, 3), T.Animal, T.Pair, duck, pair, loadblt} do
                for _, member in pairs(getmetatable(value)) do
                    for _, f in pairs(type(member) == "table" and member or {member}) do
                        if type(f) == "function" then functions[#functions + 1] = f end
                    end
                end
            end
            math.randomseed(1)
            local function any() return values[math.random(#values + 1)] end
            for i = 1, 20000 do
                pcall(functions[math.random(#functions)], table.unpack({any(), any(), any(), any()}, 1, math.random(0, 4)))
                if i % 1000 == 0 then collectgarbage() end
            end
            return "still here"
            """));
        // The random calls may have changed bound types or tables, so this checks that a normal
        // lookup still works afterwards.
        Assert.Equal("Norq.Tests.Lua.Animal", test.Eval("return tostring(Norq.Tests.Lua.Animal)"));
    }
}
