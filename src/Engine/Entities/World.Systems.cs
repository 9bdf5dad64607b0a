using System;
using System.Collections.Generic;
using System.Reflection;

namespace Engine.Entities;

// Creates, updates and destroys the systems of a world, and updates all worlds in each frame.
public sealed partial class World
{
    static readonly List<World> s_worlds = [];

    readonly Dictionary<Type, GameSystem> _systems = [];
    /// <summary>Systems in the order in which their creation was completed.</summary>
    readonly List<GameSystem> _systemOrder = [];
    uint _version;

    /// <summary>Seconds of game time since the last frame.</summary>
    public float DeltaTime { get; private set; }

    /// <summary>Sum of <see cref="DeltaTime"/> over all frames since the world was created.</summary>
    public double ElapsedTime { get; private set; }

    /// <summary>Returns the world's only system of this type. Creates it if necessary.</summary>
    public T System<T>() where T : GameSystem => (T)System(typeof(T));

    /// <summary>Throws if the world has no such system.</summary>
    public T ExistingSystem<T>() where T : GameSystem =>
        (T?)FindSystem(typeof(T)) ?? throw new InvalidOperationException($"{Name} has no {typeof(T).Name}");

    internal GameSystem? FindSystem(Type type) => _systems.GetValueOrDefault(type);

    /// <summary>
    /// Creates all systems of the engine and of these assemblies, except those marked with <see cref="OnRequestAttribute"/>.
    /// </summary>
    public void AddSystems(params ReadOnlySpan<Assembly> assemblies)
    {
        AddSystems(typeof(World).Assembly);
        foreach (Assembly assembly in assemblies) AddSystems(assembly);
    }

    void AddSystems(Assembly assembly)
    {
        Type[] types = assembly.GetTypes();
        // Sorted by name, because the order of creation can determine the order of updates, and shouldn't depend on the compiler.
        Array.Sort(types, static (a, b) => string.CompareOrdinal(a.FullName, b.FullName));
        foreach (Type type in types)
        {
            bool isSystem = type.IsSubclassOf(typeof(GameSystem)) && !type.IsAbstract && !type.ContainsGenericParameters;
            if (!isSystem || type.IsDefined(typeof(OnRequestAttribute))) continue;
            try
            {
                System(type);
            }
            catch (Exception exception)
            {
                Log.Exception(type.Name, exception);
            }
        }
    }

    GameSystem System(Type type)
    {
        if (_systems.TryGetValue(type, out GameSystem? system)) return system;
        system = (GameSystem)Activator.CreateInstance(type, nonPublic: true)!;
        // Registered before it is initialised, because two systems may request each other.
        _systems.Add(type, system);
        try
        {
            system.Create(this);
        }
        catch
        {
            _systems.Remove(type);
            Destroy(system.Self); // otherwise its components would exist twice when the system is requested again
            throw;
        }
        _systemOrder.Add(system);
        if (type != typeof(InitializationGroup) && type != typeof(SimulationGroup) && type != typeof(PresentationGroup))
            ((SystemGroup)System(type.GetCustomAttribute<InGroupAttribute>()?.Group ?? typeof(SimulationGroup))).Add(system);
        return system;
    }

    /// <summary>Updates the world for one frame, for code that doesn't run the engine's loop, such as tests.</summary>
    public void Update(float deltaTime)
    {
        Begin(deltaTime);
        Run<SimulationGroup>();
        Run<PresentationGroup>();
    }

    void Begin(float deltaTime)
    {
        DeltaTime = deltaTime;
        ElapsedTime += deltaTime;
        Run<InitializationGroup>();
    }

    void Run<T>() where T : SystemGroup => ExistingSystem<T>().Update();

    internal static void InitializeAll(float deltaTime)
    {
        for (int i = 0; i < s_worlds.Count; i++) s_worlds[i].Begin(deltaTime);
    }

    internal static void SimulateAll()
    {
        for (int i = 0; i < s_worlds.Count; i++) s_worlds[i].Run<SimulationGroup>();
    }

    internal static void PresentAll()
    {
        for (int i = 0; i < s_worlds.Count; i++) s_worlds[i].Run<PresentationGroup>();
    }

    internal static void Reset()
    {
        while (s_worlds.Count > 0) s_worlds[^1].Dispose();
    }

    internal uint NextVersion() => ++_version;

    void DisposeSystems()
    {
        for (int i = _systemOrder.Count - 1; i >= 0; i--)
        {
            try
            {
                _systemOrder[i].Destroy();
            }
            catch (Exception exception)
            {
                Log.Exception(_systemOrder[i].GetType().Name, exception);
            }
        }
        _systemOrder.Clear();
        _systems.Clear();
    }
}
