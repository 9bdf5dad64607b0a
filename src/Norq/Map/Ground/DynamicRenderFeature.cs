using System.Collections.Generic;
using Engine;

namespace Norq;

/// <summary>A render pass that can be disabled. While it is enabled, it is called before each camera is rendered.</summary>
public interface IDynamicRenderPass
{
    bool Enabled { get; }
    void OnSetup(RenderContext context);
}

/// <summary>Adds render passes to all cameras. Passes can be added and removed while the game runs.</summary>
public sealed class DynamicRenderFeature : RenderFeature
{
    static readonly List<RenderPass> s_renderPasses = [];
    static readonly DynamicRenderFeature s_feature = new();

    public static void Add(RenderPass pass)
    {
        RenderPipeline.Use(s_feature);
        if (!s_renderPasses.Contains(pass)) s_renderPasses.Add(pass);
    }

    public static void Remove(RenderPass pass) => s_renderPasses.Remove(pass);

    /// <summary>Removes all passes of exactly this type.</summary>
    public static void Remove<T>() where T : RenderPass => s_renderPasses.RemoveAll(static pass => pass.GetType() == typeof(T));

    public static void Clear() => s_renderPasses.Clear();

    public override void AddPasses(RenderContext context)
    {
        foreach (RenderPass pass in s_renderPasses)
            if (pass is IDynamicRenderPass { Enabled: true } own) own.OnSetup(context);
        foreach (RenderPass pass in s_renderPasses)
            if (pass is not IDynamicRenderPass { Enabled: false }) context.AddPass(pass);
    }
}
