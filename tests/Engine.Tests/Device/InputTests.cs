/*
 * Feeds simulated mouse, finger, key and text events to the engine and checks what Input reports.
 * A test queues events through TestInput and checks their effect after TestEngine.Frame, so the
 * number of frames between two assertions matters as much as the events. Several cases turn on a
 * press and a release that fall into the same frame. Mouse buttons are compared through Button,
 * which reads held, down and up at once.
 */
using Engine.EventSystems;
using Engine.UI;
using SDL;
using Xunit;

namespace Engine.Tests;

public class InputTests
{
    [Fact]
    public void Button_down_and_up_last_one_frame_each_even_if_both_happen_in_one() => TestEngine.Run(() =>
    {
        TestInput.Mouse(true, 100, 60);
        TestEngine.Frame();
        Assert.Equal((true, true, false), Button(0));
        Assert.Equal(new Vector3(100, 60, 0), Input.mousePosition);
        TestEngine.Frame();
        Assert.Equal((true, false, false), Button(0));
        TestInput.Mouse(false, 100, 60);
        // Pressed and released before one frame, button 1 is no longer held but still has to show
        // both down and up, or such a quick click would be lost.
        TestInput.Mouse(true, 100, 60, button: 1);
        TestInput.Mouse(false, 100, 60, button: 1);
        TestEngine.Frame();
        Assert.Equal((false, false, true), Button(0));
        Assert.Equal((false, true, true), Button(1));
        TestEngine.Frame();
        Assert.Equal((false, false, false), Button(1));
    });

