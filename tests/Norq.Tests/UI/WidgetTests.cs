/*
 * Exercises the game's UI components inside a running test engine, from lists of colours to
 * scrolling, layout and typed text. Tests build their objects with Add and Canvas, let frames pass
 * so that layout, typing or fading can happen, and compare the outcome with numbers that follow
 * from the sizes and times they chose. Pointer input takes one of two ways: TestInput moves a
 * simulated mouse, for which the test first creates an EventSystem, or the test calls the handlers
 * itself with its own event data. Where an assertion follows a change without a frame between
 * them, the change must take effect at once.
 */
using System.Collections.Generic;
using System.Linq;
using Engine;
using Engine.EventSystems;
using Engine.UI;
using Norq.Lua;
using Norq.Tests.App;
using Norq.Tests.Platforms;
using Norq.UI;
using Text;
using Xunit;

namespace Norq.Tests.UI;

/// <summary>The game's own UI components, on a screen of 320 x 180 pixels.</summary>
public class WidgetTests
{
    /// <summary>
    /// Puts the component on a new object with a RectTransform. The size is written as sizeDelta,
    /// so it is the real size as long as the anchors aren't stretched. Without a parent the object
    /// stays at the root of the scene.
    /// </summary>
    static T Add<T>(Transform? parent = null, float width = 100, float height = 100) where T : Component
    {
        var made = new SceneObject(typeof(T).Name, typeof(RectTransform), typeof(T));
        made.transform.SetParent(parent, false);
        ((RectTransform)made.transform).sizeDelta = new Vector2(width, height);
        return made.GetComponent<T>()!;
    }

    static Transform Canvas() => new SceneObject("canvas", typeof(Canvas), typeof(GraphicRaycaster)).transform;

    [Fact]
    public void Colours_are_found_by_index_or_name_and_converted_to_hex() => TestEngine.Run(() =>
    {
        Image image = Add<Image>();
        var list = image.sceneObject.AddComponent<ColorList>();
        // Indexes start at 1, and 0 means that nothing has been chosen yet. A colour that isn't
        // found gives eight zeros.
        Assert.Equal((0, "00000000"), (list.GetIndex(), list.ToHtmlStringRGBA(1)));
        list.items =
        [
            new() { name = "sea", color = new Color(0.2f, 0.4f, 0.6f, 0.5f) },
            new() { name = "coral", color = Color.red }, new() { name = "sea", color = Color.red },
        ];
        // Of these four calls the first one counts. The list has three entries, so 0 and 4 are out
        // of range, and names are ignored while "rename" is off. The index therefore stays 2.
        list.Use(2);
        list.Use(0);
        list.Use(4);
        list.Use("sea");
        // The parts 0.2, 0.4 and 0.6 of 255 are 51, 102 and 153, or 33, 66 and 99 in hex. Contains
        // finds a name even while "rename" is off.
        Assert.Equal((2, "336699", "00000000", true),
            (list.GetIndex(), list.ToHtmlStringRGBA(1), list.ToHtmlStringRGBA("sea"), list.Contains("coral")));
        // Now names are looked up. Two entries are called "sea" and the first one wins, so the
        // index becomes 1. This result includes the alpha: half of 255 is rounded up to 128, which
        // is 80 in hex.
        list.rename = true;
        list.Use("sea");
        Assert.Equal((1, "33669980", "00000000"), (list.GetIndex(), list.ToHtmlStringRGBA("sea"), list.ToHtmlStringRGBA("land")));
    });

