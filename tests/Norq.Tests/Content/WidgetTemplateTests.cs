/*
 * Places the built-in widget templates on a canvas, simulates the mouse and checks what the
 * widgets report and show. Game.OpenResources must come first, because Add loads the templates
 * from there. Clicks reach a widget through the canvas's GraphicRaycaster and an EventSystem, so
 * tests with clicks create both. Frames are run in between, to let the widgets apply changes
 * before they are clicked or measured.
 */
using System.Collections.Generic;
using Engine;
using Engine.EventSystems;
using Engine.UI;
using Norq.Tests.App;
using Text;
using Xunit;

namespace Norq.Tests.Content;

/// <summary>Tests the program's built-in widgets with simulated user input.</summary>
public sealed class WidgetTemplateTests
{
    /// <summary>
    /// Anchors a new widget to the lower left corner of the canvas, so that its position uses the
    /// same coordinates as the mouse. A widget added at 110, 150 is hit by a click at 110, 150.
    /// </summary>
    static T Add<T>(Canvas canvas, string template, float x, float y) where T : Component
    {
        SceneObject made = Object.Instantiate(Resources.Load<SceneObject>("_Widgets/" + template)!, canvas.transform)!;
        var rect = (RectTransform)made.transform;
        (rect.anchorMin, rect.anchorMax, rect.anchoredPosition) = (Vector2.zero, Vector2.zero, new Vector2(x, y));
        return made.GetComponent<T>()!;
    }

    [Theory]
    [InlineData('−')]
    [InlineData('♥')]
    [InlineData('✓')]
    public void Symbols_that_the_text_fonts_lack_come_from_another_font(char symbol) => TestEngine.Run(() =>
    {
        Game.OpenResources();
        // Glyph 0 is what a font gives for a character it lacks, so any other number shows that
        // the chosen font really has the symbol.
        Assert.NotEqual(0, FontAsset.standard!.FontOf(symbol).file.GlyphOf(symbol));
    });

    [Fact]
    public void A_dropdown_opens_on_top_of_other_widgets_and_selects_the_clicked_option() => TestEngine.Run(() =>
    {
        Game.OpenResources();
        Canvas canvas = new SceneObject("canvas", typeof(Canvas), typeof(GraphicRaycaster)).GetComponent<Canvas>()!;
        new SceneObject("events", typeof(EventSystem));

        RichDropdown dropdown = Add<RichDropdown>(canvas, "Dropdown", 110, 150);
        // The field lies where the list of the dropdown will open, so a click on the list could
        // wrongly reach the field.
        RichInputField field = Add<RichInputField>(canvas, "InputField", 130, 100);
        Button button = Add<Button>(canvas, "Button", 90, 40);
        button.GetComponentInChildren<RichTextUI>()!.text = "Set sail";
        field.text = "Harbour 世界";
        dropdown.AddOptions(["Calm", "Windy", "Storm"]);
        List<int> changes = [];
        dropdown.onValueChanged!.AddListener(changes.Add);
        dropdown.captionText!.sharedMaterial = Resources.Load<Material>("_Fonts/Outlined");
        TestEngine.Frame();
        Assert.Equal(0.45f, dropdown.captionText.sharedMaterial!.GetFloat("_OutlineWidth"));
        Assert.Equal("Calm", dropdown.captionText!.text);
        TestInput.Click(110, 150);
        Assert.True(dropdown.isOpen);
        TestEngine.Frame(0.5f);
        // Three options make a list 104 high, which starts 24 below the dropdown's centre and so
        // reaches from 126 down to 22. A height of 75 is in the middle row, "Windy".
        TestInput.Click(110, 75);
        Assert.Equal([1], changes);
        Assert.Equal("Windy", dropdown.captionText!.text);
        Assert.False(dropdown.isOpen);
        // The click that chose the option must not pass through to the field beneath. Once the
        // list is closed, the next click does reach the field and changes no option.
        Assert.False(field.isFocused);
        TestInput.Click(130, 100);
        Assert.True(field.isFocused);
        Assert.Equal([1], changes);
        // A null entry must not keep the list from opening.
        dropdown.options!.Add(null!); // as scripts may do
        TestInput.Click(110, 150);
        Assert.True(dropdown.isOpen);
    });

