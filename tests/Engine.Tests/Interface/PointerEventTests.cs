/*
 * Checks how mouse and finger input becomes events, and how buttons, sliders, toggles and scroll
 * views react to it. A test builds objects on a screen, queues input with TestInput and lets
 * TestEngine.Frame process it. It then compares the texts a Listener has recorded, in order, or
 * the state of the widget. Many tests change the scene in the middle of a press, drag or hover,
 * because whatever has begun for a handler must also end for it. The later tests set scroll
 * positions and toggles from code, where the order of assignments and layout matters.
 */
using System;
using System.Linq;
using Engine.EventSystems;
using Engine.UI;
using Text;
using Xunit;

namespace Engine.Tests;

/// <summary>
/// Positions are in pixels from the lower left corner of the screen. MoveMouse, Mouse, Finger and
/// Scroll need a following TestEngine.Frame to take effect, while the results of Click and Drag are
/// checked without one.
/// </summary>
public class PointerEventTests
{
    [Fact]
    public void Clicks_and_drags_reach_the_nearest_handler_among_the_parents() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Image panel = Screen.Add<Image>(canvas, 20, 20, 200, 100);
        Listener listener = panel.sceneObject.AddComponent<Listener>();
        Screen.Add<Image>(panel, 10, 10, 50, 50, Color.red);
        TestEngine.Frame();

        // The point lies on the red child, which covers 30 to 80 in both directions and has no
        // handler of its own. The events therefore have to climb to the panel's listener. The
        // second click brings no new "over", because the mouse has stayed where it was.
        TestInput.Click(50, 50);
        TestInput.Click(50, 50);
        Assert.Equal(["over", "down", "up", "click 1", "down", "up", "click 2"], listener.events);

