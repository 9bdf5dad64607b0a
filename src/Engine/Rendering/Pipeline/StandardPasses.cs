namespace Engine;

/// <summary>Draws opaque objects.</summary>
sealed class OpaquePass : RenderPass
{
    public OpaquePass() => renderPassEvent = RenderEvents.BEFORE_OPAQUES + 1;

    public override void Execute(RenderContext context)
    {
        context.SetCameraTarget();
        context.queue.Draw(0, Queues.LAST_OPAQUE, layerMask: ~context.separateLayers);
    }
}

/// <summary>Draws the sky as the background. It comes after opaque objects, so that pixels behind them aren't drawn.</summary>
sealed class SkyPass : RenderPass
{
    static readonly int s_top = ShaderProperties.IdOf("_Top"), s_horizon = ShaderProperties.IdOf("_Horizon"),
        s_bottom = ShaderProperties.IdOf("_Bottom");

    public SkyPass() => renderPassEvent = RenderEvents.AFTER_SKY - 1;

    public override void Execute(RenderContext context)
    {
        Sky sky = Sky.current;
        Material material = StandardMaterials.sky;
        material.SetColor(s_top, sky.top);
        material.SetColor(s_horizon, sky.horizon);
        material.SetColor(s_bottom, sky.bottom);
        context.SetCameraTarget();
        if (material.SetPass(0)) GraphicsDevice.DrawScreen();
    }
}

/// <summary>
/// Draws transparent objects whose sorting order isn't higher than that of the lowest canvas. The canvas pass draws the others.
/// </summary>
sealed class TransparentPass : RenderPass
{
    public TransparentPass() => renderPassEvent = RenderEvents.BEFORE_TRANSPARENTS + 1;

    public override void Execute(RenderContext context)
    {
        context.SetCameraTarget();
        context.DrawTransparents(int.MinValue, context.lowestCanvas);
    }
}

/// <summary>Copies the colours or depths drawn so far into a texture for later passes and shaders.</summary>
sealed class CopyPass : RenderPass
{
    readonly int _property;
    readonly bool _isDepth;
    RenderTexture? _copy;

    public CopyPass(int number, string property, bool isDepth)
    {
        renderPassEvent = number;
        _property = ShaderProperties.IdOf(property);
        _isDepth = isDepth;
    }

    /// <summary>Removes the last copy. It is kept until the next copy or the next frame, because later cameras may use it.</summary>
    public void Forget()
    {
        Shader.SetGlobalTexture(_property, null);
        if (_copy is not null) RenderTexture.GiveBack(_copy);
        _copy = null;
    }

    public override void Execute(RenderContext context)
    {
        RenderTexture image = context.cameraTarget;
        RenderTextureDescriptor wanted = image.descriptor with { msaaSamples = 1, depthBufferBits = 0 };
        if (_isDepth) wanted.graphicsFormat = GraphicsFormat.D24_UNorm_S8_UInt;
        Forget();
        _copy = RenderTexture.Borrow(wanted, _isDepth ? GpuFilter.Point : GpuFilter.Linear);
        GraphicsDevice.Copy(image.target, _copy.target, color: !_isDepth, depth: _isDepth);
        if (_isDepth && context.separateLayers != 0)
        {
            // Also draws the opaque objects of custom passes into the depth copy, because these passes may run later.
            GraphicsDevice.SetTarget(_copy.target);
            context.queue.Draw(0, Queues.LAST_OPAQUE, layerMask: context.separateLayers);
        }
        Shader.SetGlobalTexture(_property, _copy);
    }
}
