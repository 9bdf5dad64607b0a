/*
 * Checks the text input field of the engine's UI by playing a user's input into a small scene and
 * comparing the text, focus, selection and events that result. Tests run inside TestEngine.Run and
 * start from Open, which builds a field whose events are logged. Input given through TestInput
 * takes effect when TestEngine.Frame advances the engine, so the place of the Frame calls decides
 * which inputs share a frame. Press and Type wrap input and frames for the common case, while
 * tests about slow frames call TestInput directly. Script stands for game code that reacts to keys
 * during an update.
 */
using System;
using System.Collections.Generic;
using Engine.EventSystems;
using Engine.UI;
using SDL;
using Text;
using Xunit;

namespace Engine.Tests;

public class InputFieldTests
{
    /// <summary>
    /// Builds a field that covers x 20 to 220 and y 20 to 50, with a text component of the same
    /// size inside it. Hence a click at (100, 35) hits the field and one at (300, 170) misses it.
    /// The listeners keep adding to the returned list, so its order is the order in which the
    /// events were raised. The field passes through one frame before a test gets it.
    /// </summary>
    static (RichInputField field, List<string> events) Open()
    {
        TestFonts.Use();
        RichInputField field = Screen.Add<RichInputField>(Screen.Open(), 20, 20, 200, 30);
        field.textComponent = Screen.Add<RichTextUI>(field, 0, 0, 200, 30, Color.white);
        List<string> events = [];
        field.onValueChanged!.AddListener(text => events.Add("changed " + text));
        field.onEndEdit!.AddListener(text => events.Add("ended " + text));
        field.onSubmit!.AddListener(text => events.Add("submitted " + text));
        field.onSelect!.AddListener(text => events.Add("selected " + text));
        field.onDeselect!.AddListener(text => events.Add("deselected " + text));
        TestEngine.Frame();
        return (field, events);
    }

    /// <summary>
    /// Takes two frames: one that handles the key while it is down, and one after the release, so
    /// that pressing the same key again counts as a new stroke. Ctrl goes down before the key and
    /// comes up after it, because the key has to arrive while the modifier is held.
    /// </summary>
    static void Press(SDL_Scancode scancode, SDL_Keycode key, bool command = false)
    {
        if (command) TestInput.Key(true, SDL_Scancode.SDL_SCANCODE_LCTRL, SDL_Keycode.SDLK_LCTRL);
        TestInput.Key(true, scancode, key);
        TestEngine.Frame();
        TestInput.Key(false, scancode, key);
        if (command) TestInput.Key(false, SDL_Scancode.SDL_SCANCODE_LCTRL, SDL_Keycode.SDLK_LCTRL);
        TestEngine.Frame();
    }

    /// <summary>
    /// Runs the frame that delivers the text, so callers can check the field right away. A test
    /// that needs text and keys in one frame has to use TestInput.Type instead.
    /// </summary>
    static void Type(string text)
    {
        TestInput.Type(text);
        TestEngine.Frame();
    }

    /// <summary>
    /// The text goes from "He" to "Hey世", loses its last character, and gets an "a" between "e" and
    /// "y", which gives "Heay". Return ends the editing but doesn't deselect the field:
    /// "deselected" comes last, and activating the field again logs no second "selected". The word
    /// "lost" is typed once after the editing has ended and once after the field stops being
    /// interactable, and mustn't appear in either case.
    /// </summary>
    [Fact]
    public void The_player_types_corrects_and_submits() => TestEngine.Run(() =>
    {
        (RichInputField field, List<string> events) = Open();
        TestInput.Click(100, 35);
        Assert.True(field.isFocused);
        Type("He");
        Type("y世");
        Press(SDL_Scancode.SDL_SCANCODE_BACKSPACE, SDL_Keycode.SDLK_BACKSPACE);
        Press(SDL_Scancode.SDL_SCANCODE_LEFT, SDL_Keycode.SDLK_LEFT);
        Type("a");
        Assert.Equal("Heay", field.text);
        Assert.Equal("Heay", field.textComponent!.text);
        Press(SDL_Scancode.SDL_SCANCODE_RETURN, SDL_Keycode.SDLK_RETURN);
        Assert.False(field.isFocused);
        Type("lost");
        field.ActivateInputField();
        field.interactable = false;
        Type("lost");
        TestInput.Click(300, 170);
        Assert.Equal(
            ["selected ", "changed He", "changed Hey世", "changed Hey", "changed Heay", "ended Heay",
                "submitted Heay", "ended Heay", "deselected Heay"], events);
    });