    [Fact]
    public void Buttons_choose_materials_and_sprites_by_name_or_number() => TestEngine.Run(() =>
    {
        Image image = Add<Image>();
        MaterialList materials = image.sceneObject.AddComponent<MaterialList>();
        SpriteList sprites = image.sceneObject.AddComponent<SpriteList>();
        Material glass = new(Shader.Find("Engine/Canvas")), gold = new(glass);
        Sprite coin = Sprite.Create(new Texture2D(32, 16), new Rect(0, 0, 32, 16), Vector2.zero);
        materials.items = [new() { name = "glass", material = glass }, new() { name = "gold", material = gold }];
        (materials.rename, sprites.items) = (true, [new(), new() { sprite = coin }]);
        Button button = Add<Button>();
        // Gives the button a new event with a single call, so that targets of earlier presses
        // aren't called again. The text and the number are both filled in, and "kind" decides
        // which of them the method receives.
        void Press(Component target, string method, ArgumentKind kind = ArgumentKind.None)
        {
            button.onClick = new();
            button.onClick.AddAuthored(new() { target = target, method = method, kind = kind, text = "gold", integer = 2 });
            button.onClick.Invoke();
        }
        Press(materials, "Use", ArgumentKind.Text);
        Assert.Same(gold, image.material);
        materials.Use(1);
        Assert.Same(glass, image.material);
        // Passes the number 2 and so picks the second entry, the coin. The call after it passes no
        // argument and resizes the image to the 32 x 16 pixels of the sprite.
        Press(sprites, "Use", ArgumentKind.Integer);
        Press(sprites, "UseNativeSize");
        Assert.Equal((coin, new Vector2(32, 16), 2), (image.sprite, image.rectTransform.sizeDelta, sprites.GetIndex()));
    });

    [Theory]
    [InlineData(false, 12, 2)]
    [InlineData(true, 2, -8)]
    public void Templates_can_be_copied_by_name(bool keepsPosition, float x, float localX) => TestEngine.Run(() =>
    {
        SceneObject lamp = SceneObject.CreateTemplate("lamp"), street = new("street");
        (lamp.transform.localPosition, street.transform.localPosition) = (new Vector3(2, 0, 0), new Vector3(10, 0, 0));
        TemplateList list = street.AddComponent<TemplateList>();
        (list.rename, list.items) = (true, [new() { name = "lamp", template = lamp }]);
        // The street is at 10 and the template at 2. If the position isn't kept, the 2 is taken as
        // local, which gives 10 + 2 = 12 in the world. If it is kept, the copy stays at 2 in the
        // world, which is 2 - 10 = -8 locally.
        Transform made = list.Instantiate("lamp", street.transform, keepsPosition)!.transform;
        Assert.Equal((street.transform, x, localX), (made.parent, made.position.x, made.localPosition.x));
        Assert.Null(list.Instantiate("tree"));
    });

    [Theory]
    // The visible text before the first step, and after each one. Most steps add one letter, together with any tag before it.
    [InlineData("Hi <color=#FF0000>red</color>!",
        "|H|Hi|Hi |Hi <color=#FF0000>r|Hi <color=#FF0000>re|Hi <color=#FF0000>red"
        + "|Hi <color=#FF0000>red</color>!|Hi <color=#FF0000>red</color>!")]
    [InlineData("a>b", "|a|a>|a>b")]
    [InlineData("1<2", "|1|1<|1<2")]
    [InlineData("a\U0001F600!", "|a|a\U0001F600|a\U0001F600|a\U0001F600!")] // typing an emoji takes as long as typing two letters
    [InlineData("", "|")]
    public void A_typewriter_never_splits_a_tag_or_an_emoji(string text, string steps) => TestEngine.Run(() =>
    {
        RichTextUI shown = Add<RichTextUI>();
        var effect = shown.sceneObject.AddComponent<RichTextEffect>();
        List<string> texts = [];
        // At 8 letters per second, a frame of 1/8 second types one letter.
        effect.RunTypewriter(text, 8);
        // The limit of 20 frames keeps a typewriter that never finishes from hanging the test. The
        // assertion after the loop tells the two ways out apart.
        for (int i = 0; i < 20 && !effect.IsFinished; i++)
        {
            texts.Add(shown.text!);
            TestEngine.Frame(1 / 8f);
        }
        Assert.True(effect.IsFinished);
        // The final text is added once more after the loop. In the first case it therefore appears
        // twice, because the effect was still unfinished one frame after its last letter. An empty
        // text also needs one frame, so its two empty entries are joined to "|".
        texts.Add(shown.text!);
        Assert.Equal(steps, string.Join('|', texts));
    });

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_text_of_a_dialogue_can_be_set_before_it_is_shown(bool isTyped) => TestEngine.Run(() =>
    {
        Transform window = Canvas();
        // The window is closed while the text is set, so the effect has to remember the request
        // until the window opens.
        window.sceneObject.SetActive(false);
        RichTextUI shown = Add<RichTextUI>(window);
        shown.text = "Here stands what they say";
        var effect = shown.sceneObject.AddComponent<RichTextEffect>();
        if (isTyped) effect.RunTypewriter("Harbour", 8);
        else effect.Text = "Harbour";
        window.sceneObject.SetActive(true);
        // No frame has passed since the window opened. The old text must be gone already, or it
        // would flash up before the dialogue starts.
        Assert.Equal(isTyped ? "" : "Harbour", shown.text);
        TestEngine.Frame(1);
        Assert.Equal("Harbour", shown.text);
    });

