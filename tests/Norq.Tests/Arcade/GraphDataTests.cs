/*
 * Checks the data side of graphs: loading them from JSON with shared variables and scene
 * references, the texts that describe data and parameters, and the pairing of each data type with
 * an action. The loading test goes through StoredGraph.Load and then binds the graph by adding a
 * Director; the others create their data directly. The pairing test finds its types by reflection,
 * so it covers new data types without being told about them.
 */
using System;
using System.Collections.Generic;
using System.Linq;
using System.Reflection;
using Engine;
using Engine.Playables;
using Norq.Arcade;
using Xunit;
using static Norq.Tests.Arcade.TestGraph;

namespace Norq.Tests.Arcade;

/// <summary>How graphs are authored, stored and described.</summary>
public class GraphDataTests
{
    [Fact]
    public void A_shared_variable_is_still_shared_after_loading() => TestEngine.Run(() =>
    {
        // "$id" names a parameter and "$spot" refers back to it; "#Mark:Engine.Transform" points
        // to a component of the child Mark. The Director is left out because the filters must be
        // set before it is added.
        SceneObject scene = StoredGraph.Load("""
            { "Norq.Arcade.ArcadeData": { "events": [{ "name": "zone",
                "condition": { "$type": "Norq.Arcade.OnClickConditionData",
                  "collider": { "$type": "Norq.ArcadeParamCollider", "value": "#Mark:Engine.BoxCollider" } },
                "action": { "$type": "Norq.Arcade.SequenceData", "sequence": [
                  { "$type": "Norq.Arcade.SamplePointData",
                    "variable": { "$type": "Norq.ArcadeParamTransform", "value": "#Mark:Engine.Transform" },
                    "appendTo": { "$type": "Norq.ArcadeParamVector3", "$id": "spot", "name": "spot", "blackboard": true } },
                  { "$type": "Norq.Arcade.SetPositionData", "translation": "$spot" } ] } }] },
              "children": [{ "name": "Mark", "active": false,
                "Engine.BoxCollider": {}, "Norq.ArcadeActor": {}, "Engine.Camera": {}, "Engine.Playables.PlayableDirector": {} }] }
            """);
        Transform mark = scene.transform.Find("Mark")!;
        ArcadeEventData zone = scene.GetComponent<ArcadeData>()!.events![0];
        var sequence = (SequenceData)zone.action!;
        var sample = (SamplePointData)sequence.sequence![0]!;
        // Written through the first action and read through the second, which works only if both
        // hold the same variable. The JSON key "appendTo" fills the field saveToVector, so stored
        // names can differ from field names.
        sample.saveToVector.Value = Vector3.one;
        ArcadeParamVector3 read = ((SetPositionData)sequence.sequence[1]!).translation;
        Assert.Equal((Vector3.one, true, "spot"), (read.Value, read.isref, read.Name));
        // References resolve to components of Mark although that object is inactive.
        Assert.Equal((mark, mark.GetComponent<Collider>()), (sample.variable.Value, ((OnClickConditionData)zone.condition!).collider.Value));

        // The director must disable the camera and the collider of the actor "Mark", even though this object is inactive.
        var filters = scene.GetComponent<ArcadeData>()!.filters = new ArcadeFilterConfig();
        scene.AddComponent<Director>();
        // Filters is static and follows the ArcadeData that was bound last, so binding one without
        // filters below resets it to null.
        Assert.Same(filters, ArcadeData.Filters);
        Assert.False(mark.GetComponent<Collider>()!.enabled);
        Assert.False(mark.GetComponent<Camera>()!.enabled);
        Assert.False(mark.GetComponent<PlayableDirector>()!.playOnAwake);
        new SceneObject("other").AddComponent<ArcadeData>().Bind();
        Assert.Null(ArcadeData.Filters);
    });

    [Fact]
    public void Actions_describe_themselves()
    {
        var set = new SetBooleanData { variable = Is(false), boolean = true };
        // With false, the placeholders are replaced by coloured values; with true, the template
        // keeps its braces.
        Assert.Equal("将 <color=#E7AA5EFF>False</color> 设为 <color=#E7AA5EFF>True</color>。", set.GetDescription(false));
        Assert.Equal(("将 {variable} 设为 {boolean}。", "variable: False\nboolean: True\n"), (set.GetDescription(true), set.GetParams()));
        Assert.Equal("将 <color=#E7AA5EFF>null</color> 旋转 rotaion", new RotateData { rotation = new() }.GetDescription(false));
        // A scripted action has no template and shows its own name instead. A parameter without a
        // name leaves nothing before the colon.
        var scripted = new LuaActionData { name = "walk", parameters = [new ArcadeParamFloat { name = "speed", value = 2.5f }, Number(3)] };
        Assert.Equal(("walk", "walk", "speed: 2.5\n: 3"), (scripted.GetName(), scripted.GetDescription(true), scripted.GetParams()));
        // The name is the type name without its "Data" or "ConditionData" ending; scripted data
        // returns its authored name.
        Assert.Equal("RigSetFollow", new RigSetFollowData().GetName());
        Assert.Equal("OnClick", new OnClickConditionData().GetName());
        Assert.Equal("go", new LuaConditionData { name = "go" }.GetName());
    }

