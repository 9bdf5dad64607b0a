using System;
using Engine;

namespace Norq.Tests.Units;

/// <summary>Creates minimal figures, without meshes and materials.</summary>
static class Figures
{
    /// <summary>A figure with two bones that move by one unit per frame, the first to the right, the second up.</summary>
    /// <param name="clips">Names and lengths of the clips. They follow one another in the texture, from frame 1 on.</param>
    public static GPUAnimationData Moving(params ReadOnlySpan<(string name, int frames)> clips)
    {
        var figure = new GPUAnimationData
        {
            name = "Moving", bonePaths = ["Root", "Root/Top"], meshBoneIndices = [0, -1], bounds = new Vector4(0, 1, 0, 2),
        };
        int frames = 1;
        foreach ((string name, int length) in clips)
        {
            figure.clips = [.. figure.clips, new GPUAnimationData.ClipInfo { name = name, from = frames, len = length, events = [] }];
            frames += length;
        }
        figure.animTexture = new Texture2D(6, frames, GpuFormat.RGBA16F);
        Span<Half> numbers = figure.animTexture.GetPixels<Half>();
        for (int bone = 0; bone < frames * 2; bone++)
            for (int row = 0; row < 3; row++)
            {
                numbers[(bone * 3 + row) * 4 + row] = (Half)1;
                if (row == bone % 2) numbers[(bone * 3 + row) * 4 + 3] = (Half)(bone / 2);
            }
        return figure;
    }
}
