using Norq.Lua;
using Xunit;

namespace Norq.Tests.Lua;

public class ContextTests
{
    [Theory]
    [InlineData("return 1 + 1", "2")]
    [InlineData("return tostring(dofile) .. tostring(loadfile) .. tostring(package.loadlib) .. #package.searchers", "nilnilnil1")]
    [InlineData("return require('ui.main') .. require('ui.main.lua') .. require('ui/main')", "mainmainmain")]
    [InlineData("return select(2, pcall(require, 'no.such')):match('Failed to load file no/such')", "Failed to load file no/such")]
    [InlineData("return select(2, pcall(loadblt, 'no.such.blt')):match('Failed to load binary lua table no/such')", "Failed to load binary lua table no/such")]
    public void Scripts_see(string code, string result)
    {
        using TestContext test = new(("ui/main", "return 'main'"));
        Assert.Equal(result, test.Eval(code));
    }
}