    [Fact]
    public void Every_kind_of_data_has_an_action()
    {
        Type[] kinds = [.. typeof(ActionData).Assembly.GetTypes()
            .Where(type => type.IsSubclassOf(typeof(ActionData)) && type != typeof(LuaActionData))];
        // This number must be changed whenever a data type is added or removed, which also proves
        // that the search finds something.
        Assert.Equal(29, kinds.Length);
        foreach (Type kind in kinds)
        {
            var data = (ActionData)Activator.CreateInstance(kind)!;
            // Each type needs a constructor without parameters, and its action must name exactly
            // this type as its data.
            Assert.Equal(kind, data.CreateAction()!.DataType);
            // A description may contain names of fields in braces, such as "{condition}".
            string[] placeholders = data.GetDescription(true).Split('{')[1..];
            // Each piece starts right after an opening brace, so "variable} ..." yields
            // "variable". GetField finds public fields only, so a renamed or private field fails
            // here.
            Assert.All(placeholders, placeholder => Assert.NotNull(kind.GetField(placeholder.Split('}')[0])));
            Assert.NotNull(kind.GetCustomAttribute<ArcadeDataClassificationAttribute>());
        }
    }

    [Fact]
    public void Parameters_show_their_value() => TestEngine.Run(() =>
    {
        SceneObject lamp = new("lamp"), gone = new("gone");
        // A destroyed object is not a null reference, but it has to be shown as "Null" like one.
        Engine.Object.DestroyNow(gone);
        (ArcadeParam, string text, string desc)[] cases =
        [
            (Number(2.5f), "2.5", "2.5"),
            (new ArcadeParamFloat { name = "speed", value = 2.5f }, "2.5", "speed"),
            (new ArcadeParamSceneObject { value = lamp }, "lamp", "lamp (Engine.SceneObject)"),
            (new ArcadeParamSceneObject { value = gone }, "Null", "Null"),
            (new ArcadeParamSceneObject(), "Null", ""),
            (new ArcadeParamSceneObject { value = lamp, isref = true, refSceneObject = gone }, "Ref: Null", "lamp (Engine.SceneObject)"),
            (new ArcadeParamInt { isref = true, refSceneObject = lamp, uuid = "7" }, "Ref:[lamp] 7", "0"),
            (new ArcadeParamListActor { value = [] }, "List<ArcadeActor>", "System.Collections.Generic.List`1[Norq.ArcadeActor]"),
            (new ArcadeParamListActor(), "Null", ""),
            (new ArcadeParamLocalizationParam { value = new() { value = "Hello" } }, "Hello", "Hello"),
        ];
        // Desc prefers the name of a parameter to its value, while ToString ignores the name. A
        // value that was never set has an empty Desc, but a destroyed object gives "Null". For a
        // reference, ToString describes the link and Desc still the local value.
        Assert.All(cases, given => Assert.Equal((given.text, given.desc), (given.Item1.ToString(), given.Item1.Desc)));
        Assert.False(new ArcadeParamInt().IsBlackboard);
        // A parameter belongs to the blackboard if it has a uuid and is not itself a reference.
        Assert.True(new ArcadeParamInt { uuid = "7" }.IsBlackboard);
        Assert.False(new ArcadeParamInt { uuid = "7", isref = true }.IsBlackboard);
        Assert.Equal("Dictionary<String, List<Transform>>", ArcadeParam.GetTypeName(typeof(Dictionary<string, List<Transform>>)));

        ArcadeParam number = Number(1);
        number.ValueBoxed = 2;
        // The value is unboxed without conversion: a float is no int, and null can't become one.
        // Both failures leave the 2 in place.
        Assert.Throws<InvalidCastException>(() => number.ValueBoxed = 2f);
        Assert.Throws<NullReferenceException>(() => number.ValueBoxed = null);
        Assert.Equal(2, number.ValueBoxed);
    });
}