    [Fact]
    public void A_typewriter_can_be_stopped_and_can_start_after_a_fixed_text() => TestEngine.Run(() =>
    {
        RichTextUI shown = Add<RichTextUI>();
        var effect = shown.sceneObject.AddComponent<RichTextEffect>();
        // With a speed of 0 the typewriter shows an empty text and never finishes, however much
        // time passes. The next call replaces it while it is still running.
        effect.RunTypewriter("never", 0);
        for (int i = 0; i < 5; i++) TestEngine.Frame(1);
        Assert.Equal((false, ""), (effect.IsFinished, shown.text));
        effect.RunTypewriter("Harbour", 8);
        // A quarter of a second at 8 letters per second types "Ha". Stopping keeps these letters
        // and counts as finished.
        TestEngine.Frame(1 / 4f);
        effect.StopTypewriter();
        TestEngine.Frame(1);
        Assert.Equal((true, "Ha"), (effect.IsFinished, shown.text));
        // The second argument is shown from the first step on, and the first argument is typed
        // after it. The test advances the steps itself here, without any frames.
        var steps = effect.GetTypewriter(" light", "The", 1000);
        steps.MoveNext();
        Assert.Equal("The", shown.text);
        while (steps.MoveNext()) { }
        Assert.Equal("The light", shown.text);

        effect.RunTypewriter("Harbour", 8);
        // The text disappears while it is being typed. The typewriter must then end, or code that
        // waits for IsFinished would wait forever.
        Engine.Object.DestroyNow(shown);
        using LogLines log = new();
        TestEngine.Frame(1 / 4f);
        Assert.True(effect.IsFinished);
    });

    [Theory]
    [InlineData(0.5f, 0, 0, true)]
    [InlineData(0.5f, 45, 45, false)]
    [InlineData(0.5f, 24, 24, true)]
    [InlineData(0, 50, 50, true)]
    [InlineData(0, 95, 95, false)]
    public void Only_the_inside_of_an_images_outline_can_be_clicked(float pivot, float x, float y, bool isHit) => TestEngine.Run(() =>
    {
        ImagePhysicsShapeRaycasting image = Add<ImagePhysicsShapeRaycasting>(Canvas());
        // The test points are relative to the pivot. With a pivot of 0 the middle of the image is
        // at (50, 50), so that point is a hit, and (95, 95) is 45 to the right and 45 above it.
        image.rectTransform.pivot = new Vector2(pivot, pivot);
        image.sprite = Sprite.Create(new Texture2D(256, 256), new Rect(0, 0, 256, 256), new Vector2(0.5f, 0.5f));
        // The outline is a diamond whose corners touch the middles of the image's edges. A point
        // is inside if its two distances from the centre add up to less than about 50: 24 + 24 =
        // 48 is a hit, 45 + 45 = 90 is not.
        image.sprite!.physicsShape = [new(1.28f, 0), new(0, 1.28f), new(-1.28f, 0), new(0, -1.28f)];
        TestEngine.Frame();
        Vector3 point = image.transform.TransformPoint(new Vector3(x, y, 0));
        Assert.Equal(isHit, image.IsRaycastLocationValid(RectTransformUtility.WorldToScreenPoint(null, point), null));
    });