        listener.events.Clear();
        TestInput.Drag((50, 50), (53, 50), (60, 50), (300, 170));
        // Three pixels don't start a drag yet. A drag prevents the click, and continues outside the panel.
        Assert.Equal(["down", "begin", "drag", "away", "drag", "up", "end"], listener.events);
        // The drag ended at (300, 170), beyond the panel's right edge at 220 and its top edge at
        // 120, so nothing lies under the pointer.
        Assert.False(EventSystem.current!.IsPointerOverSceneObject());
    });

    [Fact]
    public void A_release_and_a_press_in_one_frame_keep_their_order() => TestEngine.Run(() =>
    {
        Listener listener = Screen.Add<Image>(Screen.Open(), 0, 0, 50, 50).sceneObject.AddComponent<Listener>();
        TestEngine.Frame();
        TestInput.MoveMouse(20, 20);
        TestInput.Mouse(true, 20, 20);
        TestEngine.Frame();
        // The button is down before and after this frame. Code that compared just these two states
        // would miss the release, and with it the first click and the second press.
        TestInput.Mouse(false, 20, 20);
        TestInput.Mouse(true, 20, 20);
        TestEngine.Frame();
        TestInput.Mouse(false, 20, 20);
        TestEngine.Frame();
        Assert.Equal(["over", "down", "up", "click 1", "down", "up", "click 2"], listener.events);
    });

    [Fact]
    public void All_clicks_of_a_slow_frame_count_at_their_own_positions() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Listener[] buttons =
            [.. Enumerable.Range(0, 2).Select(i => Screen.Add<Image>(canvas, i * 100, 0, 50, 50).sceneObject.AddComponent<Listener>())];
        TestEngine.Frame();
        // Button 0 covers 0 to 50 and button 1 covers 100 to 150. The first two clicks hit button
        // 0 and the third hits button 1, though the mouse is already at 120 when the frame starts.
        foreach (float x in (float[])[20, 20, 120])
        {
            TestInput.MoveMouse(x, 20);
            TestInput.Mouse(true, x, 20);
            TestInput.Mouse(false, x, 20);
        }
        for (int i = 0; i < 3; i++) TestEngine.Frame();
        Assert.Equal(["over", "down", "up", "click 1", "down", "up", "click 2", "away"], buttons[0].events);
        // The count starts again at 1, although this is the third click in quick succession,
        // because it hits another object than the two before.
        Assert.Equal(["over", "down", "up", "click 1"], buttons[1].events);
        buttons[0].events.Clear();
        TestInput.Finger(0, TouchPhase.Began, 20, 20);
        TestInput.Finger(0, TouchPhase.Moved, 120, 20);
        for (int i = 0; i < 2; i++) TestEngine.Frame();
        // The finger was pressed on button 0 and is now above button 1. The drag still belongs to
        // button 0, which hears "away" before "begin".
        Assert.Equal(["over", "down", "away", "begin", "drag"], buttons[0].events);
    });

    /// <summary>If both taps happen in one frame, the second one mustn't count as a second finger.</summary>
    [Fact]
    public void Two_taps_of_a_finger_are_a_double_click() => TestEngine.Run(() =>
    {
        Listener listener = Screen.Add<Image>(Screen.Open(), 0, 0, 50, 50).sceneObject.AddComponent<Listener>();
        TestEngine.Frame();
        for (int i = 0; i < 2; i++)
        {
            TestInput.Finger(0, TouchPhase.Began, 20, 20);
            TestInput.Finger(0, TouchPhase.Ended, 20, 20);
        }
        for (int i = 0; i < 4; i++)
        {
            TestEngine.Frame();
            // The four queued changes are spread over four frames: press, release, press, release.
            // Hence the mouse button goes down in frames 0 and 2, and one touch is reported in
            // each of the four frames.
            Assert.Equal((1, i % 2 == 0), (Input.touchCount, Input.GetMouseButtonDown(0)));
        }
        // Unlike the mouse, a finger leaves the object when it is lifted, so an "away" follows
        // each tap. The count of clicks must survive this and reach 2.
        Assert.Equal(["over", "down", "up", "click 1", "away", "over", "down", "up", "click 2", "away"], listener.events);
    });

    [Fact]
    public void Of_two_listeners_only_the_disabled_one_is_notified_of_the_end() => TestEngine.Run(() =>
    {
        SceneObject panel = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 50).sceneObject;
        Listener leaver = panel.AddComponent<Listener>(), other = panel.AddComponent<Listener>();
        TestEngine.Frame();
        TestInput.Mouse(true, 20, 20);
        TestEngine.Frame();
        TestInput.MoveMouse(40, 20);
        TestEngine.Frame();
        // Disabling ends the press and the drag for this listener at once, without a frame.
        // Enabling it again right away must not bring it back into the press that is still going
        // on.
        leaver.enabled = false;
        leaver.enabled = true;
        Assert.Equal(["over", "down", "begin", "drag"], other.events);
        Assert.Equal([.. other.events, "up", "end"], leaver.events);
        TestInput.Mouse(false, 40, 20);
        TestEngine.Frame();
        // The first four entries are those compared above. The mouse is released over the panel it
        // was pressed on, so a click arrives between "up" and "end" even though there was a drag.
        Assert.Equal(["up", "click 1", "end"], other.events[4..]);
        // The leaver has six entries from before the release: the four shared ones, "up" and
        // "end". A second "up" after them would report the end of the same press twice.
        Assert.DoesNotContain("up", leaver.events[6..]);
    });

    [Fact]
    public void An_object_that_disappears_during_a_drag_gets_the_end_events_and_no_click_later() => TestEngine.Run(() =>
    {
        Listener listener = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 50).sceneObject.AddComponent<Listener>();
        TestEngine.Frame();
        // Deactivation comes first, since the object can be activated again for the second round.
        // Destruction is final and has to be last.
        foreach (bool isDestroyed in (bool[])[false, true])
        {
            listener.events.Clear();
            TestInput.MoveMouse(20, 20);
            TestInput.Mouse(true, 20, 20);
            TestEngine.Frame();
            TestInput.MoveMouse(40, 20);
            TestEngine.Frame();
            if (isDestroyed) Object.Destroy(listener.sceneObject);
            else listener.sceneObject.SetActive(false);
            TestEngine.Frame();
            // The object vanishes under a mouse that is pressed and dragging, so hover, press and
            // drag must all end, in this order, though the button is still held.
            Assert.Equal(["over", "down", "begin", "drag", "away", "up", "end"], listener.events);
            listener.events.Clear();
            if (!isDestroyed) listener.sceneObject.SetActive(true);
            TestEngine.Frame();
            TestInput.Mouse(false, 40, 20);
            TestEngine.Frame();
            // An object that has come back is hovered again, but the old press is over for it:
            // releasing the mouse gives neither "up" nor "click". A destroyed object hears nothing
            // more.
            Assert.Equal(isDestroyed ? [] : ["over"], listener.events);
            // Takes the mouse off the object, so that the next round begins with a fresh "over".
            // The "away" this causes is cleared at the start of that round.
            TestInput.MoveMouse(200, 100);
            TestEngine.Frame();
        }
    });

    [Fact]
    public void A_component_that_is_destroyed_during_a_drag_gets_the_end_events() => TestEngine.Run(() =>
    {
        Listener listener = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 50).sceneObject.AddComponent<Listener>();
        TestEngine.Frame();
        TestInput.MoveMouse(20, 20);
        TestInput.Mouse(true, 20, 20);
        TestEngine.Frame();
        TestInput.MoveMouse(40, 20);
        TestEngine.Frame();
        Object.Destroy(listener);
        TestEngine.Frame();
        // The object itself stays under the pointer, so there is no "away" here, unlike when the
        // whole object disappears. The press and the drag still have to be ended for the
        // component.
        Assert.Equal(["over", "down", "begin", "drag", "up", "end"], listener.events);
    });

    /// <summary>Deactivates its parent when the pointer leaves, as tooltips do.</summary>
    sealed class Hint : Behaviour, IPointerAwayHandler
    {
        /// <summary>
        /// Needs a parent. The parent becomes inactive while the "away" events are still being
        /// handed out, which is what the test below is about.
        /// </summary>
        public void OnPointerAway(PointerEventData eventData) => transform.parent!.sceneObject.SetActive(false);
    }

    [Fact]
    public void A_panel_that_closes_when_a_finger_replaces_the_mouse_gets_the_away_event() => TestEngine.Run(() =>
    {
        Image panel = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 50);
        Listener listener = panel.sceneObject.AddComponent<Listener>();
        Screen.Add<Image>(panel, 0, 0, 50, 50).sceneObject.AddComponent<Hint>();
        TestEngine.Frame();
        TestInput.MoveMouse(20, 20);
        TestEngine.Frame();
        // The finger touches a point outside the panel and takes over from the mouse, so the hover
        // ends for the hint and for the panel. The hint switches the panel off in its own handler,
        // and the panel must still get one "away", neither none nor two.
        TestInput.Finger(0, TouchPhase.Began, 200, 100);
        TestEngine.Frame();
        Assert.Equal(["over", "away"], listener.events);
    });

    [Fact]
    public void Moving_an_object_under_the_pointer_to_another_panel_moves_the_hover() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Listener[] panels =
            [.. Enumerable.Range(0, 2).Select(i => Screen.Add<Image>(canvas, i * 200, 0, 50, 50).sceneObject.AddComponent<Listener>())];
        // A child counts as part of its panel, so hovering this one also gives panel 0 an "over".
        Listener thing = Screen.Add<Image>(panels[0], 0, 0, 20, 20).sceneObject.AddComponent<Listener>();
        TestEngine.Frame();
        TestInput.MoveMouse(10, 10);
        TestEngine.Frame();
        thing.transform.SetParent(panels[1].transform); // keeps its position on the screen
        TestEngine.Frame();
        string events = string.Join(" | ", new[] { thing, panels[0], panels[1] }.Select(listener => string.Join(' ', listener.events)));
        // The mouse hasn't moved, so the change must be noticed from the new parents alone. The
        // thing stays hovered and hears nothing new. Panel 1 hears "over" although its own area
        // starts at 200 and the pointer is at 10.
        Assert.Equal("over | over away | over", events);
    });

    [Fact]
    public void A_copy_of_a_disabled_toggle_shows_its_state() => TestEngine.Run(() =>
    {
        Toggle toggle = Screen.Add<Toggle>(Screen.Open(), 0, 0, 20, 20);
        toggle.graphic = Screen.Add<Image>(toggle, 0, 0, 20, 20);
        // Disabled before it is copied, so the copy has to show that it is off, with an alpha of
        // 0, without ever being enabled.
        toggle.enabled = false;
        Assert.Equal(0, Object.Instantiate(toggle)!.graphic!.tint.a);
    });

    [Fact]
    public void Hits_respect_masks_groups_rotations_and_disabled_raycasts() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Image back = Screen.Add<Image>(canvas, 0, 0, 100, 100), front = Screen.Add<Image>(canvas, 50, 0, 100, 100);
        Image clipped = Screen.Add<Image>(back, 0, 0, 300, 20);
        back.sceneObject.AddComponent<RectMask2D>();
        CanvasGroup group = front.sceneObject.AddComponent<CanvasGroup>();
        // The hit is worked out during a frame, so the mouse is moved and a frame run before it is
        // read. An expected null means that nothing is hit.
        void Hits(Graphic? expected, float x, float y)
        {
            TestInput.MoveMouse(x, y);
            TestEngine.Frame();
            Assert.Equal(expected?.sceneObject, EventSystem.current!.input.GetLast(Pointer.MOUSE)!.hit.sceneObject);
        }
        TestEngine.Frame();
        // Both images cover this point. The front one was added later and lies above the back one.
        Hits(front, 75, 50);
        Hits(clipped, 20, 10);
        // The clipped image is 300 wide, but the mask of its parent ends at 100, so the part at
        // 200 can't be hit.
        Hits(null, 200, 10);
        group.blocksRaycasts = false;
        Hits(back, 75, 50);
        group.blocksRaycasts = true;
        front.raycastTarget = false;
        Hits(back, 75, 50);
        front.raycastTarget = true;
        front.Rect().localEulerAngles = new Vector3(0, 0, 45); // around its lower left corner
        Hits(front, 55, 60);
        // Without the rotation the front image would cover this point. Seen from the turned image,
        // it lies about 11 pixels below the lower edge, so the back one is hit.
        Hits(back, 95, 30);
        canvas.GetComponent<GraphicRaycaster>()!.enabled = false;
        Hits(null, 75, 50);
    });

    [Fact]
    public void Widgets_react_to_pointer_input() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Image panel = Screen.Add<Image>(canvas, 0, 0, 50, 20);
        Button button = Screen.Add<Image>(panel, 0, 0, 50, 20).sceneObject.AddComponent<Button>();
        int clicks = 0;
        button.onClick!.AddListener(() => clicks++);
        Slider slider = Screen.Add<Image>(canvas, 0, 40, 200, 20).sceneObject.AddComponent<Slider>();
        slider.handleRect = Screen.Add<Image>(slider, 0, 0, 20, 0).Rect();
        slider.handleRect!.pivot = new Vector2(0.5f, 0.5f);
        slider.handleRect.anchoredPosition = default;
        (slider.maxValue, slider.roundsValue) = (10, true);
        Toggle first = Screen.Add<Image>(canvas, 0, 80, 20, 20).sceneObject.AddComponent<Toggle>();
        Toggle second = Screen.Add<Image>(canvas, 40, 80, 20, 20).sceneObject.AddComponent<Toggle>();
        first.group = second.group = canvas.sceneObject.AddComponent<ToggleGroup>();
        TestEngine.Frame();

        TestInput.Click(10, 10);
        button.interactable = false;
        TestInput.Click(10, 10);
        button.interactable = true;
        CanvasGroup group = canvas.sceneObject.AddComponent<CanvasGroup>();
        group.interactable = false;
        TestInput.Click(10, 10);
        // Just the first click counts. The second finds the button itself disabled, and the third
        // finds it disabled by the canvas group above it.
        Assert.Equal(1, clicks);
        TestInput.MoveMouse(300, 10); // away from the button, so that its colour only depends on whether it is disabled
        // The colour fades over several frames, so the test waits before it reads the alpha.
        for (int i = 0; i < 20; i++) TestEngine.Frame();
        Assert.Equal(0.5f, button.face!.tint.a);
        panel.transform.SetParent(null); // the button leaves the canvas group that disabled it
        for (int i = 0; i < 20; i++) TestEngine.Frame();
        // The group is still not interactable at this point. The button recovers because it has
        // left the group, not because the group has changed.
        Assert.Equal(1, button.face.tint.a);
        // The slider and the toggles are still below this group and would ignore the clicks that
        // follow.
        group.interactable = true;

        TestInput.Click(100, 50);
        // The slider is 200 wide for values from 0 to 10, so one step is 20 pixels, and a click at
        // 100 moves the handle to 5.
        Assert.Equal(5, slider.value);
        // The drag begins 6 pixels to the right of the handle's centre. The pointer and the handle keep this distance.
        TestInput.Drag((106, 50), (147, 50), (166, 50));
        // The pointer is 6 pixels ahead of the handle, so 166 means 160, and 160 / 20 = 8.
        Assert.Equal(8, slider.value);
        Assert.Equal(160, slider.handleRect.TransformPoint(Vector3.zero).x, 3f);
        TestInput.Drag((166, 50), (500, 300));
        // The pointer goes past the right end and far above the slider. The drag goes on there,
        // and the value stops at the maximum.
        Assert.Equal(10, slider.value);

        TestInput.Click(10, 90);
        TestInput.Click(50, 90);
        // Switching on the second toggle switches off the first, because they share a group.
        Assert.Equal((false, true), (first.isOn, second.isOn));
        TestInput.Click(50, 90);
        Assert.True(second.isOn, "the last toggle of a group must stay on");
    });

    [Fact]
    public void A_deactivated_widget_is_no_longer_selected() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        RichInputField field = Screen.Add<Image>(canvas, 0, 0, 100, 50).sceneObject.AddComponent<RichInputField>();
        Button button = Screen.Add<Image>(canvas, 100, 0, 100, 50).sceneObject.AddComponent<Button>();
        int deselections = 0;
        field.onDeselect!.AddListener(_ => deselections++);
        TestEngine.Frame();
        // Each widget goes through this twice, to show that it can be selected again after it was
        // deactivated and activated. Selection has to be gone right after SetActive(false),
        // without a frame, and must not return with SetActive(true).
        foreach (Selectable widget in (Selectable[])[field, button])
            for (int i = 0; i < 2; i++)
            {
                TestInput.Click(widget == button ? 150 : 50, 20);
                Assert.Same(widget.sceneObject, EventSystem.current!.selectedObject);
                Assert.Equal(widget == field, field.isFocused);
                widget.sceneObject.SetActive(false);
                Assert.Null(EventSystem.current.selectedObject);
                widget.sceneObject.SetActive(true);
                Assert.False(field.isFocused);
            }
        // One call for each of the two times the field was deactivated. The button's rounds add
        // none, as the field isn't selected then.
        Assert.Equal(2, deselections);

        field.sceneObject.SetActive(false);
        EventSystem.current!.SetSelectedObject(field.sceneObject);
        field.sceneObject.SetActive(true);
        EventSystem.current.SetSelectedObject(null);
        Assert.Equal(2, deselections); // not called again: the field was inactive when it was selected, so it receives no events

        // Clicking the button deselects the field, whose listener deactivates the button while it
        // is about to be selected. An inactive object must not end up selected, so nothing is.
        field.onDeselect.AddListener(_ => button.sceneObject.SetActive(false));
        TestInput.Click(50, 20);
        TestInput.Click(150, 20);
        Assert.Null(EventSystem.current!.selectedObject);
    });

    [Fact]
    public void A_button_that_its_click_disables_shows_its_normal_sprite_again() => TestEngine.Run(() =>
    {
        Image image = Screen.Add<Image>(Screen.Open(), 0, 0, 50, 20);
        Button button = image.sceneObject.AddComponent<Button>();
        Sprite lit = Sprite.Create(Texture2D.white, new Rect(0, 0, 1, 1), default);
        (button.transition, button.sprites) = (SelectableTransition.Sprite, new StateSprites { highlighted = lit });
        TestEngine.Frame();
        TestInput.Click(10, 10);
        // The mouse rests on the button after the click, hence the highlighted sprite.
        Assert.Same(lit, image.shownSprite);
        button.onClick!.AddListener(() => button.enabled = false);
        TestInput.Click(10, 10);
        // The button is disabled inside its own click, with the mouse still above it. The
        // highlighted sprite has to go at that moment and must not be set again by the rest of the
        // click.
        Assert.Null(image.shownSprite);
    });

    [Fact]
    public void Content_is_dragged_flung_scrolled_and_springs_back() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        ScrollRect view = Screen.Add<Image>(canvas, 0, 0, 100, 100).sceneObject.AddComponent<ScrollRect>();
        view.horizontal = false;
        // The content is 300 high in a view of 100. At -200 its top edge meets the view's, which
        // is position 1. At 0 its bottom edge does, which is position 0.
        view.content = Screen.Add<Image>(view, 0, -200, 100, 300).Rect();
        view.verticalScrollbar = Screen.Add<Image>(canvas, 110, 0, 10, 100).sceneObject.AddComponent<Scrollbar>();
        view.verticalScrollbar!.direction = SlideDirection.BottomToTop;
        view.verticalScrollbar.handleRect = Screen.Add<Image>(view.verticalScrollbar, 0, 0, 0, 0).Rect();
        int moves = 0;
        view.onValueChanged!.AddListener(_ => moves++);
        TestEngine.Frame();
        Assert.Equal(1, view.verticalNormalizedPosition);

        TestInput.Drag((50, 20), (50, 40), (50, 60));
        Assert.Equal(0, view.content!.anchoredPosition.x);
        float dragged = view.content.anchoredPosition.y;
        Assert.InRange(dragged, -180, -150); // 35 up (the first 5 pixels don't scroll), and a little by inertia
        for (int i = 0; i < 200; i++) TestEngine.Frame();
        float rest = view.content.anchoredPosition.y;
        Assert.True(rest > dragged);
        int movesBefore = moves;
        TestEngine.Frame();
        // Once the content rests, a further frame must neither move it nor call onValueChanged. A
        // listener would otherwise be called in every frame.
        Assert.Equal((rest, movesBefore), (view.content.anchoredPosition.y, moves));

        TestInput.Scroll(0, 1);
        TestEngine.Frame();
        // One step of the wheel moves the content by 40 pixels, here down, towards its beginning.
        Assert.Equal(rest - 40, view.content.anchoredPosition.y, 0.01f);

        view.verticalNormalizedPosition = 0;
        TestEngine.Frame();
        // The view shows 100 of 300 pixels, so the handle takes a third of the bar.
        Assert.Equal((0, 1 / 3f), (view.verticalScrollbar.value, view.verticalScrollbar.size));
        // Beyond the edge the content moves less than the pointer, and springs back afterwards.
        TestInput.Drag((50, 20), (50, 30), (50, 90));
        // The pointer moves up by 70, but the content is already at its end and follows by 40 at
        // most.
        Assert.InRange(view.content.anchoredPosition.y, 5, 40);
        for (int i = 0; i < 200; i++) TestEngine.Frame();
        Assert.Equal(0, view.content.anchoredPosition.y, 0.01f);

        TestInput.Drag((115, 10), (115, 60), (115, 160));
        // The pointer is dragged up beyond the end of the bar, so the bar stops at its maximum.
        // The view shares this value and shows its beginning.
        Assert.Equal(1, view.verticalNormalizedPosition, 0.001f);
    });

    /// <summary>
    /// The wheel is turned by one step above the strip, which lies inside the page. The page moves
    /// by 40 if it can scroll vertically and is longer than the view's 150. Otherwise the strip
    /// uses the same step to move sideways.
    /// </summary>
    [Theory]
    [InlineData(true, 1000, 0, 40)]
    [InlineData(true, 100, -40, 0)] // the whole page is visible
    [InlineData(false, 1000, -40, 0)]
    public void The_wheel_over_a_horizontal_list_scrolls_the_vertical_page_around_it(
        bool isPageVertical, float length, float stripMoves, float pageMoves) => TestEngine.Run(() =>
    {
        ScrollRect page = Screen.Add<Image>(Screen.Open(), 0, 0, 200, 150).sceneObject.AddComponent<ScrollRect>();
        page.content = Screen.Add<Image>(page, 0, 0, 200, length).Rect();
        ScrollRect strip = Screen.Add<Image>(page.content, 0, 0, 200, 100).sceneObject.AddComponent<ScrollRect>();
        strip.content = Screen.Add<Image>(strip, 0, 0, 1000, 100).Rect();
        (page.vertical, strip.vertical) = (isPageVertical, false);
        // Without limits, no edge shortens the step of 40 and nothing springs back.
        page.movement = strip.movement = ScrollMovement.Unrestricted;
        TestEngine.Frame();
        TestInput.MoveMouse(100, 50);
        TestInput.Scroll(0, -1);
        TestEngine.Frame();
        Assert.Equal((stripMoves, pageMoves), (strip.content.anchoredPosition.x, page.content.anchoredPosition.y));
    });

    [Fact]
    public void The_last_of_two_fingers_drags_a_list_until_only_the_other_is_left() => TestEngine.Run(() =>
    {
        ScrollRect view = Screen.Add<Image>(Screen.Open(), 0, 0, 200, 150).sceneObject.AddComponent<ScrollRect>();
        (view.horizontal, view.inertia, view.movement) = (false, false, ScrollMovement.Clamped);
        view.content = Screen.Add<Image>(view, 0, -850, 200, 1000).Rect();
        TestEngine.Frame();
        // Runs one frame with one change of a finger and checks how far the content moved in it.
        // Inertia is off and the movement is clamped, so the content has no movement of its own
        // that would blur the numbers. The fingers are 100 pixels apart.
        void Moves(float distance, int finger, TouchPhase phase, float y)
        {
            float before = view.content!.anchoredPosition.y;
            TestInput.Finger(finger, phase, 50 + 100 * finger, y);
            TestEngine.Frame();
            Assert.Equal(distance, view.content.anchoredPosition.y - before, 0.01f);
        }
        Moves(0, 0, TouchPhase.Began, 20);
        Moves(15, 0, TouchPhase.Moved, 40); // of 20 pixels, the first 5 don't scroll, because a click may move that far
        Moves(10, 0, TouchPhase.Moved, 50);
        Moves(0, 1, TouchPhase.Began, 100);
        Moves(15, 1, TouchPhase.Moved, 120);
        // Finger 1 was the last to start and leads now. Finger 0 still moves by 10, but the list
        // ignores it.
        Moves(0, 0, TouchPhase.Moved, 60);
        Moves(5, 1, TouchPhase.Moved, 125);
        Moves(0, 1, TouchPhase.Ended, 125);
        // Finger 0 leads again and scrolls from where it is: 10 pixels from 60 to 70. The 10 it
        // moved while it was ignored aren't made up for, and the 5 pixels at the start aren't
        // taken off again.
        Moves(10, 0, TouchPhase.Moved, 70);
        Moves(0, 0, TouchPhase.Ended, 70);
    });

    [Fact]
    public void A_drag_continues_where_a_script_has_moved_the_list_to_insert_rows() => TestEngine.Run(() =>
    {
        ScrollRect view = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 100).sceneObject.AddComponent<ScrollRect>();
        view.content = Screen.Add<Image>(view, 0, -200, 100, 300).Rect();
        TestEngine.Frame();
        TestInput.Mouse(true, 50, 20);
        TestEngine.Frame();
        TestInput.MoveMouse(50, 40);
        TestEngine.Frame();
        // The script adds 500 at the end of the drag's first step and moves the content down by
        // the same amount, with the mouse still pressed.
        view.content.sizeDelta += new Vector2(0, 500);
        view.content.anchoredPosition -= new Vector2(0, 500);
        TestInput.MoveMouse(50, 50);
        TestEngine.Frame();
        // The script's -500 is kept, and the drag counts in full on top of it: 30 pixels in all,
        // less the 5 that don't scroll.
        Assert.Equal(-200 - 500 + 25, view.content.anchoredPosition.y, 0.01f);
        // The jump of 500 is not the user's movement. If it were counted as speed, the velocity
        // would be strongly negative and the list would fly off after the release.
        Assert.InRange(view.velocity.y, 0, 1000);
    });

    [Fact]
    public void A_list_that_a_script_rounds_to_whole_pixels_follows_the_pointer() => TestEngine.Run(() =>
    {
        ScrollRect view = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 100).sceneObject.AddComponent<ScrollRect>();
        RectTransform rows = view.content = Screen.Add<Image>(view, 0, -200, 100, 300).Rect();
        // Rounds down on every change. A step of 0.8 added to the rounded position would be lost
        // each time, as -199.2 becomes -200 again, and the list would never move. The fractions
        // must therefore add up over the whole drag.
        view.onValueChanged!.AddListener(_ => rows.anchoredPosition = new Vector2(0, MathF.Floor(rows.anchoredPosition.y)));
        TestEngine.Frame();
        TestInput.Mouse(true, 50, 10);
        TestEngine.Frame();
        for (float y = 10; y <= 90; y += 0.8f)
        {
            TestInput.MoveMouse(50, y);
            TestEngine.Frame();
        }
        // The pointer moves up by about 80, and 5 of them don't scroll, so the list should end
        // near -200 + 75 = -125.
        Assert.InRange(rows.anchoredPosition.y, -130, -119);
    });

    [Fact]
    public void A_slow_drag_moves_a_list_that_a_script_rounds_to_whole_rows() => TestEngine.Run(() =>
    {
        ScrollRect view = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 100).sceneObject.AddComponent<ScrollRect>();
        RectTransform rows = view.content = Screen.Add<Image>(view, 0, -200, 100, 300).Rect();
        view.onValueChanged!.AddListener(_ => rows.anchoredPosition = new Vector2(0, MathF.Round(rows.anchoredPosition.y / 50) * 50));
        TestEngine.Frame();
        TestInput.Mouse(true, 50, 20);
        for (int y = 20; y < 60; y += 3)
        {
            TestInput.MoveMouse(50, y);
            TestEngine.Frame();
            // The list moves on by a row of 50 once the pointer has scrolled more than half of it:
            // 20 + 5 + 25 = 50. At exactly 50 the position is -175, and -3.5 is rounded to the
            // even number -4, so the list still stands at -200.
            Assert.Equal(y > 50 ? -150 : -200, rows.anchoredPosition.y);
        }
    });

    [Fact]
    public void The_first_of_two_fingers_on_a_handle_keeps_it() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Slider slider = Screen.Add<Image>(canvas, 0, 0, 200, 20).sceneObject.AddComponent<Slider>();
        Scrollbar bar = Screen.Add<Image>(canvas, 0, 50, 200, 20).sceneObject.AddComponent<Scrollbar>();
        TestEngine.Frame();
        // Runs the same steps on the slider and on the scrollbar. The values are read through
        // functions, because they change with every step.
        foreach ((float y, Func<float> value) in ((float, Func<float>)[])[(10, () => slider.value), (60, () => bar.value)])
        {
            void Has(float expected, int finger, TouchPhase phase, float x)
            {
                TestInput.Finger(finger, phase, x, y);
                TestEngine.Frame();
                Assert.Equal(expected, value(), 0.01f);
            }
            Has(0.5f, 0, TouchPhase.Began, 100);
            // A second finger at 20 would mean a value near 0.1. The value stays at 0.5, so
            // neither its press nor its movement takes the handle away from the first finger.
            Has(0.5f, 1, TouchPhase.Began, 20);
            Has(0.5f, 1, TouchPhase.Moved, 30);
            Has(1, 0, TouchPhase.Moved, 200);
            Has(1, 0, TouchPhase.Ended, 200);
            Has(1, 1, TouchPhase.Ended, 30);
            // Both fingers are gone, so the handle is free again and a new press moves it.
            Has(0, 0, TouchPhase.Began, 0);
            Has(0, 0, TouchPhase.Ended, 0);
        }
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_list_that_has_just_grown_scrolls_to_its_new_end(bool isHidden) => TestEngine.Run(() =>
    {
        ScrollRect view = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 100).sceneObject.AddComponent<ScrollRect>();
        VerticalLayoutGroup list = Screen.Add<VerticalLayoutGroup>(view, 0, 100, 100, 0);
        // With the pivot at the top, the list grows downwards, and its position is that of its top
        // edge.
        list.rectTransform.pivot = Vector2.up;
        list.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        view.content = list.rectTransform;
        view.sceneObject.SetActive(!isHidden);
        for (int i = 0; i < 10; i++) Screen.Add<LayoutElement>(list, 0, 0, 0, 0).preferredHeight = 40;
        // No frame has run since the rows were added, so the height of the list isn't up to date
        // yet. The end that is meant here is that of the ten new rows.
        view.verticalNormalizedPosition = 0;
        view.sceneObject.SetActive(true);
        TestEngine.Frame();
        // Ten rows of 40 are 400 high, 300 more than the view. The top edge started at 100 and is
        // now at 400.
        Assert.Equal((0, 400), (view.verticalNormalizedPosition, list.rectTransform.anchoredPosition.y));

        for (int i = 0; i < 10; i++) Screen.Add<LayoutElement>(list, 0, 0, 0, 0).preferredHeight = 40;
        list.rectTransform.anchoredPosition = new Vector2(0, 700);
        TestEngine.Frame();
        // The list is 800 high now, and its end would be at 800. The earlier request to scroll to
        // the end is done and must not override the position the script has set since.
        Assert.Equal(700, list.rectTransform.anchoredPosition.y);
    });

    /// <summary>For example a tab that stays closed because the current page has unsaved changes.</summary>
    [Fact]
    public void A_toggle_that_a_listener_switches_back_is_not_reported_as_on() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Toggle first = Screen.Add<Toggle>(canvas, 0, 0, 20, 20), second = Screen.Add<Toggle>(canvas, 40, 0, 20, 20);
        first.group = second.group = canvas.sceneObject.AddComponent<ToggleGroup>();
        first.isOn = true;
        string page = "first";
        first.onValueChanged!.AddListener(isOn =>
        {
            if (isOn) page = "first";
            else first.isOn = true;
        });
        second.onValueChanged!.AddListener(isOn => page = isOn ? "second" : page);
        // Switches off the first toggle, whose listener switches it on again at once, which in
        // turn switches off the second. All this happens inside this assignment, so the second
        // must not report "on" afterwards. Otherwise the page would be "second" while its toggle
        // is off.
        second.isOn = true;
        Assert.Equal((true, false, "first"), (first.isOn, second.isOn, page));
    });

    [Theory]
    [InlineData(0, 2)]
    [InlineData(2, 0)]
    [InlineData(0, 0)]
    public void A_tab_chosen_while_its_window_is_hidden_is_open_when_it_appears(int before, int chosen) => TestEngine.Run(() =>
    {
        Image window = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 20);
        var group = window.sceneObject.AddComponent<ToggleGroup>();
        Toggle[] tabs = [.. Enumerable.Range(0, 3).Select(i => Screen.Add<Toggle>(window, 20 * i, 0, 20, 20))];
        Toggle? page = null;
        foreach (Toggle tab in tabs)
        {
            tab.group = group;
            // Remembers the last tab that was reported as on. A report that a tab is off leaves
            // the page as it is, so the order of the two reports doesn't matter.
            tab.onValueChanged!.AddListener(isOn => page = isOn ? tab : page);
        }
        tabs[before].isOn = true;
        window.sceneObject.SetActive(false);
        // While the window is hidden, another tab is switched on before the chosen one. With 0 and
        // 0 the choice returns to the tab that was open before, which must be reported all the
        // same if tab 1 was.
        tabs[1].isOn = true;
        tabs[chosen].isOn = true;
        window.sceneObject.SetActive(true);
        // Assert.Single also fails if two tabs are on, which would happen if the group let tabs
        // switched on while hidden stay on together.
        Assert.Equal(tabs[chosen], Assert.Single(tabs, static tab => tab.isOn));
        Assert.Equal(tabs[chosen], page);

        // Hides the open tab, opens tab 1, and shows the hidden tab again. Tab 1 must stay the only open tab.
        tabs[chosen].sceneObject.SetActive(false);
        tabs[1].isOn = true;
        tabs[chosen].sceneObject.SetActive(true);
        Assert.Equal(tabs[1], Assert.Single(tabs, static tab => tab.isOn));
    });

    [Theory]
    [InlineData(0)]
    [InlineData(0.5f)]
    public void The_last_scroll_position_that_is_set_while_a_window_opens_counts(float position) => TestEngine.Run(() =>
    {
        VerticalLayoutGroup window = Screen.Add<VerticalLayoutGroup>(Screen.Open(), 0, 0, 100, 100);
        window.childControlHeight = window.spreadsHeight = true; // the layout sets the view's height, so it is unknown before the update
        window.sceneObject.SetActive(false);
        ScrollRect view = Screen.Add<ScrollRect>(window, 0, 0, 100, 0);
        VerticalLayoutGroup list = Screen.Add<VerticalLayoutGroup>(view, 0, 0, 100, 0);
        list.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        view.content = list.rectTransform;
        view.verticalNormalizedPosition = 1;
        window.sceneObject.SetActive(true);
        for (int i = 0; i < 10; i++) Screen.Add<LayoutElement>(list, 0, 0, 0, 0).preferredHeight = 40;
        // Replaces the 1 that was set while the window was hidden. Both are set before the layout
        // knows the heights, so the position has to hold until the frame has computed them.
        view.verticalNormalizedPosition = position;
        TestEngine.Frame();
        Assert.Equal(position, view.verticalNormalizedPosition);
    });

    [Fact]
    public void A_scrollbar_has_the_right_size_when_its_window_opens() => TestEngine.Run(() =>
    {
        VerticalLayoutGroup window = Screen.Add<VerticalLayoutGroup>(Screen.Open(), 0, 0, 100, 100);
        ScrollRect view = Screen.Add<ScrollRect>(window, 0, 0, 100, 0);
        VerticalLayoutGroup list = Screen.Add<VerticalLayoutGroup>(view, 0, 0, 100, 0);
        list.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        (view.content, view.verticalScrollbar) = (list.rectTransform, Screen.Add<Scrollbar>(window.transform.parent!, 0, 0, 10, 100));
        // The rows are 40 high and the view 100. Ten rows give 100 / 400, and the ten more of the
        // second round give 100 / 800. The bar lies outside the window and stays active, so it has
        // to be updated when the window opens.
        foreach (float part in (float[])[0.25f, 0.125f])
        {
            window.sceneObject.SetActive(false);
            for (int i = 0; i < 10; i++) Screen.Add<LayoutElement>(list, 0, 0, 0, 0).preferredHeight = 40;
            window.sceneObject.SetActive(true);
            TestEngine.Frame();
            Assert.Equal(part, view.verticalScrollbar!.size);
        }
    });

    /// <summary>For example a chat that is refilled: its old rows are destroyed only at the end of the frame.</summary>
    [Fact]
    public void A_refilled_list_scrolls_to_the_end_of_its_new_rows() => TestEngine.Run(() =>
    {
        ScrollRect view = Screen.Add<Image>(Screen.Open(), 0, 0, 100, 100).sceneObject.AddComponent<ScrollRect>();
        VerticalLayoutGroup list = Screen.Add<VerticalLayoutGroup>(view, 0, 100, 100, 0);
        list.rectTransform.pivot = Vector2.up;
        list.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        view.content = list.rectTransform;
        for (int round = 0; round < 2; round++)
        {
            // Destroyed rows remain children until the end of the frame, so the count and the
            // indices stay valid during the loop. If they left at once, the loop would skip every
            // second row.
            for (int i = 0; i < list.transform.childCount; i++) Object.Destroy(list.transform.GetChild(i).sceneObject);
            for (int i = 0; i < 10; i++) Screen.Add<LayoutElement>(list, 0, 0, 0, 0).preferredHeight = 40;
            view.verticalNormalizedPosition = 0;
            TestEngine.Frame();
            // Subtracting the 100 where the top edge started gives the distance scrolled: 400 -
            // 100 = 300. If the dying rows still counted in the second round, the list would be
            // 800 high and scroll by 700.
            Assert.Equal((10, 300f), (list.transform.childCount, list.rectTransform.offsetMax.y - 100));
        }
        for (int i = 0; i < 5; i++) Object.Destroy(list.transform.GetChild(i).sceneObject);
        view.verticalNormalizedPosition = 0;
        // Five rows of 40 remain, 200 in all, so the end is 100 away. There is no frame in
        // between: setting the position must already leave out the rows that are being destroyed.
        Assert.Equal(100, list.rectTransform.offsetMax.y - 100);
    });

    /// <summary>Deactivates the event system at a certain event, like a window that blocks the game's input.</summary>
    sealed class Closer : Behaviour, IPointerOverHandler, IPointerAwayHandler, IPointerDownHandler, IPointerUpHandler
    {
        /// <summary>
        /// The name of the event at which the event system is switched off, one of those passed to
        /// Check.
        /// </summary>
        public string moment = "";

        public void OnPointerOver(PointerEventData eventData) => Check("over");
        public void OnPointerAway(PointerEventData eventData) => Check("away");
        public void OnPointerDown(PointerEventData eventData) => Check("down");
        public void OnPointerUp(PointerEventData eventData) => Check("up");

        void Check(string current)
        {
            // Runs inside the event system's own call to the handler, so the system is switched
            // off while it is still handing out events.
            if (current == moment) EventSystem.current?.sceneObject.SetActive(false);
        }
    }

    /// <summary>
    /// Whatever has begun for the listener when the event system stops is ended: a press by "up"
    /// and a hover by "away". A click follows just in the last case, where the system is still
    /// active when the finger is lifted.
    /// </summary>
    [Theory]
    [InlineData("over", "over away")]
    [InlineData("down", "over down up away")]
    [InlineData("up", "over down up away")]
    [InlineData("away", "over down up click 1 away")]
    public void A_handler_may_deactivate_the_event_system(string moment, string expected) => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        // Kept here, because the object has to be switched on again at the start of each round,
        // after the Closer has switched it off.
        SceneObject events = EventSystem.current!.sceneObject;
        Image panel = Screen.Add<Image>(canvas, 0, 0, 100, 100), inner = Screen.Add<Image>(panel, 0, 0, 50, 50);
        Listener outside = canvas.sceneObject.AddComponent<Listener>(), listener = inner.sceneObject.AddComponent<Listener>();
        inner.sceneObject.AddComponent<Closer>().moment = moment;
        TestEngine.Frame();
        using var log = new LogLines();
        for (int finger = 0; finger < 2; finger++)
        {
            events.SetActive(true);
            TestInput.Finger(finger, TouchPhase.Began, 10, 10);
            // A second finger touches the panel beside the inner image. It gives the event system
            // more work in the frame in which it is switched off.
            TestInput.Finger(finger + 2, TouchPhase.Began, 70, 10);
            TestEngine.Frame();
            TestInput.Finger(finger, TouchPhase.Ended, 10, 10);
            TestInput.Finger(finger + 2, TouchPhase.Ended, 70, 10);
            TestEngine.Frame();
            TestEngine.Frame();
        }
        // A handler that stops the event system must not cause an exception or a warning.
        Assert.Empty(log);
        Assert.Equal($"{expected} {expected}", string.Join(" ", listener.events));
        // The canvas hears the hovers of both fingers. Their number depends on when the system
        // stopped, but as many must have ended as have begun.
        Assert.Equal(outside.events.FindAll(static line => line == "over").Count, outside.events.FindAll(static line => line == "away").Count);
    });

    [Fact]
    public void Fingers_press_independently_and_a_failing_handler_stops_no_other() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Listener left = Screen.Add<Image>(canvas, 0, 0, 50, 50).sceneObject.AddComponent<Listener>();
        Listener right = Screen.Add<Image>(canvas, 100, 0, 50, 50).sceneObject.AddComponent<Listener>();
        Button button = right.sceneObject.AddComponent<Button>();
        // The exception is thrown while the right finger's click is being handed out. The listener
        // on the same object must still get its "click 1" and "away", and the left finger must go
        // on working.
        button.onClick!.AddListener(() => throw new InvalidOperationException("on purpose"));
        TestEngine.Frame();
        TestInput.Finger(0, TouchPhase.Began, 10, 10);
        TestInput.Finger(1, TouchPhase.Began, 110, 10);
        TestEngine.Frame();
        Assert.True(EventSystem.current!.IsPointerOverSceneObject(1));
        Assert.True(Input.GetMouseButtonDown(0) && EventSystem.current.IsPointerOverSceneObject(), "the first finger is the mouse");
        TestInput.Finger(1, TouchPhase.Ended, 110, 10);
        TestEngine.Frame();
        Assert.True(EventSystem.current.IsPointerOverSceneObject(1), "a finger keeps its position in the frame in which it ends");
        TestInput.Finger(0, TouchPhase.Canceled, 10, 10);
        TestEngine.Frame();
        // A cancelled touch ends the press with "up" but isn't a click.
        Assert.Equal(["over", "down", "up", "away"], left.events);
        Assert.Equal(["over", "down", "up", "click 1", "away"], right.events);
        Assert.False(EventSystem.current.IsPointerOverSceneObject(1));
    });
}
