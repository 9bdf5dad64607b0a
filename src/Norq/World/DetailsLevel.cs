namespace Norq;

/// <summary>How closely the camera looks at the map.</summary>
public enum DetailsLevel { ULTRA, MEDIUM, LOW, CANVAS, STAR_MAP, MAX }
