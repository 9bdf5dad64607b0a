using System;

namespace Norq;

// What an authoring tool wants to know of the classes and fields of a graph.

/// <summary>Where a class stands in a list of all.</summary>
[AttributeUsage(AttributeTargets.Class, AllowMultiple = true, Inherited = false)]
public sealed class ArcadeDataClassificationAttribute(string classification) : Attribute
{
    public string classification = classification;
}

/// <summary>An action that may take several frames.</summary>
[AttributeUsage(AttributeTargets.Class, Inherited = false)]
public sealed class ArcadeActionContinuousAttribute : Attribute;

/// <summary>What an action does, in words. A field's name in braces stands for its value.</summary>
[AttributeUsage(AttributeTargets.Class, Inherited = false)]
public sealed class ArcadeActionDescriptionAttribute(string template) : Attribute
{
    public string Template { get; } = template;
}

/// <summary>A result: it needs a variable.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ArcadeBlackboardParameterAttribute : Attribute;

/// <summary>The groups of tags that suit a field.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ArcadeFilterAttribute(params string[]? filterGroups) : Attribute
{
    public string[] filterGroups = filterGroups ?? [];
}

[AttributeUsage(AttributeTargets.Field)]
public sealed class ArcadeLocalizationAttribute : Attribute;

/// <summary>An authored text that has translations.</summary>
public sealed class ArcadeLocalizationText
{
    public string id = "";
}