    [Fact]
    public void Clicks_are_forwarded_and_clicked_links_are_reported() => TestEngine.Run(() =>
    {
        Game.OpenResources();
        new SceneObject("events", typeof(EventSystem), typeof(InputModule));
        Transform canvas = Canvas();
        RaycastArea area = Add<RaycastArea>(canvas, 320, 180);
        // The button has no size, so the mouse can't hit it. Its click count rises only through
        // forwarding.
        Button target = Add<Button>(canvas, 0, 0);
        int clicks = 0;
        target.onClick!.AddListener(() => clicks++);
        var filter = area.sceneObject.AddComponent<PointerEventFilter>();
        filter.target = target.sceneObject;
        // The two filters point at each other. One click on the area must still arrive at the
        // button once and not go round in circles.
        var back = target.sceneObject.AddComponent<PointerEventFilter>();
        (back.target, back.hasPointerClick) = (area.sceneObject, true);
        // Of the three clicks the second one counts. The first comes before the filter forwards
        // clicks, and the third after the area has stopped receiving them.
        TestInput.Click(160, 90);
        filter.hasPointerClick = true;
        TestInput.Click(160, 90);
        area.SetRayCast(false);
        TestInput.Click(160, 90);
        Assert.Equal(1, clicks);

        RichTextUI text = Add<RichTextUI>(canvas, 320, 180);
        (text.text, text.fontSize) = ("<link=rocks>WWW</link><link=>WWW</link>", 30);
        List<string> links = [];
        text.sceneObject.AddComponent<OpenHyperlink>().clickEvent!.AddListener(links.Add);
        TestEngine.Frame();
        // The visible text is "WWWWWW", so letters 1 and 4 are the middle ones of the two links.
        // The second link has an empty id and must not be reported, and neither must the click in
        // the corner.
        foreach (int letter in (int[])[1, 4])
        {
            Assert.True(text.TryGetCharacterRect(letter, out Rect rect));
            Vector2 point = RectTransformUtility.WorldToScreenPoint(null, text.transform.TransformPoint(rect.center.xy()));
            TestInput.Click((int)point.x, (int)point.y);
        }
        TestInput.Click(1, 1);
        Assert.Equal(["rocks"], links);
    });

    [Fact]
    public void Drags_across_a_list_scroll_the_view_around_it() => TestEngine.Run(() =>
    {
        ScrollRect outer = Add<ScrollRect>(Canvas());
        NestableScrollRect inner = Add<NestableScrollRect>(outer.transform);
        outer.content = Add<Image>(outer.transform, 400, 400).rectTransform;
        inner.content = Add<Image>(inner.transform, 400, 400).rectTransform;
        (outer.vertical, inner.horizontal) = (false, false);
        outer.movement = inner.movement = ScrollMovement.Unrestricted;
        foreach (Vector2 step in (Vector2[])[new(20, 5), new(5, 20), new(10, 10)])
        {
            // The delta at the beginning of a drag decides which view scrolls. (20, 5) moves the
            // outer one by 20 and (5, 20) the inner one by 20. The tie (10, 10) goes to the inner
            // one, which ends at 30.
            var drag = new PointerEventData { position = new Vector2(100, 100), delta = step };
            inner.OnInitializePotentialDrag(drag);
            inner.OnBeginDrag(drag);
            drag.position += step;
            inner.OnDrag(drag);
            inner.OnEndDrag(drag);
        }
        Assert.Equal((new Vector2(20, 0), new Vector2(0, 30)), (outer.content.anchoredPosition, inner.content.anchoredPosition));

        // Two fingers drag at the same time, each in its own direction.
        PointerEventData[] fingers = [new() { delta = new Vector2(9, 0) }, new() { delta = new Vector2(0, 9) }];
        // Both drags begin before either finger moves, so one shared direction for the whole view
        // would fail. The fingers then add 7 to each view: 20 + 7 = 27 and 30 + 7 = 37.
        foreach (PointerEventData finger in fingers) inner.OnBeginDrag(finger);
        foreach (PointerEventData finger in fingers)
        {
            finger.position += new Vector2(7, 7);
            inner.OnDrag(finger);
            inner.OnEndDrag(finger);
        }
        Assert.Equal((new Vector2(27, 0), new Vector2(0, 37)), (outer.content.anchoredPosition, inner.content.anchoredPosition));

        // A script can end all drags with OnEndDrag(null). After that, moving the fingers has no effect.
        foreach (PointerEventData finger in fingers) inner.OnBeginDrag(finger);
        inner.OnEndDrag(null);
        foreach (PointerEventData finger in fingers)
        {
            finger.position += new Vector2(7, 7);
            inner.OnDrag(finger);
        }
        Assert.Equal((new Vector2(27, 0), new Vector2(0, 37)), (outer.content.anchoredPosition, inner.content.anchoredPosition));
    });

