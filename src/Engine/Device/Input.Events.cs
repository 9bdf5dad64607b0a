/*
 * Collects window events into one consistent input state per frame. Begin drops what belonged to
 * the last frame, the On methods then record the events that FitsIntoFrame lets through, and
 * Complete turns the result into the touches and pointers that the game reads. Held keys, buttons
 * and fingers survive from frame to frame, while presses, releases and movements last for one.
 * Mouse and touch overlap: the finger with id 0 drives the mouse position and left button, and the
 * mouse can appear as a touch if mouseIsTouch is set.
 */
using System;
using System.Collections.Generic;
using SDL;

namespace Engine;

public static partial class Input
{
    const int BUTTONS = 5;

    /// <summary>
    /// A value type, so a changed copy must be written back to s_fingers. isLifted stays set until
    /// Begin removes the finger; isNew and moved last for one frame.
    /// </summary>
    struct Finger
    {
        public SDL_FingerID hardware;
        public Touch touch;
        public bool isNew, moved, isLifted, cancelled;
    }

    static readonly List<KeyStroke> s_strokes = [];
    static readonly List<Finger> s_fingers = [];
    /// <summary>
    /// s_mouseBefore is the position at the start of the frame; the difference is the mouse
    /// pointer's delta.
    /// </summary>
    static Vector2 s_mouse, s_mouseBefore;
    /// <summary>
    /// s_hasClicked makes later mouse motion wait for the next frame, so that mousePosition is
    /// still where the click happened.
    /// </summary>
    static bool s_fingerWasLast, s_hasClicked, s_mouseWasLost;

    /// <summary>Starts the input of a new frame. The window then passes in its events and calls <see cref="Complete"/>.</summary>
    internal static void Begin()
    {
        Array.Clear(s_keysDown);
        Array.Clear(s_keysUp);
        Array.Clear(s_buttonsDown);
        Array.Clear(s_buttonsUp);
        s_mouseBefore = s_mouse;
        s_hasClicked = s_mouseWasLost = false;
        anyKeyDown = false;
        wheelTurn = default;
        if (inputString.Length > 0) inputString = "";
        s_strokes.Clear();
        // Runs backwards because RemoveAt moves the later fingers down.
        for (int i = s_fingers.Count - 1; i >= 0; i--)
        {
            Finger finger = s_fingers[i];
            // Tests the phase that the last Complete reported, not isLifted: a finger that came
            // and went within one frame was reported as Began and must stay to be reported as
            // Ended. Ended and Canceled must be the highest phases.
            if (finger.touch.phase >= TouchPhase.Ended)
            {
                s_fingers.RemoveAt(i);
                continue;
            }
            finger.isNew = finger.moved = false;
            finger.touch.deltaPosition = default;
            s_fingers[i] = finger;
        }
    }

    /// <summary>
    /// Whether an event can still be added to this frame's input. If not, it must wait: a frame has only one state for the mouse and for
    /// each finger.
    /// </summary>
    internal static bool FitsIntoFrame(in SDL_Event e) => e.Type switch
    {
        SDL_EventType.SDL_EVENT_MOUSE_MOTION => !s_hasClicked,
        SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN =>
            !GetMouseButtonDown(ButtonOf(e.button.Button)) && !GetMouseButtonUp(ButtonOf(e.button.Button)),
        SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP => !mouseIsTouch || !GetMouseButtonDown(ButtonOf(e.button.Button)),
        SDL_EventType.SDL_EVENT_WINDOW_MINIMIZED or SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST => !mouseIsTouch || !GetMouseButtonDown(0),
        SDL_EventType.SDL_EVENT_FINGER_DOWN => !s_fingers.Exists(static finger => finger.isLifted),
        SDL_EventType.SDL_EVENT_FINGER_MOTION => FindFinger(e.tfinger.fingerID) is var index && (index < 0 || !s_fingers[index].isNew),
        _ => true,
    };

    internal static void OnKey(SDL_KeyboardEvent e)
    {
        int key = (int)Keys.Of(e.key, e.scancode);
        // Repeats are dropped, so holding a key gives one press and one stroke.
        if (e.repeat || key == 0) return;
        s_keys[key] = e.down;
        (e.down ? s_keysDown : s_keysUp)[key] = true;
        anyKeyDown |= e.down;
        if (e.down && compositionString.Length == 0) AddStroke((KeyCode)key, ""); // an input method handles keys while it composes
    }

