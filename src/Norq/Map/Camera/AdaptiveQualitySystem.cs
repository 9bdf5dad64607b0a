using System;
using System.Collections;
using Engine;
using Norq.Archive;
using Norq.Utils;

namespace Norq;

/// <summary>
/// Adapts the drawing quality and the frame rate to the player's settings and the view. Touching the screen can raise the frame rate.
/// </summary>
public sealed partial class AdaptiveQualitySystem : IGlobalSystem
{
    public enum QualityLevel { LOW, MEDIUM, ULTRA }

    /// <summary>Names of the content's <see cref="AdaptiveQuality"/> assets, by quality level.</summary>
    public static readonly string[] QUALITY_LEVELS =
        ["Pipeline_AdaptiveQuality_Low", "Pipeline_AdaptiveQuality_Medium", "Pipeline_AdaptiveQuality_Ultra"];

    /// <summary>Keys of the player's settings in <see cref="Preferences"/>.</summary>
    const string QUALITY = "!SETTINGS_TARGET_QUALITY", FRAME_RATE = "!SETTINGS_TARGET_FRAME_RATE";
    const int IDLE_FRAME_RATE = 30, TOUCH_FRAME_RATE = 60;
    /// <summary>If the longer side of a rendered frame would have fewer pixels than this, the render scale is raised.</summary>
    const float MIN_PIXELS = 1080;
    const float FIRST_SHADOW = 4, SHADOW_STEP = 1.15f;

    readonly AdaptiveQuality?[] _adaptiveQualities = new AdaptiveQuality?[QUALITY_LEVELS.Length];
    PipelineAsset? _renderPipelineSource, _renderPipeline;
    float _lastTouchTime, _shadowDistance, _customShadowDistance, _targetFrameRateDuration;
    int _lastLevel = -1, _lastTargetFrameRate, _targetFrameRate, _targetFrameRateDuringInput;

    public static AdaptiveQualitySystem Instance { get; private set; } = null!;

    /// <summary>Settings of the current quality level; null before a level is set, or if the level has no settings.</summary>
    public AdaptiveQuality? Data => _lastLevel < 0 || _adaptiveQualities[_lastLevel] == null ? null : _adaptiveQualities[_lastLevel];

    public int MSAA => _renderPipeline!.msaaSampleCount;
    public float RenderScale => _renderPipeline!.renderScale;
    public bool SupportsCameraDepthTexture => _renderPipeline!.supportsCameraDepthTexture;
    public bool SupportsCameraOpaqueTexture => _renderPipeline!.supportsCameraOpaqueTexture;

    /// <summary>Distance up to which shadows are drawn. Set a value above 0 to keep it constant, or 0 to adapt it to the view.</summary>
    public float ShadowDistance
    {
        get => _shadowDistance;
        set
        {
            _customShadowDistance = value;
            if (value > 0) ApplyShadowDistance(value);
        }
    }

    public void OnInitialize() => Instance = this;

    public IEnumerator OnReset()
    {
        Clear();
        yield break;
    }

    /// <summary>Called at launch, once the content is available.</summary>
    public void Initialize()
    {
        ArchiveSystem archives = Framework.Archives;
        for (int level = 0; level < QUALITY_LEVELS.Length; level++)
        {
            if (!archives.Contains(QUALITY_LEVELS[level])) continue;
            Handle<Addressable> request = archives.Load(QUALITY_LEVELS[level]);
            if (archives.Get<AdaptiveQuality>(request) is { } asset) Attach(level, Engine.Object.Instantiate(asset));
            archives.Unload(request);
        }
        SetLevel(Preferences.GetInt(QUALITY, (int)QualityLevel.MEDIUM));
        SetTargetFrameRate(Preferences.GetInt(FRAME_RATE));
    }

    /// <summary>Sets the asset of a quality level. The system owns the asset from now on.</summary>
    public void Attach(int level, AdaptiveQuality? asset)
    {
        if ((uint)level >= (uint)_adaptiveQualities.Length) return;
        if (level == _lastLevel) Data?.OnDetach();
        _adaptiveQualities[level] = asset;
        if (level == _lastLevel) Data?.OnAttach();
    }

    /// <summary>-1 before a level is set.</summary>
    public int GetLevel() => _lastLevel;

    /// <param name="level">From 0 (fastest) to 2 (best quality).</param>
    public void SetLevel(int level)
    {
        if (level == _lastLevel || (uint)level >= RenderPipeline.qualityLevels.Length) return;
        if (RenderPipeline.qualityLevels[level] is not { } source) return;
        Data?.OnDetach();
        ReleasePipeline();
        _lastLevel = level;
        Data?.OnAttach();
        _renderPipelineSource = source;
        _renderPipeline = Engine.Object.Instantiate(source)!;
        ApplyShadowDistance(_customShadowDistance > 0 ? _customShadowDistance : source.shadowDistance);
        UpdateRenderScale();
        Log.Info("AdaptiveQualitySystem", $"SET QUALITY SETTINGS TO [{level}]{_renderPipeline.name} " +
            $"MSAA {_renderPipeline.msaaSampleCount} RenderScale {_renderPipeline.renderScale}");
        RenderPipeline.asset = _renderPipeline;
        Window.vSync = true;
    }

