using Xunit;
using static Engine.Tests.TestScene;

namespace Engine.Tests;

public class DebugLineTests
{
    [Fact]
    public void Lines_last_for_their_duration_and_can_be_hidden_by_objects() => TestEngine.Run(() =>
    {
        AddCamera();
        AddCube(new Vector3(-0.5f, 0, -3), Unlit(new Color(0, 0, 1)), 0.5f);
        // Whether a line is visible at a position. The pixels above and below are checked, too, because the line may be off by one pixel.
        bool Shows(float x, float y, bool isRed)
        {
            for (int row = -1; row <= 1; row++)
                if (At(x, y + row * 2f / TestEngine.HEIGHT) is var pixel && (isRed ? pixel.r : pixel.g) > 120) return true;
            return false;
        }
        Debug.DrawLine(new Vector3(-1, 0.1f, 0), new Vector3(1, 0.1f, 0), Color.red, 0.1f);
        Debug.DrawRay(new Vector3(-1, -0.1f, 0), new Vector3(2, 0, 0), Color.green, 0, depthTest: false);
        TestEngine.Frame(0.0625f);
        Assert.True(Shows(0.5f, 0.1f, isRed: true) && Shows(0.5f, -0.1f, isRed: false));
        Assert.False(Shows(-0.5f, 0.1f, isRed: true));
        Assert.True(Shows(-0.5f, -0.1f, isRed: false));
        TestEngine.Frame(0.0625f);
        Assert.True(Shows(0.5f, 0.1f, isRed: true));
        Assert.False(Shows(0.5f, -0.1f, isRed: false));
        TestEngine.Frame(0.0625f);
        Assert.False(Shows(0.5f, 0.1f, isRed: true));

        // A line without a duration never appears if the frame in which it is added isn't rendered.
        Loop.renderFrameInterval = 1000;
        Debug.DrawLine(new Vector3(-1, 0.1f, 0), new Vector3(1, 0.1f, 0), Color.red);
        TestEngine.Frame(0.0625f);
        Loop.renderFrameInterval = 1;
        TestEngine.Frame(0.0625f);
        Assert.False(Shows(0.5f, 0.1f, isRed: true));
    });
}
