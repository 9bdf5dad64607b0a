using System;

namespace Norq;

// Information for authoring tools about classes and fields.

/// <summary>The category under which authoring tools list a class.</summary>
[AttributeUsage(AttributeTargets.Class, AllowMultiple = true, Inherited = false)]
public sealed class ArcadeDataClassificationAttribute(string classification) : Attribute
{
    public string classification = classification;
}

/// <summary>Marks an action that can take several frames.</summary>
[AttributeUsage(AttributeTargets.Class, Inherited = false)]
public sealed class ArcadeActionContinuousAttribute : Attribute;

/// <summary>Describes an action in words. A field's name in braces stands for its value.</summary>
[AttributeUsage(AttributeTargets.Class, Inherited = false)]
public sealed class ArcadeActionDescriptionAttribute(string template) : Attribute
{
    public string Template { get; } = template;
}

/// <summary>Marks a field that refers to the variable in which the action stores a result.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ArcadeBlackboardParameterAttribute : Attribute;

/// <summary>Names the tag groups from which authors can choose the tags of a field.</summary>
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