    [Fact]
    public void The_whole_drag_decides_which_list_scrolls_and_not_its_last_step() => TestEngine.Run(() =>
    {
        new SceneObject("events", typeof(EventSystem));
        ScrollRect list = Add<ScrollRect>(Canvas());
        // The list's content is assigned inside the argument, so the strip becomes a child of the
        // content.
        NestableScrollRect strip = Add<NestableScrollRect>(list.content = Add<Image>(list.transform, 400, 400).rectTransform);
        (strip.content, strip.vertical, list.movement) = (Add<Image>(strip.transform).rectTransform, false, ScrollMovement.Unrestricted);
        TestEngine.Frame();
        TestInput.MoveMouse(160, 90);
        TestEngine.Frame();
        // At the third point the mouse has moved by (3, -4) in all, which is mostly downwards,
        // although its last step (3, 0) was sideways. The list must therefore take the drag and
        // follow it down, and not the strip.
        TestInput.Drag((160, 90), (160, 86), (163, 86), (163, 60));
        Assert.InRange(list.content.anchoredPosition.y, -40, -20);
    });

    /// <summary>
    /// While the player drags a list by one of its rows, the row is deactivated or moved to a pool. The list must then spring back.
    /// </summary>
    [Theory]
    [InlineData(typeof(DragHandler), false, false)]
    [InlineData(typeof(NestableScrollRect), true, false)]
    [InlineData(typeof(DragHandler), false, true)]
    [InlineData(typeof(NestableScrollRect), true, true)]
    public void A_list_springs_back_when_the_dragged_row_is_removed(System.Type kind, bool isPooled, bool hasStrip) => TestEngine.Run(() =>
    {
        new SceneObject("events", typeof(EventSystem));
        SceneObject pool = new("pool");
        pool.SetActive(false);
        ScrollRect list = Add<ScrollRect>(Canvas());
        list.content = Add<Image>(list.transform).rectTransform;
        Image row = Add<Image>(list.content);
        // A nested view that doesn't scroll vertically passes this downward drag on to the list.
        // With DragHandler as the kind, there is nothing to set.
        if (row.sceneObject.AddComponent(kind) is NestableScrollRect inner) inner.vertical = false;
        // The strip lies on top of the row and covers it, so the drag then starts two levels below
        // the list.
        if (hasStrip) Add<Image>(row.transform).sceneObject.AddComponent<NestableScrollRect>().vertical = false;
        TestEngine.Frame();
        TestInput.MoveMouse(160, 90);
        // The button is never released in this test. The list has to notice by itself that the row
        // is gone, because no mouse event will end the drag.
        TestInput.Mouse(true, 160, 90);
        foreach (float y in (float[])[80, 40])
        {
            TestEngine.Frame();
            TestInput.MoveMouse(160, y);
        }
        TestEngine.Frame();
        // The mouse has moved down by 50, but the content follows by less, because it is already
        // being pulled beyond its end.
        Assert.InRange(list.content.anchoredPosition.y, -40, -10);
        if (isPooled) row.transform.SetParent(pool.transform);
        else row.sceneObject.SetActive(false);
        for (int i = 0; i < 100; i++) TestEngine.Frame();
        Assert.Equal(0, list.content.anchoredPosition.y, 0.1f);
    });