    /// <param name="setting">1 raises the frame rate for half a second after each touch, 2 for a second, other values never.</param>
    public void SetTargetFrameRate(int setting)
    {
        _targetFrameRate = IDLE_FRAME_RATE;
        (_targetFrameRateDuringInput, _targetFrameRateDuration) = setting switch
        {
            1 => (TOUCH_FRAME_RATE, 0.5f),
            2 => (TOUCH_FRAME_RATE, 1f),
            _ => (IDLE_FRAME_RATE, 0f),
        };
    }

    /// <summary>Raises the frame rate for a short time, if the player's settings allow it.</summary>
    public void Boost() => _lastTouchTime = Time.realtimeSinceStartup;

    /// <summary>Draws only every nth frame; 1 draws all frames.</summary>
    public void SetRenderFrameInterval(int interval) => Loop.renderFrameInterval = interval;

    /// <summary>Finds the settings for a level of detail. Returns false and default settings if there are none.</summary>
    public bool TryGetDetailsLevelSettings(DetailsLevel lod, out AdaptiveQuality.DetailsLevelSettings settings)
    {
        bool has = Data?.lods is { Length: > 0 };
        settings = has ? Data!.lods[Math.Clamp((int)lod, 0, Data.lods.Length - 1)] : AdaptiveQuality.DetailsLevelSettings.Default;
        return has;
    }

    /// <summary>Called once per frame.</summary>
    public void Advance()
    {
        if (_renderPipeline is null) return;
        UpdateRenderScale();
        AdvanceShadowDistance();
        AdvanceFrameRate();
    }

    void UpdateRenderScale() =>
        _renderPipeline!.renderScale = MathF.Max(_renderPipelineSource!.renderScale, MIN_PIXELS / Math.Max(Window.width, Window.height));

    /// <summary>
    /// Adapts the shadow distance to the ground in view. It changes in steps, so that shadows don't shimmer while the camera moves a
    /// little.
    /// </summary>
    void AdvanceShadowDistance()
    {
        if (_customShadowDistance > 0 || Framework.Camera?.Camera is not { } camera) return;
        if (!TryGetDetailsLevelSettings(Framework.Camera.Lod, out AdaptiveQuality.DetailsLevelSettings settings)) return;
        Vector3 cameraPosition = camera.transform.position;
        float plane = Framework.Camera.PlaneBelow(cameraPosition.y);
        float DistanceToGround(float y) =>
            (GeometryUtils.IntersectXZPlane(camera.ViewportPointToRay(new Vector3(0, y, 0)), plane) - cameraPosition).magnitude;
        float limit = Maths.Max(DistanceToGround(0), DistanceToGround(1)) + 4, distance = FIRST_SHADOW;
        for (float next = distance * SHADOW_STEP; next < settings.maxShadowDistance && next < limit; next *= SHADOW_STEP) distance = next;
        if (distance != _shadowDistance) ApplyShadowDistance(distance);
    }

    void ApplyShadowDistance(float distance)
    {
        _shadowDistance = distance;
        if (_renderPipeline is not null) _renderPipeline.shadowDistance = distance;
    }

    void AdvanceFrameRate()
    {
        float now = Time.realtimeSinceStartup;
        if (Input.GetMouseButton(0) || Input.touchCount > 0) _lastTouchTime = now;
        int rate = now - _lastTouchTime < _targetFrameRateDuration ? _targetFrameRateDuringInput : _targetFrameRate;
        if (rate == _lastTargetFrameRate) return;
        Loop.targetFrameRate = _lastTargetFrameRate = rate;
    }

    void Clear()
    {
        Data?.OnDetach();
        for (int level = 0; level < _adaptiveQualities.Length; level++)
        {
            if (_adaptiveQualities[level] != null) Engine.Object.Destroy(_adaptiveQualities[level]);
            _adaptiveQualities[level] = null;
        }
        ReleasePipeline();
        _lastLevel = -1;
        _customShadowDistance = 0;
        SetRenderFrameInterval(1);
    }

    void ReleasePipeline()
    {
        if (_renderPipelineSource is not null) RenderPipeline.asset = _renderPipelineSource;
        _renderPipelineSource = null;
        if (_renderPipeline is not null) Engine.Object.Destroy(_renderPipeline);
        _renderPipeline = null;
    }
}
