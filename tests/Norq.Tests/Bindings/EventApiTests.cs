/*
 * Checks that Lua functions can listen to engine events, both to a generic event and to a class
 * derived from one. The listener appends each value to the global heard, which records the calls
 * in order.
 */
using Engine.Events;
using Norq.Lua;
using Norq.Tests.Lua;
using Xunit;

namespace Norq.Tests.Bindings;

public class EventApiTests
{
    sealed class SliderEvent : EngineEvent<float>;

    [Fact]
    public void A_Lua_function_listens_until_it_is_removed()
    {
        using TestContext test = new();
        ScriptApi.Bind(test.Context);
        SliderEvent slider = new();
        EngineEvent<bool> toggle = new();
        Stack.PushUserdata(test.L, slider);
        test.SetGlobal("slider");
        Stack.PushUserdata(test.L, toggle);
        test.SetGlobal("toggle");
        test.Eval("""
            heard = ''
            function listener(value) heard = heard .. tostring(value) .. ' ' end
            slider:AddListener(listener)
            slider:AddListener(listener)
            toggle:AddListener(listener)
            toggle:AddListener(nil)
            return ''
            """);
        slider.Invoke(3);
        toggle.Invoke(true);
        test.Eval("slider:RemoveListener(listener) return ''");
        slider.Invoke(4);
        toggle.Invoke(false);
        test.Eval("toggle:RemoveAllListeners() return ''");
        toggle.Invoke(true);
        // The slider's listener was added twice, so 3 is heard twice, and one RemoveListener drops
        // both, so 4 is not heard. The toggle keeps its own listener and hears false, until
        // RemoveAllListeners silences the last true. Adding nil had no effect.
        Assert.Equal("3.0 3.0 true false ", test.Eval("return heard"));
    }
}
