namespace Engine;

/// <summary>
/// Applies post-processing in a separate pass, if later passes or cameras draw on top of the image. Otherwise, the pipeline applies it when
/// it copies the image to the target.
/// </summary>
sealed class PostPass : RenderPass
{
    public PostPass() => renderPassEvent = RenderEvents.AFTER_POST_PROCESSING - 1;

    public override void Execute(RenderContext context)
    {
        RenderTexture image = context.cameraTarget;
        RenderTexture result = context.Borrow(image.descriptor with { msaaSamples = 1, depthBufferBits = 0 });
        Finish.Draw(image, result, hasPostProcessing: true, isEncoded: false);
        Graphics.Blit(result, image);
    }
}

/// <summary>
/// Draws an image into a target. On the way, it can apply post-processing, smooth edges and convert linear light to sRGB.
/// </summary>
static class Finish
{
    /// <param name="hasPostProcessing">Whether to apply tone mapping and the settings of volumes.</param>
    /// <param name="isEncoded">Whether to convert linear light to the sRGB values that screens show.</param>
    /// <param name="isSmoothed">Whether to smooth jagged edges, for images with one sample per pixel.</param>
    public static void Draw(RenderTexture image, RenderTexture? target, bool hasPostProcessing, bool isEncoded,
        bool isOnTop = false, bool isSmoothed = false)
    {
        Material material = StandardMaterials.finish;
        material.SetKeyword("_CURVE_ON", hasPostProcessing);
        material.SetKeyword("_ENCODE_ON", isEncoded);
        material.SetKeyword("_SMOOTH_ON", isSmoothed);
        material.SetKeyword("_NOTHING_ON", !isOnTop && target is { hasTransparentBackground: true });
        if (hasPostProcessing) Volume.Blend().ApplyTo(material);
        Graphics.Blit(image, target, material, isOnTop ? 1 : 0);
    }
}