    [Fact]
    public void An_open_dropdown_shows_options_that_scripts_change_meanwhile() => TestEngine.Run(() =>
    {
        Game.OpenResources();
        Canvas canvas = new SceneObject("canvas", typeof(Canvas), typeof(GraphicRaycaster)).GetComponent<Canvas>()!;
        new SceneObject("events", typeof(EventSystem));
        RichDropdown dropdown = Add<RichDropdown>(canvas, "Dropdown", 110, 150);
        dropdown.AddOptions(["Calm", "Windy"]);
        TestEngine.Frame();
        TestInput.Click(110, 150);
        // The options are replaced while the list is open, and the next frame must rebuild it.
        dropdown.ClearOptions();
        dropdown.AddOptions(["Hail", "Calm", "Windy"]);
        TestEngine.Frame();
        // A row is 32 high and the list adds 8, so three options give 3 * 32 + 8 = 104. Four would
        // need 136.
        Assert.Equal(104, ((RectTransform)dropdown.transform.Find("List")!).rect.height);
        Assert.Equal("Calm", dropdown.transform.Find("List/Items/Item 1")!.GetComponentInChildren<RichTextUI>()!.text);
        // The dropdown is copied while its list is open, so the copy must not keep the old rows
        // beside its own four.
        RichDropdown copy = Object.Instantiate(dropdown, canvas.transform)!;
        copy.AddOptions(["Storm"]);
        copy.Open();
        Assert.Equal(1 + 4, copy.transform.Find("List/Items")!.childCount); // including the template of the items
        Assert.Equal(126, ((RectTransform)copy.transform.Find("List")!).rect.height); // limited by the screen's lower edge
        // The copy has to be gone at once, or it could catch the mouse events meant for the
        // dropdown.
        Object.DestroyNow(copy.sceneObject);
        // Press and release are in different frames, with a change of the text in between. If the
        // update replaced the pressed row, the release would no longer count as a click on it.
        TestInput.Mouse(true, 110, 75);
        TestEngine.Frame();
        dropdown.options![1].text = "Calm for 3 hours"; // like a countdown that changes while the mouse button is down
        TestEngine.Frame();
        TestInput.Mouse(false, 110, 75);
        TestEngine.Frame();
        Assert.Equal("Calm for 3 hours", dropdown.captionText!.text);
    });

    [Fact]
    public void A_dropdown_opens_on_world_canvases_and_its_list_ends_at_the_screens_edge() => TestEngine.Run(() =>
    {
        Game.OpenResources();
        Canvas canvas = new SceneObject("canvas", typeof(Canvas), typeof(GraphicRaycaster)).GetComponent<Canvas>()!;
        new SceneObject("events", typeof(EventSystem));
        RichDropdown dropdown = Add<RichDropdown>(canvas, "Dropdown", 110, 130);
        dropdown.AddOptions(["Calm", "Windy", "Storm", "Hail"]); // the list needs a height of 136, but there is space for only 106
        TestEngine.Frame();
        TestInput.Click(110, 130);
        var list = (RectTransform)dropdown.transform.Find("List")!;
        // The list starts 24 below the dropdown's centre, at 130 - 24 = 106, and is cut off at the
        // lower edge of the screen.
        Assert.Equal(Rect.MinMaxRect(10, 0, 210, 106), list.GetWorldRect());
        dropdown.Close();

        // The orthographic size is half the visible height. With the camera at a height of 90, the
        // view reaches from 0 to 180, so the click positions from before stay valid.
        Camera camera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        (camera.orthographic, camera.orthographicSize) = (true, 90);
        camera.transform.position = new Vector3(160, 90, -10);
        canvas.placement = CanvasPlacement.World; // covers the same area of the screen as before
        TestEngine.Frame();
        TestInput.Click(110, 130);
        // This is 16 below the upper edge of the list, in the first row. Choosing the option that
        // is already selected still closes the list.
        TestInput.Click(110, 90);
        Assert.Equal((false, 0), (dropdown.isOpen, dropdown.value));
        TestInput.Click(110, 130);
        // This is 51 below the upper edge, past the 32 of the first row, so it selects option 1.
        TestInput.Click(110, 55);
        Assert.Equal((false, 1), (dropdown.isOpen, dropdown.value));
    });
}
