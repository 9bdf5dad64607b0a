namespace Engine;

/// <summary>Solid things.</summary>
sealed class OpaquePass : RenderPass
{
    public OpaquePass() => renderPassEvent = RenderEvents.BEFORE_OPAQUES + 1;

    public override void Execute(RenderContext context)
    {
        context.SetPicture();
        context.queue.Draw(0, Queues.LAST_OPAQUE);
    }
}

/// <summary>What is seen where nothing stands. It comes after the solid things, so that hidden pixels cost nothing.</summary>
sealed class SkyPass : RenderPass
{
    static readonly int s_top = ShaderProperties.IdOf("_Top"), s_horizon = ShaderProperties.IdOf("_Horizon"), s_bottom = ShaderProperties.IdOf("_Bottom");

    public SkyPass() => renderPassEvent = RenderEvents.AFTER_SKY - 1;

    public override void Execute(RenderContext context)
    {
        Sky sky = Sky.current;
        Material material = StandardMaterials.sky;
        material.SetColor(s_top, sky.top);
        material.SetColor(s_horizon, sky.horizon);
        material.SetColor(s_bottom, sky.bottom);
        context.SetPicture();
        if (material.SetPass(0)) GraphicsDevice.DrawScreen();
    }
}

/// <summary>Things that one sees through, from far to near.</summary>
sealed class TransparentPass : RenderPass
{
    public TransparentPass() => renderPassEvent = RenderEvents.BEFORE_TRANSPARENTS + 1;

    public override void Execute(RenderContext context)
    {
        context.SetPicture();
        context.queue.Draw(Queues.LAST_OPAQUE + 1);
    }
}

/// <summary>Keeps what is drawn so far as a texture for later passes and shaders.</summary>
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

    public override void Execute(RenderContext context)
    {
        RenderTexture picture = context.picture;
        GpuFormat format = _isDepth ? GpuFormat.Depth24Stencil8 : picture.format;
        if (_copy == null || _copy.width != picture.width || _copy.height != picture.height || _copy.format != format)
        {
            _copy?.Release();
            _copy = new RenderTexture(picture.width, picture.height, 0, format) { name = ShaderProperties.NameOf(_property), filter = _isDepth ? GpuFilter.Point : GpuFilter.Linear };
        }
        GraphicsDevice.Copy(picture.target, _copy.target, colour: !_isDepth, depth: _isDepth);
        Shader.SetGlobalTexture(_property, _copy);
    }
}
