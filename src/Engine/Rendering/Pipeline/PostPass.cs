namespace Engine;

/// <summary>Post-processing as a separate pass. If nothing is drawn after it, the image's final step does it instead.</summary>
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

/// <summary>The full-screen step that finishes an image.</summary>
static class Finish
{
    /// <param name="hasPostProcessing">Applies tone mapping and the volumes' settings.</param>
    /// <param name="isEncoded">Converts linear light to the sRGB values that screens show.</param>
    /// <param name="isSmoothed">Smooths jagged edges, for images with one sample per pixel.</param>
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
