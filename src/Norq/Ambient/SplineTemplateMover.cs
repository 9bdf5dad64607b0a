using System.Collections.Generic;
using Engine;

namespace Norq;

public enum SplineMoveMode
{
    Once, Loop, PingPong,
}

/// <summary>Sends copies of templates along the spline beside it.</summary>
[Stored]
public sealed partial class SplineTemplateMover : Behaviour
{
    [Stored]
    public partial class TemplateItem
    {
        public SceneObject? template;
        /// <summary>From the least to the most.</summary>
        public Vector2 speed;
        public Vector2Int count;
        /// <summary>Seconds of rest after each run.</summary>
        public Vector2 spawnCD;
        public Vector3 offset;
    }

    public bool playOnAwake = true;
    public SplineMoveMode moveMode = SplineMoveMode.Loop;
    public float roadRadius = 0.5f;
    public bool spawnFromStart;
    public float spawnInterval = 0.5f;
    public List<TemplateItem> templateItems = [];
}
