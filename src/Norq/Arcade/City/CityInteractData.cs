/*
 * Lets code find an interactive object of the tutorial city by number and read its settings.
 * GetInteractor searches the components under a root and compares the ID in each one's Config. The
 * config holds plain values without checking them, and CityInteractPropertyIntro attaches texts to
 * its fields that tools can read through reflection.
 */
using System;
using Engine;

namespace Norq.CityTutorials;

/// <summary>An object in the tutorial city that the player can interact with.</summary>
[Stored]
public sealed partial class CityInteractData : Engine.Behaviour
{
    /// <summary>
    /// Starts as an empty config because GetInteractor reads its ID without a null check.
    /// </summary>
    public CityInteractConfig Config = new();

    /// <summary>Returns the transform of the first object in the hierarchy that has this id.</summary>
    public static Transform? GetInteractor(Transform root, int id, bool includeInactive = false)
    {
        // With the default argument, an object that is inactive isn't searched, so its id gives
        // null just like an unknown one.
        foreach (CityInteractData data in root.GetComponentsInChildren<CityInteractData>(includeInactive))
            if (data.Config.ID == id) return data.transform;
        return null;
    }
}

public enum InteractorType
{
    /// <summary>
    /// Numbered from 0 in this order, so Building is 1 and Dungeon 5. A name inserted earlier would
    /// shift the later numbers, but not integers that are already stored.
    /// </summary>
    Res, Building, Npc, Pve, Box, Dungeon,
}

[Stored]
public sealed partial class CityInteractConfig
{
    /// <summary>
    /// Should be unique below a root, since GetInteractor stops at the first match.
    /// </summary>
    public int ID;
    [CityInteractPropertyIntro("交互物类型", "资源、建筑、NPC、PVE、宝箱或地下城")]
    public int TYPE;
    [CityInteractPropertyIntro("资源类型", "可采集的资源类型")]
    public int RES_TYPE;
    [CityInteractPropertyIntro("资源容量", "可采集的资源总量")]
    public int CAPACITY;
    [CityInteractPropertyIntro("事件ID", "触发的事件，交互事件表中的一行")]
    public int EVENT;
    [CityInteractPropertyIntro("PVE", "开始的战斗，入侵表中的一行")]
    public int PVE;
    [CityInteractPropertyIntro("建筑类型", "交互结束后，在原地解锁的1级建筑")]
    public int UNLOCK_BUILDING;
    [CityInteractPropertyIntro("单次资源", "每次采集时飘出的数量")]
    public int PER_COLLECT;
    [CityInteractPropertyIntro("宽度", "交互物的宽度")]
    public int WIDTH;
    [CityInteractPropertyIntro("高度", "交互物的高度")]
    public int HEIGHT;
    [CityInteractPropertyIntro("依赖交互物", "必须先完成的交互物；在此之前只显示模型，没有功能")]
    public int DEP_INTERACTOR;
    [CityInteractPropertyIntro("依赖交互物2", "第二个必须先完成的交互物")]
    public int DEP_INTERACTOR_2;
    [CityInteractPropertyIntro("依赖交互物3", "第三个必须先完成的交互物")]
    public int DEP_INTERACTOR_3;
    [CityInteractPropertyIntro("依赖建筑", "必须先建成的建筑")]
    public int DEP_BUILDING;
    /// <summary>
    /// Refers to the building in DEP_BUILDING, so change both together.
    /// </summary>
    [CityInteractPropertyIntro("依赖建筑等级", "该建筑需要达到的等级")]
    public int DEP_LEVEL;
    [CityInteractPropertyIntro("依赖任务", "必须先完成的任务")]
    public int DEP_QUEST;
    [CityInteractPropertyIntro("依赖章节", "必须先完成的章节")]
    public int DEP_CHAPTER;
    [CityInteractPropertyIntro("依赖英雄等级", "需要的英雄等级")]
    public int DEP_HERO_LEVEL;
    [CityInteractPropertyIntro("工人上限", "同时工作的最多工人数")]
    public int WORKERS;
    [CityInteractPropertyIntro("排序", "排列顺序")]
    public int ORDER;
}

/// <summary>Defines the label and the explanation that authoring tools show for a field.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class CityInteractPropertyIntro(string label, string intro) : Attribute
{
    public string Label => label;
    public string Intro => intro;
}