    internal static void OnText(string text)
    {
        // Several texts in a frame are joined here, while the strokes keep their order relative to
        // the pressed keys.
        inputString += text;
        AddStroke(KeyCode.None, text);
    }

    /// <summary>
    /// Reads the modifiers when the event arrives, so Shift+A is recorded with Shift even if both
    /// keys are released before the frame is complete.
    /// </summary>
    static void AddStroke(KeyCode key, string text) => s_strokes.Add(new KeyStroke(key, text, isShiftHeld, isCommandHeld));

    /// <summary>
    /// Replaces the text instead of adding to it. Begin leaves it alone, so it lasts until the next
    /// composition event or Reset.
    /// </summary>
    internal static void OnComposition(string text) => compositionString = text;
    internal static void OnWheel(Vector2 steps) => wheelTurn += steps;

    internal static void OnMouse(Vector2 position)
    {
        s_mouse = position;
        // Prevents a jump from the finger to the mouse from counting as movement: after a finger
        // at 100, a mouse event at 500 gives a delta of 0.
        if (s_fingerWasLast) s_mouseBefore = position;
        s_fingerWasLast = false;
    }

    internal static void OnMouseButton(SDLButton hardware, bool down)
    {
        int button = ButtonOf(hardware);
        // The unsigned comparison rejects negative and too high buttons. A release counts only if
        // the button is held, because OnMouseLost or Reset may have released it already.
        if ((uint)button < BUTTONS && (down || s_buttons[button])) SetButton(button, down);
        s_hasClicked = true;
    }

    /// <summary>
    /// Releases the mouse buttons when the window is minimised or loses the focus, because it may not notice when they are really released.
    /// </summary>
    internal static void OnMouseLost()
    {
        // The left button then follows the finger, which releases it through ActAsMouse.
        if (s_fingerWasLast) return;
        // Must come before the loop, which clears s_buttons.
        s_mouseWasLost |= s_buttons[0]; // a press that is still held is cancelled, but a click that has already ended counts
        for (int i = 0; i < BUTTONS; i++)
            if (s_buttons[i]) SetButton(i, false);
    }

    /// <summary>
    /// SDL counts from 1 with the middle button before the right one. The side buttons 4 and 5
    /// become 3 and 4.
    /// </summary>
    static int ButtonOf(SDLButton hardware) =>
        hardware switch
        {
            SDLButton.SDL_BUTTON_LEFT => 0, SDLButton.SDL_BUTTON_RIGHT => 1, SDLButton.SDL_BUTTON_MIDDLE => 2,
            _ => (int)hardware - 1,
        };

    internal static void OnFinger(SDL_FingerID hardware, Vector2 position, SDL_EventType type)
    {
        int index = FindFinger(hardware);
        if (type == SDL_EventType.SDL_EVENT_FINGER_DOWN)
        {
            if (index >= 0) return;
            s_fingers.Add(new Finger { hardware = hardware, isNew = true, touch = new Touch { fingerId = FreeId(), position = position } });
            return;
        }
        if (index < 0) return;
        Finger finger = s_fingers[index];
        // Must be compared before the position is overwritten. Deltas add up over the frame:
        // moving from 10 to 14 and back to 10 gives a delta of 0, but still counts as moved.
        finger.moved |= position != finger.touch.position;
        finger.touch.deltaPosition += position - finger.touch.position;
        finger.touch.position = position;
        finger.isLifted = type != SDL_EventType.SDL_EVENT_FINGER_MOTION;
        finger.cancelled = type == SDL_EventType.SDL_EVENT_FINGER_CANCELED;
        s_fingers[index] = finger;
    }

    /// <summary>Returns the index of the finger with this hardware id; -1 if that finger isn't on the screen.</summary>
    static int FindFinger(SDL_FingerID hardware)
    {
        // Skips lifted fingers, which stay in the list until their end was reported, so that late
        // events can't change them.
        int index = s_fingers.Count - 1;
        while (index >= 0 && (s_fingers[index].hardware != hardware || s_fingers[index].isLifted)) index--;
        return index;
    }

