using Xunit;

namespace Engine.Tests;

public class WindowTests
{
    [Fact]
    public void Stopping_names_leaked_resources_and_the_engine_can_start_again() => TestEngine.Run(() =>
    {
        GpuBuffer forgotten = MakeForgotten();
        using (var log = new LogLines())
        {
            Assert.False(Loop.Stop());
            Assert.Contains(log, line => line.Contains("'forgotten'"));
#if DEBUG
            Assert.Contains(log, line => line.Contains(nameof(MakeForgotten)));
#endif
        }
        Assert.False(forgotten.isAlive);

        Loop.Start("test", TestEngine.WIDTH, TestEngine.HEIGHT, offscreen: true);
        RenderPipeline.screenDrawing.Add(_ => GraphicsDevice.Clear(Color.green));
        TestEngine.Frame();
        Assert.Equal(new Color32(0, 255, 0, 255), TestEngine.Pixel(3, 3));
    });

    [Fact]
    public void The_frame_has_the_size_of_the_window() => TestEngine.Run(() =>
    {
        RenderPipeline.screenDrawing.Add(_ => GraphicsDevice.Clear(Color.blue));
        Window.SetSize(200, 100);
        TestEngine.Frame();
        Assert.Equal((200, 100), (Window.width, Window.height));
        Assert.Equal((200, 100), (GraphicsDevice.screen.width, GraphicsDevice.screen.height));
        Assert.Equal(new Color32(0, 0, 255, 255), TestEngine.Pixel(199, 99));
        Window.SetSize(TestEngine.WIDTH, TestEngine.HEIGHT);
        TestEngine.Frame();
        Assert.Equal(TestEngine.WIDTH, Window.width);
    });

    static GpuBuffer MakeForgotten() => new("forgotten", 4);
}