    [Fact]
    public void The_rows_of_a_list_are_shifted_along_its_curve() => TestEngine.Run(() =>
    {
        RectTransform view = Add<Image>(Canvas(), 50, 100).rectTransform;
        CurveLayoutGroup list = Add<CurveLayoutGroup>(view, 50, 100);
        (list.viewport, list.curve) = (view, AnimationCurve.Linear(0, 0.1f, 1, 1.1f));
        // Cells are 20 high, so the first one's centre is at 90% of the view's height. The curve
        // gives 0.9 + 0.1 = 1 there, and 1 times the view's width of 50 shifts the cell by 50.
        // Without a shift, a cell that is 10 wide has its centre at 5, which the assertions
        // subtract.
        RectTransform[] cells = [.. Enumerable.Range(0, 12).Select(_ => Add<Image>(list.transform, 10, 20).rectTransform)];
        TestEngine.Frame();
        // The curve shifts cells to the right: by 5 at the bottom of the view, and by 55 at the top.
        Assert.Equal([50, 40, 30, 20, 10, 5], cells.Take(6).Select(cell => (int)System.MathF.Round(cell.anchoredPosition.x - 5)));
        // Cells that are more than one view height away from the view aren't shifted.
        Assert.Equal(0, cells[11].anchoredPosition.x - 5, 3);
        // Moving the list up by one cell height puts the second cell where the first one was, so
        // it takes over the shift of 50.
        list.transform.localPosition += new Vector3(0, 20, 0);
        TestEngine.Frame();
        TestEngine.Frame();
        Assert.Equal(50, cells[1].anchoredPosition.x - 5, 3);

        // The shift is a fraction of the view's width, so doubling the width to 100 doubles it to
        // 100.
        view.sizeDelta = new Vector2(100, 100);
        TestEngine.Frame();
        TestEngine.Frame();
        Assert.Equal(100, cells[1].anchoredPosition.x - 5, 3);
        view.localScale = default; // as in a window that is about to open
        // Forces a layout while the scale is zero. The cells must be back in their places one
        // frame after the scale returns.
        list.MarkLayoutDirty();
        TestEngine.Frame();
        view.localScale = Vector3.one;
        TestEngine.Frame();
        Assert.Equal(100, cells[1].anchoredPosition.x - 5, 3);
    });

    /// <summary>
    /// Angles count from straight down, 30 degrees apart at a distance of 100. Centred children are
    /// spread evenly: three are at -30, 0 and 30 degrees, and 100 * sin(30) = 50 and 100 * cos(30)
    /// = 87 give the outer ones. Left alignment starts straight down and goes on to the right, and
    /// right alignment the other way. Both are also shifted by the group's size: (0, -100) becomes
    /// (-20, -90) for UpperLeft.
    /// </summary>
    [Theory]
    [InlineData(TextAnchor.UpperCenter, 3, "-50,-87 0,-100 50,-87")]
    [InlineData(TextAnchor.MiddleCenter, 4, "-71,-71 -26,-97 26,-97 71,-71")]
    [InlineData(TextAnchor.UpperLeft, 2, "-20,-90 30,-77")]
    [InlineData(TextAnchor.LowerRight, 2, "20,-90 -30,-77")]
    public void Children_are_placed_on_a_circle(TextAnchor alignment, int count, string positions) => TestEngine.Run(() =>
    {
        RadialLayoutGroup group = Add<RadialLayoutGroup>(Canvas(), 20, 10);
        for (int i = 0; i < count; i++) Add<Image>(group.transform);
        (group.fDistance, group.PaddingAngle, group.childAlignment) = (100, 30, alignment);
        TestEngine.Frame();
        Assert.Equal(positions, string.Join(' ',
            group.transform.Cast<Transform>().Select(child => $"{child.localPosition.x:0},{child.localPosition.y:0}")));
    });

