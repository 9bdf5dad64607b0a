using System;

namespace Engine.Entities;

/// <summary>Builds a query: <c>world.Query().All&lt;A, B&gt;().None&lt;C&gt;().Build()</c>. The types are components or buffers.</summary>
public sealed class QueryBuilder
{
    readonly World _world;
    readonly QueryTerms _terms = new();

    internal QueryBuilder(World world) => _world = world;

    /// <summary>Finds entities with an enabled component of this type.</summary>
    public QueryBuilder All<T>() => Add(ref _terms.all, TypeIndex<T>.Value);
    public QueryBuilder All<T1, T2>() => All<T1>().All<T2>();
    public QueryBuilder All<T1, T2, T3>() => All<T1, T2>().All<T3>();
    public QueryBuilder All<T1, T2, T3, T4>() => All<T1, T2>().All<T3, T4>();
    public QueryBuilder All<T1, T2, T3, T4, T5>() => All<T1, T2, T3>().All<T4, T5>();

    /// <summary>Finds entities with at least one enabled component of the types that are passed to <c>Any</c>.</summary>
    public QueryBuilder Any<T>() => Add(ref _terms.any, TypeIndex<T>.Value);
    public QueryBuilder Any<T1, T2>() => Any<T1>().Any<T2>();
    public QueryBuilder Any<T1, T2, T3>() => Any<T1, T2>().Any<T3>();

    /// <summary>Finds entities that don't have the component, or have it disabled.</summary>
    public QueryBuilder None<T>() => Add(ref _terms.none, TypeIndex<T>.Value);
    public QueryBuilder None<T1, T2>() => None<T1>().None<T2>();
    public QueryBuilder None<T1, T2, T3>() => None<T1, T2>().None<T3>();
    public QueryBuilder None<T1, T2, T3, T4>() => None<T1, T2>().None<T3, T4>();

    /// <summary>Finds entities with a disabled component of this type.</summary>
    public QueryBuilder Disabled<T>() where T : IEnableable => Add(ref _terms.disabled, TypeIndex<T>.Value);

    /// <summary>Finds entities that have the component, enabled or disabled.</summary>
    public QueryBuilder Present<T>() => Add(ref _terms.present, TypeIndex<T>.Value);
    public QueryBuilder Present<T1, T2>() => Present<T1>().Present<T2>();
    public QueryBuilder Present<T1, T2, T3>() => Present<T1, T2>().Present<T3>();

    /// <summary>Finds entities without this component. Unlike in <see cref="None{T}"/>, a disabled component counts as present.</summary>
    public QueryBuilder Absent<T>() => Add(ref _terms.absent, TypeIndex<T>.Value);
    public QueryBuilder Absent<T1, T2>() => Absent<T1>().Absent<T2>();
    public QueryBuilder Absent<T1, T2, T3>() => Absent<T1, T2>().Absent<T3>();

    /// <summary>Includes the entities of systems.</summary>
    public QueryBuilder WithSystems()
    {
        _terms.includesSystems = true;
        return this;
    }

    /// <summary>Returns the same object for the same terms.</summary>
    public Query Build() => _world.FindQuery(_terms);

    QueryBuilder Add(ref int[] types, int type)
    {
        if (Array.IndexOf(types, type) >= 0) return this;
        types = [.. types, type];
        Array.Sort(types);
        return this;
    }
}
