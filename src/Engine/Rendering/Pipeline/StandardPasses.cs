namespace Engine;

/// <summary>Solid things.</summary>
sealed class OpaquePass : RenderPass
{
    public OpaquePass() => renderPassEvent = RenderEvents.BEFORE_OPAQUES + 1;

    public override void Execute(RenderContext context)
    {
        context.SetCameraTarget();
        context.queue.Draw(0, Queues.LAST_OPAQUE, layerMask: ~context.separateLayers);
    }
}

/// <summary>What is seen where nothing stands. It comes after the solid things, so that hidden pixels cost nothing.</summary>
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

/// <summary>Things that one sees through, from far to near.</summary>
sealed class TransparentPass : RenderPass
{
    public TransparentPass() => renderPassEvent = RenderEvents.BEFORE_TRANSPARENTS + 1;

    public override void Execute(RenderContext context)
    {
        context.SetCameraTarget();
        context.DrawTransparents(int.MinValue, context.lowestCanvas);
    }
}

/// <summary>Keeps what is drawn so far as a texture for later passes and shaders.</summary>
sealed class CopyPass : RenderPass
{
    readonly int _property;
    readonly bool _isDepth;

    public CopyPass(int number, string property, bool isDepth)
    {
        renderPassEvent = number;
        _property = ShaderProperties.IdOf(property);
        _isDepth = isDepth;
    }

    /// <summary>Shaders don't see what an earlier frame has left, but interfaces what the game's camera has copied in this one.</summary>
    public void Forget() => Shader.SetGlobalTexture(_property, null);

    public override void Execute(RenderContext context)
    {
        RenderTexture picture = context.cameraTarget;
        RenderTextureDescriptor wanted = picture.descriptor with { msaaSamples = 1, depthBufferBits = 0 };
        if (_isDepth) wanted.graphicsFormat = GraphicsFormat.D24_UNorm_S8_UInt;
        RenderTexture copy = context.Borrow(wanted, _isDepth ? GpuFilter.Point : GpuFilter.Linear);
        GraphicsDevice.Copy(picture.target, copy.target, color: !_isDepth, depth: _isDepth);
        if (_isDepth && context.separateLayers != 0)
        {
            // Solid things that a pass of their own draws later stand there already.
            GraphicsDevice.SetTarget(copy.target);
            context.queue.Draw(0, Queues.LAST_OPAQUE, layerMask: context.separateLayers);
        }
        Shader.SetGlobalTexture(_property, copy);
    }
}
