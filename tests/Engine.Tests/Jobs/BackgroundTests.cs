/*
 * Checks that Loop.Reset cancels the token of running background work and returns only after that
 * work has ended.
 */
using System.Threading;
using System.Threading.Tasks;
using Xunit;

namespace Engine.Tests;

public class BackgroundTests
{
    [Fact]
    public void A_reset_waits_for_background_work() => TestEngine.Run(() =>
    {
        bool hasSeenTheEnd = false;
        Task<int> work = Background.Run(token =>
        {
            token.WaitHandle.WaitOne();
            // Delays the flag, so a reset that cancelled without waiting would return before it is
            // set.
            Thread.Sleep(20);
            hasSeenTheEnd = true;
            return 5;
        });
        TestEngine.Frame();
        Assert.False(work.IsCompleted);
        Loop.Reset();
        Assert.True(hasSeenTheEnd);
        Assert.Equal(5, work.Result);
    });
}