    /// <summary>A window that is minimised or has lost the focus may get no event when the button is released.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Leaving_the_window_releases_the_mouse_button_without_a_click(bool isMinimized) => TestEngine.Run(() =>
    {
        void Leave(bool leaves)
        {
            if (isMinimized) TestInput.Minimize(leaves);
            TestInput.Focus(!leaves);
        }

        TestInput.Mouse(true, 100, 60);
        TestEngine.Frame();
        Leave(true);
        TestEngine.Frame();
        Assert.Equal((false, false, true), Button(0));
        // The button went up without an event for it. wasCancelled tells this forced release from
        // a real one, so that it needn't count as a click.
        Assert.True(Input.pointers[0].wentUp && Input.pointers[0].wasCancelled);
        Leave(false);
        TestInput.Mouse(false, 100, 60); // the event for the button's release may still arrive later
        TestEngine.Frame();
        Assert.Equal((false, false, false), Button(0));

        // A click counts even if the player leaves the window in the same frame.
        TestInput.Mouse(true, 100, 60);
        TestInput.Mouse(false, 100, 60);
        Leave(true);
        TestEngine.Frame();
        Assert.True(Input.pointers[0].wentUp && !Input.pointers[0].wasCancelled);

        // A touch that begins in the frame in which the player leaves the window is reported as begun, and a frame later as cancelled.
        Leave(false);
        Input.mouseIsTouch = true;
        TestInput.Mouse(true, 100, 60);
        Leave(true);
        foreach (TouchPhase phase in (TouchPhase[])[TouchPhase.Began, TouchPhase.Canceled])
        {
            TestEngine.Frame();
            Assert.Equal(phase, Input.GetTouch(0).phase);
        }
        Leave(false);
        TestEngine.Frame(); // restores the window; otherwise the next test would draw nothing
    });

    [Fact]
    public void Fingers_are_touches_and_pointers_and_the_first_also_is_the_mouse() => TestEngine.Run(() =>
    {
        TestInput.Finger(0, TouchPhase.Began, 40, 50);
        TestInput.Finger(1, TouchPhase.Began, 200, 50);
        // Finger 1 begins and ends before the same frame. A touch has one phase per frame, so it
        // is reported as Began now and as Ended in the next frame.
        TestInput.Finger(1, TouchPhase.Ended, 200, 50);
        TestEngine.Frame();
        Assert.Equal(2, Input.touchCount);
        Assert.Equal(2, Input.pointers.Length);
        Assert.Equal(TouchPhase.Began, Input.GetTouch(1).phase);
        Assert.Equal((true, true, false), Button(0));

        TestInput.Finger(0, TouchPhase.Moved, 48, 50);
        TestEngine.Frame();
        Touch first = Input.GetTouch(0);
        Assert.Equal((0, TouchPhase.Moved), (first.fingerId, first.phase));
        // The finger moved from x = 40 to x = 48 since the last frame, hence 8.
        Assert.Equal(8, first.deltaPosition.x, 0.01f);
        Assert.Equal(48, Input.mousePosition.x, 0.01f);
        Assert.Equal(TouchPhase.Ended, Input.GetTouch(1).phase);

        TestInput.Finger(0, TouchPhase.Canceled, 48, 50);
        TestEngine.Frame();
        // Finger 1 was reported as ended in the frame before and is gone, while the cancelled
        // finger 0 still counts for this one frame.
        Assert.Equal(1, Input.touchCount);
        Assert.True(Input.pointers[0].wentUp && Input.pointers[0].wasCancelled);
        Assert.Equal((false, false, true), Button(0));
        TestEngine.Frame();
        Assert.Equal(0, Input.touchCount);
    });

    [Fact]
    public void The_mouse_is_a_touch_only_if_that_is_enabled() => TestEngine.Run(() =>
    {
        TestInput.Mouse(true, 10, 10);
        TestEngine.Frame();
        Assert.Equal(0, Input.touchCount);
        Assert.Equal(Pointer.MOUSE, Input.pointers[0].id);
        // The setting also affects a button that is already held: the press turns into a touch
        // that starts with Moved, since its beginning has passed.
        Input.mouseIsTouch = true;
        TestInput.MoveMouse(14, 10);
        TestEngine.Frame();
        Assert.Equal((1, TouchPhase.Moved), (Input.touchCount, Input.GetTouch(0).phase));
        TestInput.Mouse(false, 14, 10);
        TestEngine.Frame();
        TestEngine.Frame();
        Assert.Equal(0, Input.touchCount);

        Screen.Add<Image>(Screen.Open(), 0, 0, 50, 50);
        TestEngine.Frame();
        // Two clicks within one frame become two taps, one after the other.
        for (int i = 0; i < 2; i++)
        {
            TestInput.Mouse(true, 14, 10);
            TestInput.Mouse(false, 14, 10);
        }
        // As touches, the two clicks need four frames: Began, Ended, Began, Ended for i = 0 to 3.
        // Button follows the same steps, so down and up don't share a frame here as they do for a
        // plain mouse.
        for (int i = 0; i < 4; i++)
        {
            TestEngine.Frame();
            bool begins = i % 2 == 0;
            Touch touch = Input.GetTouch(0);
            Assert.Equal((begins ? TouchPhase.Began : TouchPhase.Ended, (begins, begins, !begins)), (touch.phase, Button(0)));
            // Scripts may pass the id of any touch to this method, even if the touch is really a mouse click.
            Assert.True(EventSystem.current!.IsPointerOverSceneObject(touch.fingerId));
        }
        TestEngine.Frame();
        Assert.Equal(0, Input.touchCount);
    });

    /// <summary>
    /// The scancode stands for the position of the key and the keycode for what it types. A typed
    /// Latin letter wins over the position, as with A on the key of Q; if the typed character isn't
    /// Latin, the position decides.
    /// </summary>
    [Theory]
    [InlineData(SDL_Scancode.SDL_SCANCODE_Q, SDL_Keycode.SDLK_A, "a", KeyCode.A)] // a French keyboard has A at the position of Q
    [InlineData(SDL_Scancode.SDL_SCANCODE_A, (SDL_Keycode)0x444, "a", KeyCode.A)] // a Russian keyboard types no Latin letters
    [InlineData(SDL_Scancode.SDL_SCANCODE_LSHIFT, SDL_Keycode.SDLK_LSHIFT, "left shift", KeyCode.LeftShift)]
    [InlineData(SDL_Scancode.SDL_SCANCODE_UP, SDL_Keycode.SDLK_UP, "up", KeyCode.UpArrow)]
    [InlineData(SDL_Scancode.SDL_SCANCODE_F11, SDL_Keycode.SDLK_F11, "f11", KeyCode.F11)]
    [InlineData(SDL_Scancode.SDL_SCANCODE_KP_7, SDL_Keycode.SDLK_KP_7, "[7]", KeyCode.Keypad7)]
    [InlineData(SDL_Scancode.SDL_SCANCODE_ESCAPE, SDL_Keycode.SDLK_ESCAPE, "escape", (KeyCode)27)]
    public void Keys_have_names_and_codes(SDL_Scancode scancode, SDL_Keycode typed, string name, KeyCode code) => TestEngine.Run(() =>
    {
        TestInput.Key(true, scancode, typed);
        TestEngine.Frame();
        Assert.True(Input.GetKey(name) && Input.GetKeyDown(code) && Input.anyKeyDown);
        TestInput.Key(false, scancode, typed);
        TestEngine.Frame();
        Assert.True(Input.GetKeyUp(name) && !Input.GetKey(code) && !Input.anyKeyDown);
    });

    [Fact]
    public void Typed_text_of_any_writing_system_arrives_once() => TestEngine.Run(() =>
    {
        TestInput.Type("é");
        TestInput.Type("世界");
        TestEngine.Frame();
        Assert.Equal("é世界", Input.inputString);
        TestEngine.Frame();
        Assert.Equal("", Input.inputString);
    });

    [Fact]
    public void The_clipboard_keeps_text_of_any_writing_system() => TestEngine.Run(() =>
    {
        // In UTF-8 these characters take one, two or three bytes, so a wrong conversion or length
        // on the way would change the text.
        Window.clipboard = "复制 copy é";
        Assert.Equal("复制 copy é", Window.clipboard);
    });

    /// <summary>
    /// Returns the three states as one tuple, so that an assertion also catches a state that is set
    /// besides the expected one.
    /// </summary>
    static (bool held, bool down, bool up) Button(int button) =>
        (Input.GetMouseButton(button), Input.GetMouseButtonDown(button), Input.GetMouseButtonUp(button));
}