    [Fact]
    public void A_rectangle_covers_the_given_fractions_of_its_parent() => TestEngine.Run(() =>
    {
        RectTransformSizePercent element = Add<RectTransformSizePercent>(Canvas());
        (element.min, element.max) = (new Vector2(0, 0.5f), new Vector2(1, 0.515f));
        TestEngine.Frame();
        // Both lower fractions are raised by 0.002 and the right one is lowered by 0.002, while
        // the upper fraction of 0.515 is kept as it is.
        Assert.Equal(new Vector2(0.002f, 0.502f), element.rectTransform.anchorMin);
        Assert.Equal(new Vector2(0.998f, 0.515f), element.rectTransform.anchorMax);
        // With a zero sizeDelta, the anchors alone determine the size.
        Assert.Equal(Vector2.zero, element.rectTransform.sizeDelta);
    });

    [Fact]
    public void An_element_moves_along_the_border() => TestEngine.Run(() =>
    {
        // The border belongs to the rectangle in "parent", which isn't the element's parent in the
        // scene.
        UIMoveEffect element = Add<UIMoveEffect>(Canvas());
        (element.parent, element.speed) = (Add<Image>(null, 100, 50).rectTransform, 30);
        List<string> path = [];
        for (int i = 0; i < 13; i++)
        {
            TestEngine.Frame();
            path.Add($"{element.transform.localPosition.x},{element.transform.localPosition.y}");
        }
        // The element starts at the lower left corner and moves 30 per frame, anticlockwise. It
        // stops at each corner and drops the rest of the step: from 40 it goes to 50 and not 20
        // further up. One round takes 12 frames, and the 13th repeats the first position.
        Assert.Equal("-20,-25 10,-25 40,-25 50,-25 50,5 50,25 20,25 -10,25 -40,25 -50,25 -50,-5 -50,-25 -20,-25", string.Join(' ', path));
    });

    [Fact]
    public void A_quad_is_skewed_and_its_vertices_are_offset() => TestEngine.Run(() =>
    {
        Image image = Add<Image>(Canvas(), 10, 10);
        image.rectTransform.pivot = new Vector2(0.5f, 0);
        SkewMeshEffect skew = image.sceneObject.AddComponent<SkewMeshEffect>();
        (skew.hSkew, skew.offsetV0) = (0.5f, new Vector3(-3, 0, 0));
        var recorder = image.sceneObject.AddComponent<ChartTests.VertexRecorder>();
        TestEngine.Frame();
        Assert.Equal("-8,0 0,10 10,10 10,10 5,0 -8,0", string.Join(' ', recorder.positions));
        // The animation finds the field by these strings, so they must change when the class or
        // the field is renamed. A skew of 1 moves the top corners by 10, to 5 and 15, and the
        // changed field alone must cause a new mesh.
        FieldCurve tilt = new() { type = "Norq.UI.SkewMeshEffect", field = "hSkew", times = [0], values = [1] };
        image.sceneObject.AddComponent<Engine.Animation>().clip = new AnimationClip { curves = [tilt] };
        image.GetComponent<Engine.Animation>()!.Play();
        TestEngine.Frame();
        Assert.Equal("-8,0 5,10 15,10 15,10 5,0 -8,0", string.Join(' ', recorder.positions));
    });

    /// <summary>
    /// Counts how often a graphic's mesh is built, and leaves the mesh as it is.
    /// </summary>
    public sealed class RebuildCounter : Component, IMeshModifier
    {
        public int built;

        public void ModifyMesh(VertexList mesh) => built++;
    }

