using System;
using System.Collections;
using System.IO;
using Engine;
using Norq.Archive;
using Norq.PlatformServices;

namespace Norq.Client;

/// <summary>Opens the packed scene of the table and lets its soldiers march, its boats sail and its camera sway, until the game's scripts do.</summary>
sealed class TableScene : Component
{
    Transform? _camera, _soldiers, _boats;

    public static void Open()
    {
        Bundle.Load(Path.Combine(ApplicationPackage.Folder, ArchiveManifest.GetFileNameFromHashValue(ArchiveManifest.GetHashValue("Assets/table"))));
        new SceneObject("Motion").AddComponent<TableScene>();
    }

    protected override void OnCreate() => StartRoutine(OpenScene());

    IEnumerator OpenScene()
    {
        yield return Scene.LoadAsync("Table", additive: true);
        _camera = SceneObject.Find("Camera")!.transform;
        _soldiers = SceneObject.Find("March")!.transform;
        _boats = SceneObject.Find("Boats")!.transform;
    }

    protected override void OnUpdate()
    {
        if (_camera == null) return;
        float time = Time.time, sway = 0.22f * MathF.Sin(time * 0.21f);
        _camera!.position = new Vector3(MathF.Sin(sway) * 16.5f, 12.5f, -MathF.Cos(sway) * 16.5f);
        _camera.LookAt(new Vector3(0, 0, -0.5f));
        for (int i = 0; i < _soldiers!.childCount; i++)
        {
            // Three abreast, along the felt's edge.
            int row = i / 3;
            float angle = 3.55f + time * 0.06f - row * 0.095f, reach = (0.8f + i % 3 * 0.065f) * 4.1f * Coast(angle - 0.12f), step = MathF.Abs(MathF.Sin(time * 5 + row));
            Place(_soldiers.GetChild(i), angle, reach, 0.5f + 0.05f * step, angle);
        }
        for (int i = 0; i < _boats!.childCount; i++)
        {
            float angle = i * 2.3f + 2.6f - time * 0.05f;
            Place(_boats.GetChild(i), angle, 6.1f + 0.35f * (i - 1), 0.1f + 0.02f * MathF.Sin(time * 1.7f + i), angle - MathF.PI / 2);
        }
    }

    static void Place(Transform one, float angle, float reach, float height, float turn) =>
        one.SetPositionAndRotation(new Vector3(MathF.Sin(angle) * reach, height, MathF.Cos(angle) * reach), Quaternion.Euler(0, turn * Maths.RAD_TO_DEG, 0));

    /// <summary>How far the coast reaches in a direction, around 1.</summary>
    static float Coast(float angle) => 1 + 0.11f * MathF.Sin(2 * angle + 1) + 0.07f * MathF.Sin(3 * angle + 2.1f) + 0.035f * MathF.Sin(7 * angle);
}
