/*
 * Checks that Files.Read waits while another handle holds the file exclusively, and returns the
 * content once that handle is closed.
 */
using System.IO;
using System.Threading.Tasks;
using Xunit;

namespace Engine.Tests;

public class FilesTests
{
    [Fact]
    public async Task A_file_in_use_is_read_as_soon_as_it_is_free()
    {
        using TempFolder folder = new();
        string path = folder.Write("file", "content");
        Task<byte[]> reading;
        using (new FileStream(path, FileMode.Open, FileAccess.ReadWrite, FileShare.None))
        {
            reading = Task.Run(() => Files.Read(path));
            await Task.Delay(50);
            // A read that had failed would count as completed too.
            Assert.False(reading.IsCompleted);
        }
        Assert.Equal("content"u8.ToArray(), await reading);
    }
}