    [Fact]
    public void Post_processing_fades_to_its_new_weight() => TestEngine.Run(() =>
    {
        var scene = new SceneObject();
        scene.SetActive(false);
        VolumeController controller = scene.AddComponent<VolumeController>();
        Volume volume = controller.GetComponent<Volume>()!;
        // The fade is requested while the object is inactive, and its weight must be there as soon
        // as the object is activated.
        controller.Fade(0);
        scene.SetActive(true);
        Assert.Equal(0, volume.weight);
        controller.Fade(1, 2);
        // Eight frames are one of the two seconds, so the weight is about a half. Ten more frames
        // go past the end, where the weight must be exactly 1.
        for (int i = 0; i < 8; i++) TestEngine.Frame(0.125f);
        Assert.Equal(0.5f, volume.weight, 0.125f);
        for (int i = 0; i < 10; i++) TestEngine.Frame(0.125f);
        Assert.Equal(1, volume.weight);
    });

    /// <summary>
    /// Without the "cloud" feature nothing is reserved. The configured area of 32 x 18 pixels is
    /// divided by the canvas scale of 0.5, which gives 64 x 36. The default size is used without
    /// this division.
    /// </summary>
    [Theory]
    [InlineData("", false, 0, 0)]
    [InlineData("cloud", true, 178, 74)]
    [InlineData("cloud", false, 64, 36)]
    public void The_area_that_cloud_gaming_covers_is_reserved(string features, bool useDefaultSize, float width, float height) =>
        Services.Run(() =>
        {
            using PhoneCalls phone = new("utils.NativeUtils");
            phone.Answer("GetGameConfig", features).Answer("CustomDisabledArea", "0_0_32_18");
            Platform.ForgetConfig();
            Transform canvas = Canvas();
            // The canvas stays inactive until the scale and the component's options are set,
            // because the size has to be right as soon as it is activated.
            canvas.sceneObject.SetActive(false);
            canvas.GetComponent<Canvas>()!.scaleFactor = 0.5f;
            CloudCapsureArea area = Add<CloudCapsureArea>(canvas);
            area.useDefaultSize = useDefaultSize;
            canvas.sceneObject.SetActive(true);
            Platform.ForgetConfig(); // the features are cached, but later tests have others
            Assert.Equal(new Vector2(width, height), area.rectTransform.sizeDelta);
        });

    [Fact]
    public void An_unchanged_screen_rebuilds_no_meshes_and_leaves_no_garbage() => TestEngine.Run(() =>
    {
        Transform canvas = Canvas();
        CurveLayoutGroup list = Add<CurveLayoutGroup>(canvas);
        list.viewport = (RectTransform)canvas;
        Graphic[] graphics =
        [
            Add<Image>(list.transform), Add<RadarChart>(canvas), Add<RadarChartAnimated>(canvas),
            Add<ImagePhysicsShapeRaycasting>(canvas), Add<RaycastArea>(canvas),
        ];
        foreach (Graphic graphic in graphics) graphic.sceneObject.AddComponent<RebuildCounter>();
        Component[] widgets =
        [
            Add<RectTransformSizePercent>(canvas), Add<RadialLayoutGroup>(canvas), Add<NestableScrollRect>(canvas),
            Add<UIUberEffectsModifier>(canvas), Add<UIUberEffects>(canvas), Add<SkewMeshEffect>(canvas), Add<CloudCapsureArea>(canvas),
        ];
        // Gives each widget a graphic to work on. These images have no counters, so the rebuilds
        // that are compared are those of the graphics above.
        foreach (Component widget in widgets) widget.sceneObject.AddComponent<Image>();
        // Two seconds pass first, so that the first layout and the initial mesh builds are over
        // before anything is measured.
        for (int i = 0; i < 8; i++) TestEngine.Frame(0.25f);
        int Built() => canvas.GetComponentsInChildren<RebuildCounter>().Sum(counter => counter.built);
        int before = Built();
        Assert.Equal(0, TestEngine.Garbage());
        Assert.Equal(before, Built());
    });
}