    /// <summary>
    /// Fingers come first, because ActAsMouse sets the position, button and s_fingerWasLast that
    /// the mouse part then reads.
    /// </summary>
    internal static void Complete()
    {
        s_touches.Clear();
        s_pointers.Clear();
        for (int i = 0; i < s_fingers.Count; i++)
        {
            Finger finger = s_fingers[i];
            // A finger that touches and leaves the screen between two frames still begins in one frame and ends in the next.
            finger.touch.phase = finger.isNew ? TouchPhase.Began
                : finger.isLifted ? finger.cancelled ? TouchPhase.Canceled : TouchPhase.Ended
                : finger.moved ? TouchPhase.Moved : TouchPhase.Stationary;
            // Written back because the pointers below and the next Begin read the phase.
            s_fingers[i] = finger;
            s_touches.Add(finger.touch);
            if (finger.touch.fingerId == 0) ActAsMouse(finger.touch);
        }
        mouseTouchId = Pointer.MOUSE;
        if (!s_fingerWasLast) AddMouse();
        mousePosition = new Vector3(s_mouse.x, s_mouse.y, 0);
        for (int i = 0; i < s_fingers.Count; i++)
        {
            Touch touch = s_fingers[i].touch;
            bool ended = touch.phase >= TouchPhase.Ended;
            s_pointers.Add(new Pointer
            {
                id = touch.fingerId, position = touch.position, delta = touch.deltaPosition,
                wentDown = touch.phase == TouchPhase.Began, isDown = !ended, wentUp = ended,
                wasCancelled = touch.phase == TouchPhase.Canceled,
            });
        }
    }

    /// <summary>Releases everything that is held, and removes typed text.</summary>
    internal static void Reset()
    {
        // Cleared directly rather than through SetButton, so nothing is reported as released.
        Array.Clear(s_keys);
        Array.Clear(s_buttons);
        s_fingers.Clear();
        // Must precede Begin, which copies it to s_mouseBefore, so that the jump to 0, 0 gives no
        // delta.
        s_mouse = default;
        s_fingerWasLast = false;
        mouseIsTouch = false;
        compositionString = "";
        Begin();
        Complete();
    }

    static void SetButton(int button, bool down)
    {
        s_buttons[button] = down;
        (down ? s_buttonsDown : s_buttonsUp)[button] = true;
        anyKeyDown |= down;
    }

    static void ActAsMouse(Touch touch)
    {
        s_fingerWasLast = true;
        s_mouse = touch.position;
        if (touch.phase == TouchPhase.Began) SetButton(0, true);
        else if (touch.phase >= TouchPhase.Ended) SetButton(0, false);
    }

    static void AddMouse()
    {
        Vector2 delta = s_mouse - s_mouseBefore;
        bool down = s_buttonsDown[0], up = s_buttonsUp[0], held = s_buttons[0];
        s_pointers.Add(new Pointer
        {
            id = Pointer.MOUSE, position = s_mouse, delta = delta, wentDown = down, isDown = held, wentUp = up,
            wasCancelled = s_mouseWasLost,
        });
        // The touch exists only from press to release. It isn't kept in s_fingers but built anew
        // in each frame.
        if (!mouseIsTouch || !(held || up)) return;
        // A lost mouse also sets up, so Canceled is tested before Ended. Began can come first
        // because FitsIntoFrame delays a release that follows a press in the same frame.
        TouchPhase phase = down ? TouchPhase.Began
            : s_mouseWasLost ? TouchPhase.Canceled
            : up ? TouchPhase.Ended : delta == default ? TouchPhase.Stationary : TouchPhase.Moved;
        mouseTouchId = FreeId();
        s_touches.Add(new Touch { fingerId = mouseTouchId, position = s_mouse, deltaPosition = delta, phase = phase });
    }

    /// <summary>Returns the lowest id that no finger uses.</summary>
    static int FreeId()
    {
        for (int id = 0, i = 0; ; i++)
        {
            if (i == s_fingers.Count) return id;
            if (s_fingers[i].touch.fingerId != id) continue;
            id++;
            // The loop's i++ makes this 0, so the list, which isn't sorted, is searched again for
            // the next id. With the ids 1 and 0, it passes 0, then 1, and returns 2.
            i = -1;
        }
    }
}
