namespace Engine;

/// <summary>For objects that must act when an animation has written into their stored fields, past their properties.</summary>
public interface IAnimated
{
    void OnAnimated();
}