    /// <summary>
    /// Ctrl+Right has to stop at 4, before "two", and not at 3. From 3, deleting " two" would also
    /// give "one three", but Ctrl+Backspace would then leave " three" with a leading space. The
    /// last assertion tells the two apart.
    /// </summary>
    [Fact]
    public void Whole_words_can_be_skipped_and_deleted() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        field.text = "one two three";
        field.ActivateInputField();
        // Activation selects the whole text, so the caret is placed explicitly to clear the
        // selection. Otherwise, the first deletion would remove everything.
        field.caretPosition = 0;
        Press(SDL_Scancode.SDL_SCANCODE_RIGHT, SDL_Keycode.SDLK_RIGHT, command: true);
        Press(SDL_Scancode.SDL_SCANCODE_DELETE, SDL_Keycode.SDLK_DELETE, command: true);
        Assert.Equal("one three", field.text);
        Press(SDL_Scancode.SDL_SCANCODE_BACKSPACE, SDL_Keycode.SDLK_BACKSPACE, command: true);
        Assert.Equal("three", field.text);
    });

    /// <summary>
    /// The field is activated first so that its caret exists and can be found. Disabling it must
    /// hide the caret, yet text that is set afterwards must still reach the text component.
    /// </summary>
    [Fact]
    public void A_disabled_field_shows_its_text_without_a_caret() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        field.ActivateInputField();
        field.enabled = false;
        field.text = "done";
        Assert.Equal("done", field.textComponent!.text);
        Assert.False(field.GetComponentInChildren<InputCaret>()!.enabled);
    });

    [Fact]
    public void A_field_that_is_deactivated_when_selected_loses_the_focus() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        // Switching the object off and on inside the select event interrupts the activation
        // halfway. The object is active again when the click has been handled, so only the focus
        // and the tint can reveal state that was left behind.
        field.onSelect!.AddListener(_ =>
        {
            field.sceneObject.SetActive(false);
            field.sceneObject.SetActive(true);
        });
        field.face = field.textComponent;
        TestInput.Click(100, 35);
        TestInput.MoveMouse(300, 170);
        // The pointer has left the field, and these frames give the tint time to return to white
        // before it is checked.
        for (int i = 0; i < 20; i++) TestEngine.Frame();
        Assert.False(field.isFocused);
        Assert.Equal(Color.white, field.face!.tint);
    });

    /// <summary>Windows reports AltGr as Ctrl and the right Alt key.</summary>
    [Fact]
    public void AltGr_types_characters_and_triggers_no_commands() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        field.ActivateInputField();
        Type("m");
        TestInput.Key(true, SDL_Scancode.SDL_SCANCODE_RALT, SDL_Keycode.SDLK_RALT);
        // While AltGr is held, Ctrl+A mustn't select the field's text, "m". Otherwise, the character that is typed next would replace it.
        Press(SDL_Scancode.SDL_SCANCODE_A, SDL_Keycode.SDLK_A, command: true);
        // Press has released Ctrl again, so it is held once more here: the character must be typed
        // while both Ctrl and the right Alt key are down.
        TestInput.Key(true, SDL_Scancode.SDL_SCANCODE_LCTRL, SDL_Keycode.SDLK_LCTRL);
        Type("ą");
        TestInput.Key(false, SDL_Scancode.SDL_SCANCODE_LCTRL, SDL_Keycode.SDLK_LCTRL);
        TestInput.Key(false, SDL_Scancode.SDL_SCANCODE_RALT, SDL_Keycode.SDLK_RALT);
        TestEngine.Frame();
        Assert.Equal("mą", field.text);
    });

    /// <summary>
    /// Character 5 is the "w" of "two", which spans positions 4 to 7. The text starts at the
    /// field's left edge, so adding 20 turns the middle of the character into a screen position,
    /// and 35 is halfway down the field.
    /// </summary>
    [Fact]
    public void A_double_click_selects_a_word_but_a_later_click_does_not() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        field.text = "one two three";
        // The new text has to be laid out before the position of one of its characters can be
        // asked for.
        TestEngine.Frame();
        Assert.True(field.textComponent!.TryGetCharacterRect(5, out Rect rect));
        (float x, float y) = (20 + rect.center.x, 35);
        TestInput.Click(x, y);
        TestInput.Click(x, y);
        Assert.Equal((4, 7), (field.selectionAnchorPosition, field.selectionFocusPosition));
        // Lets enough time pass that the next click doesn't count as part of the double click,
        // although it hits the same spot. It then sets a plain caret, with anchor and focus at one
        // position.
        TestEngine.Frame(1);
        TestInput.Click(x, y);
        Assert.Equal(field.selectionAnchorPosition, field.selectionFocusPosition);
    });

    /// <summary>
    /// The drag runs from right to left, so the anchor stays at 7 and the focus ends at 4. Typing
    /// must replace "two" even though the focus lies before the anchor.
    /// </summary>
    [Fact]
    public void Dragging_selects_text_which_typing_replaces() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        field.text = "one two three";
        TestEngine.Frame();
        (float, float) Before(int character)
        {
            Assert.True(field.textComponent!.TryGetCharacterRect(character, out Rect rect));
            // Adds the field's left edge, 20, and one more unit, so that the pointer is just
            // inside the character's left side and the caret lands before it.
            return (21 + rect.x, 35);
        }
        TestInput.Drag(Before(7), Before(5), Before(4));
        Assert.Equal((7, 4), (field.selectionAnchorPosition, field.selectionFocusPosition));
        Type("2");
        Assert.Equal("one 2 three", field.text);
    });

    /// <summary>
    /// The listener activates the second field while the click outside is still taking the focus
    /// from the first. That click must not clear the selection that the listener has just made. The
    /// second click shows that the new field can lose the focus in the normal way.
    /// </summary>
    [Fact]
    public void A_field_that_is_activated_when_another_one_loses_the_focus_gets_it() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        RichInputField next = Screen.Add<RichInputField>(field.textComponent!.canvas!, 20, 60, 200, 30);
        field.onEndEdit!.AddListener(_ => next.ActivateInputField());
        TestInput.Click(100, 35);
        TestInput.Click(300, 170); // outside both fields
        Assert.True(next.isFocused);
        Assert.Same(next.sceneObject, EventSystem.current!.selectedObject);
        TestInput.Click(300, 170);
        Assert.False(next.isFocused);
    });

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Return_can_move_the_focus_to_another_field(bool isUpward) => TestEngine.Run(() =>
    {
        (RichInputField first, _) = Open();
        RichInputField second = Screen.Add<RichInputField>(first.textComponent!.canvas!, 20, 60, 200, 30);
        // Swaps the roles, so that the focus also moves from the field created later to the one
        // created earlier. The result must not depend on which of them is updated first.
        if (isUpward) (first, second) = (second, first);
        first.onEndEdit!.AddListener(_ => second.ActivateInputField());
        first.ActivateInputField();
        Type("name");
        Press(SDL_Scancode.SDL_SCANCODE_RETURN, SDL_Keycode.SDLK_RETURN);
        Type("word");
        Assert.Equal(("name", "word", true), (first.text, second.text, second.isFocused));

        // Now the text, the Return key and more text arrive in a single frame, which Type runs at
        // the end. "slow" must go to the first field and "frame" to the second, so the focus has
        // to move between two inputs of one frame. Activation selects the old text, which is why
        // "name" and "word" are replaced and not extended.
        first.ActivateInputField();
        TestInput.Type("slow");
        TestInput.Key(true, SDL_Scancode.SDL_SCANCODE_RETURN, SDL_Keycode.SDLK_RETURN);
        Type("frame");
        Assert.Equal(("slow", "frame"), (first.text, second.text));
    });

    /// <summary>
    /// Lets a test run its own code in the update or late update of a frame. The delegates can be
    /// replaced at any time, and a null one does nothing.
    /// </summary>
    sealed class Script : Behaviour
    {
        public Action? update, lateUpdate;
        protected override void OnUpdate() => update?.Invoke();
        protected override void OnLateUpdate() => lateUpdate?.Invoke();
    }

    /// <summary>The same key can activate a field and end its editing, like the Return key in chats.</summary>
    [Theory]
    [InlineData(false, false)]
    [InlineData(false, true)]
    [InlineData(true, false)]
    [InlineData(true, true)]
    public void One_key_can_activate_a_field_and_end_its_editing(bool isOlder, bool isLate) => TestEngine.Run(() =>
    {
        // Creating the script before or after the field covers both orders of creation, and the
        // late update covers a reaction later in the frame.
        Script? script = isOlder ? new SceneObject("script").AddComponent<Script>() : null;
        (RichInputField field, _) = Open();
        script ??= new SceneObject("script").AddComponent<Script>();
        void Answer()
        {
            if (Input.GetKeyDown(KeyCode.Return) && !field.isFocused) field.ActivateInputField();
        }
        if (isLate) script.lateUpdate = Answer;
        else script.update = Answer;
        // Return activates the field in rounds 0 and 2 and ends the editing in rounds 1 and 3. The
        // script and the field both see the same key: a stroke that opens the field must not close
        // it at once, and one that closes it must not make the script open it again.
        for (int i = 0; i < 4; i++)
        {
            Press(SDL_Scancode.SDL_SCANCODE_RETURN, SDL_Keycode.SDLK_RETURN);
            Assert.Equal(i % 2 == 0, field.isFocused);
        }
    });

    /// <summary>The text is typed and the key is pressed in the same frame.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_script_that_reacts_to_a_key_reads_text_that_was_typed_before(bool isOlder) => TestEngine.Run(() =>
    {
        Script? script = isOlder ? new SceneObject("script").AddComponent<Script>() : null;
        (RichInputField first, _) = Open();
        RichInputField second = Screen.Add<RichInputField>(first.textComponent!.canvas!, 20, 60, 200, 30);
        script ??= new SceneObject("script").AddComponent<Script>();
        string? sent = null;
        script.update = () =>
        {
            if (Input.GetKeyDown(KeyCode.Tab)) second.ActivateInputField();
            // The right side is read before anything is assigned, so the script takes the text and
            // then empties the field. "word" was typed in this same frame and must already be in
            // the text when the script reads it, whether the script is older or younger than the
            // field.
            if (Input.GetKeyDown(KeyCode.Return)) (sent, second.text) = (second.text, "");
        };
        first.ActivateInputField();
        TestInput.Type("name");
        Press(SDL_Scancode.SDL_SCANCODE_TAB, SDL_Keycode.SDLK_TAB);
        TestInput.Type("word");
        Press(SDL_Scancode.SDL_SCANCODE_RETURN, SDL_Keycode.SDLK_RETURN);
        Assert.Equal(("name", "word", ""), (first.text, sent, second.text));
    });

    /// <summary>
    /// Tests three reactions of a script to the Escape key: it deactivates the input field, activates another field, or changes the text.
    /// </summary>
    [Fact]
    public void Escape_restores_the_old_text_before_a_script_reacts_to_it() => TestEngine.Run(() =>
    {
        (RichInputField field, List<string> events) = Open();
        RichInputField next = Screen.Add<RichInputField>(field.textComponent!.canvas!, 20, 60, 200, 30);
        Script script = new SceneObject("script").AddComponent<Script>();
        // The rounds share one field, so each starts by undoing the one before: the first leaves
        // the object inactive, and the second leaves the focus on the other field. In all three,
        // "changed old" must come first, which proves that the script finds the restored text. In
        // the third, the script's own text is kept and reported at the end.
        foreach ((Action answer, string[] expected) in ((Action, string[])[])
        [
            (() => field.sceneObject.SetActive(false), ["changed old", "ended old"]),
            (next.ActivateInputField, ["changed old", "ended old"]),
            (() => field.text = "own", ["changed old", "changed own", "ended own"]),
        ])
        {
            field.sceneObject.SetActive(true);
            field.SetTextWithoutNotify("old");
            // Makes "old" the text that Escape brings back, and selects it, so that typing "new"
            // replaces it.
            field.ActivateInputField();
            Type("new");
            // The key stays down until the end of the round. A repeat during the long frame below
            // would log a further change and fail the comparison.
            TestInput.Key(true, SDL_Scancode.SDL_SCANCODE_BACKSPACE, SDL_Keycode.SDLK_BACKSPACE);
            TestEngine.Frame();
            events.Clear();
            script.update = () =>
            {
                if (Input.GetKeyDown(KeyCode.Escape)) answer();
            };
            TestInput.Key(true, SDL_Scancode.SDL_SCANCODE_ESCAPE, SDL_Keycode.SDLK_ESCAPE);
            TestEngine.Frame(1); // the Backspace key is still held, but mustn't repeat any more
            // Filters out the focus events of both kinds, because "deselected" contains "selected"
            // too.
            Assert.Equal(expected, events.FindAll(static text => !text.Contains("selected")));
            TestInput.Key(false, SDL_Scancode.SDL_SCANCODE_ESCAPE, SDL_Keycode.SDLK_ESCAPE);
            TestInput.Key(false, SDL_Scancode.SDL_SCANCODE_BACKSPACE, SDL_Keycode.SDLK_BACKSPACE);
            TestEngine.Frame();
        }
    });

    /// <summary>In a slow frame, a fast player may press several keys.</summary>
    [Fact]
    public void Key_strokes_of_one_frame_keep_their_order_and_modifiers() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        field.ActivateInputField();
        // Presses and releases a key without a frame in between, unlike Press, so that several
        // strokes pile up in one frame.
        void Tap(SDL_Scancode scancode, SDL_Keycode key)
        {
            TestInput.Key(true, scancode, key);
            TestInput.Key(false, scancode, key);
        }
        // Handled in order, the strokes give "abc", then "ab", then a caret at 1, and finally
        // "adb". Handling all text before the keys, or the reverse, would give something else.
        foreach (string letter in (string[])["a", "b", "c"]) TestInput.Type(letter);
        Tap(SDL_Scancode.SDL_SCANCODE_BACKSPACE, SDL_Keycode.SDLK_BACKSPACE);
        Tap(SDL_Scancode.SDL_SCANCODE_LEFT, SDL_Keycode.SDLK_LEFT);
        TestInput.Type("d");
        TestEngine.Frame();
        Assert.Equal("adb", field.text);

        // Ctrl is up again before the frame runs. The field must therefore use the modifiers that
        // held at the moment of the stroke, not those at the time of the update.
        TestInput.Key(true, SDL_Scancode.SDL_SCANCODE_LCTRL, SDL_Keycode.SDLK_LCTRL);
        Tap(SDL_Scancode.SDL_SCANCODE_A, SDL_Keycode.SDLK_A);
        TestInput.Key(false, SDL_Scancode.SDL_SCANCODE_LCTRL, SDL_Keycode.SDLK_LCTRL);
        TestEngine.Frame();
        Assert.Equal((0, 3), (field.selectionAnchorPosition, field.selectionFocusPosition));
        // Typing replaces the selected "adb", Return ends the editing, and the text after it in
        // the same frame must be dropped.
        TestInput.Type("new");
        Tap(SDL_Scancode.SDL_SCANCODE_RETURN, SDL_Keycode.SDLK_RETURN);
        TestInput.Type("lost");
        TestEngine.Frame();
        Assert.Equal(("new", false), (field.text, field.isFocused));
    });

    /// <summary>
    /// Cutting positions 4 to 7 removes "two" and leaves "one " with its space. Pasting at the
    /// start then gives "twoone ". Escape goes back past both edits to the text that the field had
    /// when it was activated.
    /// </summary>
    [Fact]
    public void Selections_are_replaced_copied_and_pasted() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        field.SetTextWithoutNotify("one two");
        field.ActivateInputField();
        Assert.Equal((0, 7), (field.selectionAnchorPosition, field.selectionFocusPosition)); // all text is selected: typing replaces it
        (field.selectionStringAnchorPosition, field.selectionStringFocusPosition) = (4, 7);
        Press(SDL_Scancode.SDL_SCANCODE_X, SDL_Keycode.SDLK_X, command: true);
        Assert.Equal("one ", field.text);
        field.caretPosition = 0;
        Press(SDL_Scancode.SDL_SCANCODE_V, SDL_Keycode.SDLK_V, command: true);
        Assert.Equal("twoone ", field.text);
        Press(SDL_Scancode.SDL_SCANCODE_ESCAPE, SDL_Keycode.SDLK_ESCAPE);
        Assert.Equal("one two", field.text);
    });

    /// <summary>
    /// The string positions count UTF-16 units: "a" takes 1, the woman with her skin tone 4, and
    /// the accented letter 2. Caret position 2 therefore equals string position 5. String position
    /// 6 would split the letter from its accent, so it moves back to 5. The limit of 3 also counts
    /// whole characters: it keeps 7 units and cuts only the "b".
    /// </summary>
    [Fact]
    public void Positions_count_characters_as_readers_do() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        field.text = "a👩🏽e\u0301b"; // a woman with a skin tone, an e with an accent
        field.caretPosition = 2;
        Assert.Equal((5, 2), (field.selectionStringFocusPosition, field.caretPosition));
        field.selectionStringFocusPosition = 6; // inside of the accented letter
        Assert.Equal(5, field.selectionStringFocusPosition);
        field.characterLimit = 3;
        field.text = "a👩🏽e\u0301b";
        Assert.Equal("a👩🏽e\u0301", field.text);
    });

    [Fact]
    public void Composed_text_is_shown_before_it_is_typed() => TestEngine.Run(() =>
    {
        (RichInputField field, List<string> events) = Open();
        field.SetTextWithoutNotify("ab");
        field.ActivateInputField();
        // Puts the caret between "a" and "b", because the selection made by the activation would
        // otherwise be replaced by the new text.
        field.caretPosition = 1;
        events.Clear();
        TestInput.Compose("shi");
        TestEngine.Frame();
        Assert.Equal(("ashib", "ab"), (field.textComponent!.text, field.text));
        Press(SDL_Scancode.SDL_SCANCODE_BACKSPACE, SDL_Keycode.SDLK_BACKSPACE); // handled by the input method, not by the field
        TestInput.Compose("");
        Type("世");
        Assert.Equal("a世b", field.text);
        Assert.Equal(["changed a世b"], events);

        // Leaving the field discards text that is still being composed.
        TestInput.Compose("shi");
        TestEngine.Frame();
        TestInput.Click(300, 170);
        field.ActivateInputField();
        // Activation has selected the whole text, so one stroke empties it. If the composition
        // were still open, the stroke would belong to the input method and the text would stay.
        Press(SDL_Scancode.SDL_SCANCODE_BACKSPACE, SDL_Keycode.SDLK_BACKSPACE);
        Assert.Equal(("", ""), (field.textComponent.text, field.text));
    });

    [Fact]
    public void Long_text_scrolls_with_the_caret() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        field.ActivateInputField();
        // Types 72 characters, which have to be wider than the 200 units of the field. The caret
        // must then stand at the right edge, and the Home key must scroll back until the start of
        // the text is at the left edge.
        for (int i = 0; i < 6; i++) Type("a long word ");
        Rect caret = field.textComponent!.CaretAt(field.text!.Length);
        Assert.InRange(caret.x, 195, 200.1f);
        Press(SDL_Scancode.SDL_SCANCODE_HOME, SDL_Keycode.SDLK_HOME);
        Assert.InRange(field.textComponent.CaretAt(0).x, 0, 0.1f);
    });

    /// <summary>For example, a list adds a row by copying its last row while the player types in it.</summary>
    [Fact]
    public void A_field_that_is_copied_during_editing_has_one_caret() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        // Activation gives the field a caret object, which the copy must not inherit. Otherwise,
        // the copy would have two after its own activation. The searches include inactive objects,
        // so a hidden leftover would be found as well.
        field.ActivateInputField();
        RichInputField copy = Object.Instantiate(field, field.transform.parent)!;
        Assert.Null(copy.GetComponentInChildren<InputCaret>(true));
        copy.ActivateInputField();
        Assert.Single(copy.GetComponentsInChildren<InputCaret>(true));
    });

    /// <summary>The input field of a chat may grow with its text, so that the text never has to scroll.</summary>
    [Fact]
    public void A_field_sized_by_a_layout_always_has_space_for_its_text() => TestEngine.Run(() =>
    {
        (RichInputField field, _) = Open();
        // Stretches the text over the field, but 10 units narrower and 8 lower. The layout has to
        // add these margins to what the text needs, or the text would have to scroll.
        RectTransform text = field.textComponent!.rectTransform;
        (text.anchorMin, text.anchorMax, text.sizeDelta) = (Vector2.zero, Vector2.one, new Vector2(-10, -8));
        field.isMultiline = true;
        field.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        TestEngine.Frame();
        // The height for an empty text serves as the unit: "one" must not change it, and a line
        // break must double it.
        float line = text.rect.height;
        Assert.InRange(line, 20, 40);
        field.ActivateInputField();
        Type("one");
        Assert.Equal(line, text.rect.height, 2f);
        Press(SDL_Scancode.SDL_SCANCODE_RETURN, SDL_Keycode.SDLK_RETURN);
        Assert.Equal(2 * line, text.rect.height, 2f);
        Assert.Equal(Vector2.zero, field.textComponent.offset); // the text isn't scrolled
        field.isMultiline = false;
        field.GetComponent<ContentSizeFitter>()!.horizontalFit = ContentSizeFitter.FitMode.PreferredSize;
        TestEngine.Frame();
        field.text = "a name that is longer";
        TestEngine.Frame();
        Assert.Equal(field.textComponent.preferredWidth, text.rect.width, 0.1f);
        field.sceneObject.AddComponent<LayoutElement>().preferredWidth = 50; // a width that the author has set has priority
        TestEngine.Frame();
        // The set width of 50 less the margin of 10.
        Assert.Equal(40, text.rect.width, 0.1f);
    });

    [Fact]
    public void Arrow_keys_move_between_lines_and_a_held_key_repeats() => TestEngine.Run(() =>
    {
        (RichInputField field, List<string> events) = Open();
        // In this mode Return inserts a line break and keeps the focus, so no "submitted" event
        // may be logged.
        field.isMultiline = true;
        field.ActivateInputField();
        Type("first");
        Press(SDL_Scancode.SDL_SCANCODE_RETURN, SDL_Keycode.SDLK_RETURN);
        Type("second");
        // The caret is at column 6, but the line above has only 5 characters, so it stops at that
        // line's end and the "!" follows "first".
        Press(SDL_Scancode.SDL_SCANCODE_UP, SDL_Keycode.SDLK_UP);
        Type("!");
        Assert.Equal("first!\nsecond", field.text);
        Press(SDL_Scancode.SDL_SCANCODE_DOWN, SDL_Keycode.SDLK_DOWN);
        Press(SDL_Scancode.SDL_SCANCODE_END, SDL_Keycode.SDLK_END);
        TestInput.Key(true, SDL_Scancode.SDL_SCANCODE_BACKSPACE, SDL_Keycode.SDLK_BACKSPACE);
        for (int i = 0; i < 4; i++) TestEngine.Frame(0.25f); // the held key deletes a character in the first, third and fourth frame
        TestInput.Key(false, SDL_Scancode.SDL_SCANCODE_BACKSPACE, SDL_Keycode.SDLK_BACKSPACE);
        TestEngine.Frame();
        Assert.Equal("first!\nsec", field.text);
        Assert.DoesNotContain(events, static text => text.StartsWith("submitted"));

        // The Home key also works in an empty first line.
        field.text = "\nbelow";
        field.caretPosition = 0;
        Press(SDL_Scancode.SDL_SCANCODE_HOME, SDL_Keycode.SDLK_HOME);
        Assert.Equal(0, field.caretPosition);
    });
}
