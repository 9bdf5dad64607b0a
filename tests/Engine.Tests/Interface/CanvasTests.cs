/*
 * Builds small canvases, renders frames and checks the resulting pixels, and in some tests the
 * raycast hits, draw calls and numbers of rewritten graphics. Most tests place graphics with
 * Screen.Add, which takes a parent, a position, a size and mostly a colour, and then call
 * TestEngine.Frame before they read pixels, as changes only become visible with the next frame.
 * The pixel coordinates match those of the placement, and what no graphic covers is black unless a
 * camera draws there. The overlaps of the rectangles are chosen so that a single pixel shows which
 * graphic is on top or where one is clipped.
 */
using Engine.EventSystems;
using Engine.Rendering.Universal;
using Engine.UI;
using UIFx;
using Xunit;
using static Engine.Tests.TestScene;

namespace Engine.Tests;

public class CanvasTests
{
    static readonly Color32 RED = new(200, 40, 30, 255), GREEN = new(20, 180, 60, 255), BLUE = new(40, 60, 200, 255), BLACK = new(0, 0, 0, 255);

    /// <summary>
    /// Compares with AssertNear rather than exactly, because blending and conversion round the
    /// channels.
    /// </summary>
    static void Shows(Color32 expected, int x, int y) => AssertNear(expected, TestEngine.Pixel(x, y));

    static Color Of(Color32 color) => new(color.r / 255f, color.g / 255f, color.b / 255f, color.a / 255f);

    [Fact]
    public void Graphics_are_drawn_in_the_order_of_the_hierarchy_and_their_canvases() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Image red = Screen.Add<Image>(canvas, 10, 10, 40, 40, Of(RED)), green = Screen.Add<Image>(canvas, 30, 10, 40, 40, Of(GREEN));
        // This nested canvas covers the screen, but as the first sibling it lies under red and
        // green. Red spans x from 10 to 50, green from 30 to 70 and blue from 60 to 100, so x = 40
        // and x = 65 lie in the overlaps.
        var top = Screen.Add<Canvas>(canvas, 0, 0, 320, 180);
        top.transform.SetAsFirstSibling();
        Screen.Add<Image>(top, 60, 10, 40, 40, Of(BLUE));
        TestEngine.Frame();
        Shows(RED, 20, 20);
        Shows(GREEN, 40, 20);
        Shows(GREEN, 65, 20);
        Shows(BLUE, 80, 20);

        // With a sorting order of its own, the nested canvas leaves the order of the hierarchy and
        // covers green at x = 65.
        top.overrideSorting = true;
        top.sortingOrder = 1;
        red.transform.SetAsLastSibling();
        TestEngine.Frame();
        Shows(RED, 40, 20);
        Shows(BLUE, 65, 20);

        // Graphics are also drawn in the order of the hierarchy if some of their parents have no RectTransform.
        Transform holder = new SceneObject("holder").transform, inner = new SceneObject("inner").transform;
        // The holder becomes the last child of the canvas, so green inside it now comes after red.
        holder.SetParent(canvas.transform, false);
        inner.SetParent(holder, false);
        green.transform.SetParent(inner);
        TestEngine.Frame();
        Shows(GREEN, 40, 20);
        // Red becomes a sibling of inner and follows it, so it covers green until inner is moved
        // to the end.
        red.transform.SetParent(holder);
        TestEngine.Frame();
        Shows(RED, 40, 20);
        inner.SetAsLastSibling();
        TestEngine.Frame();
        Shows(GREEN, 40, 20);

        green.sceneObject.SetActive(false);
        // Half of red over black is (200, 40, 30) / 2 = (100, 20, 15). Green has to be inactive,
        // as it would cover red at this pixel.
        canvas.sceneObject.AddComponent<CanvasGroup>().alpha = 0.5f;
        TestEngine.Frame();
        Shows(new Color32(100, 20, 15, 255), 40, 20);
        canvas.enabled = false;
        TestEngine.Frame();
        Shows(BLACK, 20, 20);
    });

    [Fact]
    public void A_disabled_canvas_hides_nested_ones_which_reappear_unchanged() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        // The first canvas follows its parent's sorting. The second and the one inside it have
        // their own, and must nevertheless disappear with the outer canvas.
        Canvas part = Screen.Add<Canvas>(canvas, 10, 10, 40, 40), own = Screen.Add<Canvas>(canvas, 60, 10, 40, 40);
        Canvas inner = Screen.Add<Canvas>(own, 0, 0, 20, 20);
        own.overrideSorting = inner.overrideSorting = true;
        Screen.Add<Image>(part, 0, 0, 20, 20, Of(RED));
        Screen.Add<Image>(own, 0, 0, 20, 20, Of(GREEN));
        Screen.Add<Image>(inner, 0, 0, 20, 20, Of(BLUE));
        foreach (bool isOn in (bool[])[true, false, true])
        {
            canvas.enabled = isOn;
            TestEngine.Frame();
            Shows(isOn ? RED : BLACK, 20, 20);
            Shows(isOn ? BLUE : BLACK, 70, 20);
            // The sizes have to stay the same even while the outer canvas is disabled, so that
            // nothing is laid out differently when it returns.
            Assert.Equal((new Vector2(40, 40), new Vector2(20, 20)), (own.Rect().rect.size, inner.Rect().rect.size));
        }
        // Also hides the canvas inside it, while the neighbouring part remains visible.
        own.enabled = false;
        TestEngine.Frame();
        Shows(RED, 20, 20);
        Shows(BLACK, 70, 20);

        Image image = part.GetComponentInChildren<Image>()!;
        part.enabled = false;
        // A disabled canvas still owns its graphics, so they stay hidden and don't move to the
        // outer canvas.
        Assert.Same(part, image.canvas);
        TestEngine.Frame();
        Shows(BLACK, 20, 20);
        // Destroys only the component. With the next frame the image belongs to the outer canvas
        // and becomes visible again.
        Object.DestroyNow(part);
        TestEngine.Frame();
        Assert.Same(canvas, image.canvas);
        Shows(RED, 20, 20);
    });

    [Fact]
    public void Canvases_of_equal_order_are_sorted_by_hierarchy_then_by_creation() => TestEngine.Run(() =>
    {
        // Makes a canvas on a scene object of its own. The images lie at the same place, so the
        // pixel at (20, 20) shows the last canvas in the order.
        static Canvas Add(string name, Color32 color, bool isOn = true)
        {
            SceneObject made = new(name);
            made.SetActive(isOn);
            Canvas canvas = made.AddComponent<Canvas>();
            canvas.overrideSorting = true;
            Screen.Add<Image>(canvas, 0, 0, 50, 50, Of(color));
            return canvas;
        }
        // Canvas.all is in drawing order, from the lowest to the topmost, and lacks canvases that
        // are disabled or inactive.
        static void AssertOrder(params Canvas[] expected)
        {
            TestEngine.Frame();
            Assert.Equal(expected, Canvas.all);
        }
        Canvas nested = Add("nested", BLUE), first = Add("first", RED), second = Add("second", GREEN, isOn: false), third = Add("third", RED);
        // Created before its new parent, but sorted after it, because the hierarchy counts more
        // than the creation.
        nested.transform.SetParent(first.transform);
        AssertOrder(first, nested, third);
        second.sceneObject.SetActive(true);
        // The canvas below the disabled one stays in the list, as it is itself enabled.
        third.enabled = first.enabled = false;
        AssertOrder(nested, second);
        third.enabled = first.enabled = true;
        first.sortingOrder = 0;
        // Second was activated after third and first was enabled again, yet the order is that of
        // their creation.
        AssertOrder(first, nested, second, third);
        // A lower sorting order comes before hierarchy and creation, so third moves from the end
        // to the start.
        third.sortingOrder = -1;
        AssertOrder(third, first, nested, second);
        Shows(GREEN, 20, 20);
        // With its new parent, nested moves behind second and is drawn on top of it.
        nested.transform.SetParent(second.transform);
        AssertOrder(third, first, second, nested);
        Shows(BLUE, 20, 20);
    });

    [Fact]
    public void Masks_clip_by_rectangle_and_by_shape() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        // This mask spans 10 to 60 in x and y, and the inner one 40 to 90 in x. Both together
        // leave red visible only from x = 40 to 60.
        RectMask2D outer = Screen.Add<RectMask2D>(canvas, 10, 10, 50, 50);
        Canvas part = Screen.Add<Canvas>(outer, 0, 0, 100, 100); // a nested canvas is clipped, too
        RectMask2D inner = Screen.Add<RectMask2D>(part, 30, 0, 50, 50);
        Image red = Screen.Add<Image>(inner, -20, 0, 100, 100, Of(RED));
        Image shape = Screen.Add<Image>(canvas, 100, 10, 40, 40, Of(GREEN));
        // Only the left half of the shape is filled, from x = 100 to 120. The mask follows this
        // half and not the rectangle, so the blue child is visible at x = 115 but not at 125.
        shape.drawMode = ImageDrawMode.Filled;
        (shape.fillMethod, shape.fillAmount) = (ImageFill.Horizontal, 0.5f);
        shape.sceneObject.AddComponent<Mask>();
        Screen.Add<Image>(shape, 10, 10, 100, 10, Of(BLUE));
        Screen.Add<Image>(canvas, 125, 40, 5, 5, Of(RED));
        TestEngine.Frame();
        // Outside the inner mask at x = 35, inside both at 50, and outside the outer one at 65.
        // The point (50, 65) lies beyond the edge of both at y = 60.
        Shows(BLACK, 35, 30);
        Shows(RED, 50, 30);
        Shows(BLACK, 65, 30);
        Shows(BLACK, 50, 65);
        Shows(GREEN, 105, 25);
        Shows(BLUE, 115, 25);
        Shows(BLACK, 125, 25);
        Shows(RED, 127, 42); // the next sibling isn't masked

        inner.enabled = false;
        inner.enabled = true; // disabled and enabled again within one frame
        TestEngine.Frame();
        Shows(BLACK, 65, 30);

        // Red fades in over 10 pixels from the left edge at x = 40. At x = 45 about half of 200 is
        // left, hence the range from 90 to 120.
        inner.softness = new Vector2Int(10, 0);
        // The shape is no longer drawn itself, but it still clips its child.
        shape.GetComponent<Mask>()!.showsShape = false;
        TestEngine.Frame();
        Assert.InRange(TestEngine.Pixel(45, 30).r, 90, 120);
        Shows(BLACK, 105, 25);
        Shows(BLUE, 115, 25);
        outer.softness = new Vector2Int(0, 10); // each edge fades by the softness of its own mask
        TestEngine.Frame();
        // Only two pixels from the right edge of the outer mask, which has no horizontal softness,
        // so red has its full strength.
        Shows(RED, 58, 30);
        // Here the vertical softness of the outer mask applies: y = 57 is within the last 10
        // pixels before the edge at 60.
        Assert.InRange(TestEngine.Pixel(55, 57).r, 50, 100);
        // Once removed from the inner mask, red isn't clipped by the outer one either: y = 100 is
        // outside both.
        inner.RemoveClippable(red);
        TestEngine.Frame();
        Shows(RED, 35, 100);

        Image beside = Screen.Add<Image>(canvas, 200, 0, 50, 50, Of(BLUE));
        // The image isn't a child of the mask and lies outside its rectangle, so it is hidden
        // while the mask is enabled. The registration has to survive disabling the mask.
        outer.AddClippable(beside);
        foreach (bool isOn in (bool[])[true, false, true])
        {
            outer.enabled = isOn;
            TestEngine.Frame();
            Shows(isOn ? BLACK : BLUE, 220, 20);
        }
    });

    [Fact]
    public void A_mask_that_is_not_maskable_still_works_inside_another_one() => TestEngine.Run(() =>
    {
        Image outer = Screen.Add<Image>(Screen.Open(), 0, 0, 40, 40, Of(GREEN));
        outer.sceneObject.AddComponent<Mask>();
        Image inner = Screen.Add<Image>(outer, 20, 0, 40, 40, Of(BLUE));
        inner.sceneObject.AddComponent<Mask>();
        // The inner shape now ignores the outer mask and is drawn up to x = 60. Its children must
        // still be clipped by both.
        inner.maskable = false;
        Screen.Add<Image>(inner, 0, 0, 100, 20, Of(RED));
        Screen.Add<Image>(outer, 0, 30, 100, 5, Of(RED));
        TestEngine.Frame();
        Shows(RED, 30, 10);
        // The first red child would reach this pixel, but it is outside the outer mask, which ends
        // at x = 40. What remains is the inner shape itself.
        Shows(BLUE, 50, 10);
        // The second red child belongs to the outer mask only and is cut off at x = 40 as well.
        Shows(BLUE, 50, 32);
    });

    [Fact]
    public void Almost_transparent_texels_do_not_belong_to_the_shape_of_a_mask() => TestEngine.Run(() =>
    {
        var page = new Texture2D(2, 1) { filter = GpuFilter.Point };
        // With point filtering, the opaque texel covers x from 0 to 20 and the one with alpha 5
        // covers 20 to 40. The second is too transparent to let the red child through.
        page.SetPixels<Color32>([Color.white, new Color32(255, 255, 255, 5)]);
        Image shape = Screen.Add<Image>(Screen.Open(), 0, 0, 40, 20);
        shape.sprite = Sprite.Create(page, new Rect(0, 0, 2, 1), default);
        shape.sceneObject.AddComponent<Mask>()!.showsShape = false;
        Screen.Add<Image>(shape, 0, 0, 40, 20, Of(RED));
        TestEngine.Frame();
        Shows(RED, 10, 10);
        Shows(BLACK, 30, 10);
        shape.GetComponent<Mask>()!.showsShape = true;
        TestEngine.Frame();
        Assert.Equal(5, TestEngine.Pixel(30, 10).r); // the nearly transparent texel is drawn, as it may belong to a soft shadow
        Object.DestroyNow(page);
    });

    [Fact]
    public void A_mask_with_an_almost_transparent_colour_shows_its_children_even_while_fading() => TestEngine.Run(() =>
    {
        // The transparency comes from the colour of the image here, not from its texture. Unlike a
        // transparent texel, it must not take anything away from the shape.
        Image shape = Screen.Add<Image>(Screen.Open(), 0, 0, 20, 20, new Color(1, 1, 1, 1 / 255f));
        shape.sceneObject.AddComponent<Mask>();
        Screen.Add<Image>(shape, 0, 0, 40, 20, Of(RED));
        TestEngine.Frame();
        Shows(RED, 10, 10);
        Shows(BLACK, 30, 10);
        // The fading also lowers the alpha of the shape, which still has to work as a mask. The
        // child gets 0.4 of its colour: 200, 40 and 30 become 80, 16 and 12.
        shape.sceneObject.AddComponent<CanvasGroup>().alpha = 0.4f;
        TestEngine.Frame();
        Shows(new Color32(80, 16, 12, 255), 10, 10);
    });

    [Fact]
    public void Canvases_of_cameras_and_in_the_world_are_sorted_among_scene_objects() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        Canvas canvas = Screen.Open();
        (canvas.placement, canvas.worldCamera, canvas.cameraDistance) = (CanvasPlacement.Camera, camera, 10);
        Screen.Add<Image>(canvas, 0, 0, 160, 180, Of(GREEN));
        AddCube(new Vector3(-1, 0, -3), Unlit(Of(RED)), 0.5f); // in front of the canvas
        AddCube(new Vector3(-0.4f, 0, 3), Unlit(Of(RED)), 0.5f);
        Canvas sign = new SceneObject("sign", typeof(Canvas)).GetComponent<Canvas>()!;
        sign.placement = CanvasPlacement.World;
        sign.Rect().sizeDelta = new Vector2(100, 100);
        // The sign is 100 * 0.005 = 0.5 units wide and high. Its upper edge is at y = 0.25, so the
        // point at 0.2 is blue and the one at 0.3 shows the background.
        sign.transform.localScale = new Vector3(0.005f, 0.005f, 1);
        sign.transform.position = new Vector3(0.5f, 0, 0);
        Screen.Add<Image>(sign, 0, 0, 100, 100, Of(BLUE));
        TestEngine.Frame();
        AssertNear(GREEN, At(-0.4f, 0));
        AssertNear(RED, At(-1, 0));
        AssertNear(BLUE, At(0.5f, 0.2f));
        AssertNear(new Color32(50, 60, 70, 255), At(0.5f, 0.3f));
        // The canvas is scaled to fill the view of the camera: 2 units for a height of 180 pixels
        // are 1 / 90 per pixel.
        Assert.Equal(1 / 90f, canvas.transform.localScale.x, 1e-5f);

        SpriteRenderer spark = new SceneObject("spark").AddComponent<SpriteRenderer>();
        (spark.sprite, spark.color) = (Sprite.Create(Texture2D.white, new Rect(0, 0, 1, 1), new Vector2(0.5f, 0.5f), 4), Of(RED));
        spark.transform.position = new Vector3(0.5f, 0, -2);
        // The sprite is nearer to the camera than the sign, but at equal sorting orders the sign
        // is still drawn over it. The sprite needs a higher order to be on top.
        foreach ((int order, int signOrder, Color32 color) in ((int, int, Color32)[])[(0, 0, BLUE), (1, 0, RED), (1, 1, BLUE), (2, 1, RED)])
        {
            (spark.sortingOrder, sign.sortingOrder) = (order, signOrder);
            TestEngine.Frame();
            AssertNear(color, At(0.5f, 0));
        }
    });

    [Fact]
    public void Stencil_marks_of_scene_objects_affect_effects_on_a_canvas_but_no_masks() => TestEngine.Run(() =>
    {
        static Material Make(int queue, string pass, string color) => new(new Shader("marks.glsl", $$"""
            #shader Test/Marks{{queue}}
            #queue {{queue}}
            #pass Forward {{pass}} reference 7
            #include Common
            #ifdef VERTEX
            void main() { gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1)); }
            #else
            out vec4 color;
            void main() { color = vec4({{color}}, 1); }
            #endif
            """));
        AddCamera();
        // The first cube writes the reference into the stencil buffer behind the sign. The second,
        // in front, is only drawn where it finds that value, and its sorting order puts it after
        // the sign.
        AddCube(new Vector3(0, 0, 3), Make(2000, "stencil always pass replace", "1, 0, 0"), 0.5f);
        AddCube(new Vector3(0, 0, -3), Make(3000, "stencil equal", "0, 1, 0")).sortingOrder = 1;
        Canvas sign = new SceneObject("sign", typeof(Canvas)).GetComponent<Canvas>()!;
        sign.placement = CanvasPlacement.World;
        sign.Rect().sizeDelta = new Vector2(100, 100);
        sign.transform.localScale = new Vector3(0.01f, 0.01f, 1);
        sign.transform.position = Vector3.zero;
        Image image = Screen.Add<Image>(sign, 0, 0, 100, 100, Of(BLUE));
        TestEngine.Frame();
        // The canvas has left the mark in place, so the green cube appears over the sign. At x =
        // 0.4 there is no mark, and the sign stays visible.
        AssertNear(new Color32(0, 255, 0, 255), At(0, 0));
        AssertNear(BLUE, At(0.4f, 0));

        // Masks use the stencil buffer, too. The red child must show both where the mark was and
        // beside it, so the mark neither hides the child nor lets the green cube appear.
        image.sceneObject.AddComponent<Mask>();
        Screen.Add<Image>(image, 0, 0, 100, 100, Of(RED));
        TestEngine.Frame();
        AssertNear(RED, At(0, 0));
        AssertNear(RED, At(0.4f, 0));
    });

    [Fact]
    public void A_canvas_fills_the_screen_whatever_its_parent_and_the_size_of_its_camera() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Screen.Add<Image>(canvas, 0, 0, 320, 180, Of(RED));
        Transform holder = new SceneObject("holder").transform;
        (holder.localScale, holder.eulerAngles) = (new Vector3(0.01f, 0.01f, 0.01f), new Vector3(0, 40, 0));
        // The parent is scaled and rotated, which must not reach the canvas. IsFull looks at two
        // opposite corners, where a wrong size or position would show first.
        canvas.transform.SetParent(holder);
        void IsFull()
        {
            TestEngine.Frame();
            Shows(RED, 0, 0);
            Shows(RED, 319, 179);
        }
        IsFull();
        canvas.transform.SetParent(null);
        Camera camera = AddCamera();
        (canvas.placement, canvas.worldCamera) = (CanvasPlacement.Camera, camera);
        // The second size differs by only 0.5 %, but the canvas has to be scaled again. Otherwise
        // its width would shrink to 320 / 1.005, about 318.4 pixels, and leave the corners
        // uncovered.
        foreach (float size in (float[])[0.1f, 0.1005f])
        {
            camera.orthographicSize = size;
            IsFull();
        }
    });

    [Fact]
    public void Raycasts_hit_the_canvas_that_is_drawn_on_top() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera(), overlay = AddCamera("overlay");
        camera.sceneObject.tag = "MainCamera";
        camera.cullingMask = 1;
        overlay.data.renderType = CameraRenderType.Overlay;
        // The overlay camera draws no layers of the scene, but a canvas assigned to it must still
        // appear.
        overlay.cullingMask = 0;
        camera.data.cameraStack!.Add(overlay);
        new SceneObject("events", typeof(EventSystem));

        Canvas Add(Color32 color, CanvasPlacement placement, Camera? worldCamera, float distance)
        {
            Canvas canvas = new SceneObject("sign", typeof(Canvas), typeof(GraphicRaycaster)).GetComponent<Canvas>()!;
            (canvas.placement, canvas.worldCamera, canvas.cameraDistance) = (placement, worldCamera, distance);
            canvas.transform.localScale = new Vector3(0.01f, 0.01f, 1);
            // The camera stands at z = -10, so this puts a canvas in the world at the given
            // distance from it.
            canvas.transform.position = new Vector3(0, 0, distance - 10);
            Screen.Add<Image>(canvas, -100, -100, 500, 500, Of(color));
            return canvas;
        }
        // Checks that the canvas seen at the centre of the screen is also the one hit there. The
        // hit object is the image, whose parent is the canvas.
        void Shows(Color32 color, Canvas canvas)
        {
            TestEngine.Frame();
            AssertNear(color, At(0, 0));
            RaycastResult hit = GraphicRaycaster.Find(new Vector2(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2));
            Assert.Same(canvas.sceneObject, hit.sceneObject!.transform.parent!.sceneObject);
        }
        // The distances are 5 and 8 in the world and 6 for the canvas of the camera, so the
        // nearest one is red.
        Canvas near = Add(RED, CanvasPlacement.World, null, 5), far = Add(GREEN, CanvasPlacement.World, null, 8);
        Canvas flat = Add(BLUE, CanvasPlacement.Camera, camera, 6);
        Shows(RED, near);
        // At z = 5 its distance is 15, which leaves the blue canvas as the nearest.
        near.transform.position = new Vector3(0, 0, 5);
        Shows(BLUE, flat);
        // A higher sorting order counts more than the distance.
        far.sortingOrder = 1;
        Shows(GREEN, far);
        // The overlay camera draws after the main camera, so its canvas is on top of the one with
        // the higher sorting order.
        Shows(RED, Add(RED, CanvasPlacement.Camera, overlay, 9));

        camera.targetTexture = new RenderTexture(320, 180, 24); // the camera no longer draws to the window
        TestEngine.Frame();
        Assert.Null(GraphicRaycaster.Find(new Vector2(TestEngine.WIDTH / 2, TestEngine.HEIGHT / 2)).sceneObject);
    });

    [Fact]
    public void A_canvas_in_the_world_is_hit_where_a_camera_shows_it() => TestEngine.Run(() =>
    {
        Camera camera = AddCamera(); // without the tag "MainCamera"
        (camera.orthographic, camera.fieldOfView) = (false, 60);
        Canvas sign = Screen.Open();
        sign.placement = CanvasPlacement.World;
        sign.Rect().sizeDelta = new Vector2(100, 100);
        (sign.transform.position, sign.transform.localScale) = (Vector3.zero, new Vector3(0.02f, 0.02f, 0.02f));
        Image image = Screen.Add<Image>(sign, 0, 0, 100, 100, Of(RED));
        // The same pixel must show the image and be hit, or show the background and find nothing.
        void IsSeenAndHit(bool isHit, int x, int y)
        {
            TestEngine.Frame();
            AssertNear(isHit ? RED : SKY, TestEngine.Pixel(x, y));
            Assert.Equal(isHit ? image.sceneObject : null, GraphicRaycaster.Find(new Vector2(x, y)).sceneObject);
        }
        IsSeenAndHit(true, 165, 95);
        // The offset of 300 * 0.02 = 6 units brings the image from a distance of 10 to 4. It then
        // looks 2.5 times as large and covers (140, 70), which it didn't reach before.
        image.transform.localPosition += new Vector3(0, 0, -300); // far in front of its canvas, towards the camera
        IsSeenAndHit(true, 180, 110);
        IsSeenAndHit(true, 140, 70);
        image.transform.localPosition += new Vector3(650, 0, 300); // outside the camera's view
        IsSeenAndHit(false, 285, 92);
        // The image is 13 units to the right. At distance 10 that is about 203 pixels from the
        // centre, beyond the edge at 160. At distance 16 it is about 127, so the image appears
        // near x = 287.
        image.transform.localPosition += new Vector3(0, 0, 300); // farther away, where the view is wider
        IsSeenAndHit(true, 285, 92);
        // The new camera draws over the whole window but shows none of the layers, so the image
        // can neither be seen nor hit.
        AddCamera("above").cullingMask = 0;
        IsSeenAndHit(false, 285, 92);
    });

    /// <summary>
    /// The texture is (255, 128, 0) and the image's colour (0, 51, 255). Grey is 0.299 * 255 +
    /// 0.587 * 128 = 151, and a half negative gives 128 for any value. Adding gives 128 + 51 = 179
    /// for green, and subtracting half of the colour 128 - 25.5 = 102. With a colour factor of 0,
    /// the image's colour has no effect.
    /// </summary>
    [Theory]
    [InlineData(EffectMode.None, 0, ColorMode.Multiply, 0, 255, 128, 0)]
    [InlineData(EffectMode.Grayscale, 1, ColorMode.Multiply, 0, 151, 151, 151)]
    [InlineData(EffectMode.Nega, 0.5f, ColorMode.Multiply, 0, 128, 128, 128)]
    [InlineData(EffectMode.None, 0, ColorMode.Fill, 1, 0, 51, 255)]
    [InlineData(EffectMode.None, 0, ColorMode.Add, 1, 255, 179, 255)]
    [InlineData(EffectMode.None, 0, ColorMode.Subtract, 0.5f, 255, 102, 0)]
    public void Effects_change_tone_and_colour(
        EffectMode tone, float toneFactor, ColorMode mode, float colorFactor, byte r, byte g, byte b) => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        RawImage image = Screen.Add<RawImage>(canvas, 10, 10, 50, 50, new Color(0, 0.2f, 1));
        var texture = new Texture2D(2, 2);
        texture.GetPixels<Color32>().Fill(new Color32(255, 128, 0, 255));
        image.texture = texture;
        InterfaceEffect effect = image.sceneObject.AddComponent<InterfaceEffect>();
        (effect.effectMode, effect.effectFactor) = (tone, toneFactor);
        (effect.colorMode, effect.colorFactor) = (mode, colorFactor);
        TestEngine.Frame();
        Shows(new Color32(r, g, b, 255), 30, 30);
        Object.DestroyNow(texture);
    });

    /// <summary>
    /// In the first case, red with alpha 0.5 over white gives 255 for red and half, 128, for green
    /// and blue. If the background of the target leaked in, green would be brighter than blue.
    /// </summary>
    [Theory]
    [InlineData("alpha", 1, 255, 128, 128)]
    [InlineData("add", 1, 255, 128, 128)]
    [InlineData("add", 0, 255, 255, 255)]
    [InlineData("alpha target [_Target]", 0, 255, 255, 255)]
    public void Transparent_render_targets_keep_their_brightness(string blend, float red, byte r, byte g, byte b) => TestEngine.Run(() =>
    {
        Camera camera = AddCamera();
        // The green background is invisible, because its alpha is 0.
        (camera.targetTexture, camera.backgroundColor) = (new RenderTexture(4, 4, 24), new Color(0, 1, 0, 0));
        var shader = new Shader("glow.glsl",
            $"#shader Test/Glow\n#property _Target float 1\n#pass Forward blend {blend} write off cull none\n#include UnlitSurface");
        AddCube(Vector3.zero, new Material(shader) { color = new Color(red, 0, 0, 0.5f) }, 2)
            .GetComponent<MeshFilter>()!.mesh = StandardMeshes.quad;
        Canvas canvas = Screen.Open();
        // The white image lies under the render target and shows through wherever that is
        // transparent.
        Screen.Add<Image>(canvas, 10, 10, 40, 40, Color.white);
        Screen.Add<RawImage>(canvas, 10, 10, 40, 40).texture = camera.targetTexture;
        TestEngine.Frame();
        Shows(new Color32(r, g, b, 255), 30, 30);
    });

    [Fact]
    public void Pixelated_images_have_no_lines_between_their_blocks() => TestEngine.Run(() =>
    {
        // The image has the size of its texture, so one texel covers one pixel, starting at y = 1.
        RawImage image = Screen.Add<RawImage>(Screen.Open(), 0, 1, 64, 64);
        var texture = new Texture2D(64, 64, GpuFormat.SRGBA8, hasLevels: true);
        System.Span<Color32> pixels = texture.GetPixels<Color32>();
        // The effect draws blocks of 32 x 32 texels, each in the colour of its centre. Here the centres are red, with blue between them.
        for (int i = 0; i < pixels.Length; i++) pixels[i] = i / 64 % 32 is > 10 and < 20 ? RED : BLUE;
        image.texture = texture;
        InterfaceEffect effect = image.sceneObject.AddComponent<InterfaceEffect>();
        effect.effectMode = EffectMode.Pixel;
        TestEngine.Frame();
        // Looks at each row of the image, including the one where two blocks meet. Blue there
        // would mean that the effect read a texel beside the centre of its block.
        for (int y = 1; y < 65; y++) Shows(RED, 20, y);

        // If effectFactor is 0, the effect's blocks are single texels. The image must then look the same with and without the effect, even
        // if it is much smaller than its texture.
        image.rectTransform.sizeDelta = new Vector2(4, 4);
        effect.effectFactor = 0;
        TestEngine.Frame();
        Color32 found = TestEngine.Pixel(2, 2);
        effect.enabled = false;
        TestEngine.Frame();
        Shows(found, 2, 2);
        Object.DestroyNow(texture);
    });

    sealed class Channels : Component, IMeshModifier
    {
        public void ModifyMesh(VertexList vertices)
        {
            // The vertices are changed in place through the reference. Both channels are filled in
            // any case, and the settings of the canvas decide which of them reach the shader.
            foreach (ref CanvasChannels vertex in vertices.channels)
                (vertex.uv1, vertex.uv3) = (new Vector4(0, 0, 1, 0), new Vector4(0, 1, 0, 0));
        }
    }

    [Fact]
    public void Shaders_receive_the_vertex_channels_that_the_canvas_enables() => TestEngine.Run(() =>
    {
        // The colour is the sum of the two texture channels, less a blue part that is only zero if
        // the normal points to z = -1. A missing or wrong channel therefore changes the colour.
        const string CHANNELS = """
            #shader Test/Channels
            #queue 3000
            #pass Forward write off cull none
            #include Common
            #ifdef VERTEX
            layout(location = 7) in vec4 third;
            out vec4 shown;
            void main() {
                shown = vec4(vertexUV1.rgb + third.rgb - vec3(0, 0, vertexNormal.z + 1.0), 1);
                gl_Position = _ViewProjection * (objectToWorld() * vec4(vertexPosition, 1));
            }
            #else
            in vec4 shown;
            out vec4 color;
            void main() { color = shown; }
            #endif
            """;
        Canvas canvas = Screen.Open();
        Image image = Screen.Add<Image>(canvas, 0, 0, 100, 100);
        image.material = new Material(new Shader("channels.glsl", CHANNELS));
        image.sceneObject.AddComponent<Channels>();
        canvas.additionalShaderChannels = AdditionalCanvasShaderChannels.TexCoord1 | AdditionalCanvasShaderChannels.Normal;
        TestEngine.Frame();
        // The fourth texture channel isn't enabled yet and has to arrive as zero, so only the blue
        // of the second one is left.
        Shows(Color.blue, 50, 50);
        canvas.additionalShaderChannels |= AdditionalCanvasShaderChannels.TexCoord3;
        for (int i = 0; i < 20; i++) Screen.Add<Image>(canvas, 200, 0, 10, 10); // more than the buffer's capacity
        TestEngine.Frame();
        // The enabled channel now adds its green to the blue.
        Shows(new Color(0, 1, 1), 50, 50);
    });

    [Fact]
    public void A_canvas_group_fades_its_children_without_updating_other_graphics() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        for (int i = 0; i < 10; i++) Screen.Add<Image>(canvas, 200, 10 * i, 10, 10, Of(GREEN));
        CanvasGroup group = Screen.Add<Image>(canvas, 10, 10, 40, 40, Of(RED)).sceneObject.AddComponent<CanvasGroup>();
        // A nested canvas with its own sorting still belongs to the group and has to fade with it.
        Canvas own = Screen.Add<Canvas>(group, 50, 0, 40, 40);
        own.overrideSorting = true;
        own.sceneObject.AddComponent<GraphicRaycaster>();
        Image inner = Screen.Add<Image>(own, 0, 0, 40, 40, Of(RED));
        TestEngine.Frame();

        Color32 half = new(100, 20, 15, 255);
        group.alpha = 0.5f;
        TestEngine.Frame();
        Shows(half, 20, 20);
        Shows(half, 70, 20);
        // Each canvas rewrites only its single red image. The ten green ones outside the group
        // must not be touched.
        Assert.Equal((1, 1), (canvas.content.writtenCount, own.content.writtenCount));
        Screen.Add<Image>(own, 40, 0, 40, 40, Of(RED)); // an image that is added later is half transparent, too
        TestEngine.Frame();
        Shows(half, 110, 20);
        group.alpha = 0;
        TestEngine.Frame();
        Shows(BLACK, 20, 20);
        Shows(BLACK, 70, 20);

        // The image is invisible at alpha 0 but can still be hit. Only blocksRaycasts prevents
        // that, and it works at once, without another frame.
        Assert.Same(inner.sceneObject, GraphicRaycaster.Find(new Vector2(70, 20)).sceneObject);
        group.blocksRaycasts = false;
        Assert.Null(GraphicRaycaster.Find(new Vector2(70, 20)).sceneObject);
        // Without the group, its children return to their full colour.
        Object.DestroyNow(group);
        TestEngine.Frame();
        Shows(RED, 20, 20);
        Shows(RED, 70, 20);

        // Moves the canvas into another group, whose alpha must now apply.
        own.transform.SetParent(Screen.Add<CanvasGroup>(canvas, 60, 10, 40, 40).transform);
        own.GetComponentInParent<CanvasGroup>()!.alpha = 0.5f;
        TestEngine.Frame();
        Shows(half, 70, 20);
        // The canvas gets a group of its own that ignores the outer one, so it is no longer half
        // transparent.
        own.sceneObject.AddComponent<CanvasGroup>().ignoreParentGroups = true;
        TestEngine.Frame();
        Shows(RED, 70, 20);
    });

    [Fact]
    public void A_transparent_graphic_is_not_drawn_but_still_takes_clicks() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Screen.Add<Image>(canvas, 0, 0, 50, 50, Of(RED));
        Image shield = Screen.Add<Image>(canvas, 0, 0, 320, 180, Color.clear);
        TestEngine.Frame();
        // The drawn area covers only the red image. The transparent one, which fills the screen,
        // would enlarge it to 320 x 180.
        Assert.Equal(new Vector2(50, 50), canvas.content.order.area.size);
        Assert.Same(shield.sceneObject, GraphicRaycaster.Find(new Vector2(20, 20)).sceneObject);
        // Once it has some alpha, the graphic has to be drawn: half of blue over black is 128.
        shield.color = new Color(0, 0, 1, 0.5f);
        TestEngine.Frame();
        Shows(new Color32(0, 0, 128, 255), 100, 100);
    });

    [Fact]
    public void Only_the_visible_entries_of_a_long_list_are_updated() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        // The window is 45 high and an entry 10, so about five of the 300 entries are visible at a
        // time.
        RectMask2D window = Screen.Add<RectMask2D>(canvas, 0, 0, 50, 45);
        CanvasGroup list = Screen.Add<CanvasGroup>(window, 0, 0, 50, 50);
        for (int i = 0; i < 300; i++) Screen.Add<Image>(list, 0, i * 10, 50, 10, Of(i % 3 == 0 ? RED : i % 3 == 1 ? GREEN : BLUE));
        void Shows(Color32 color, int y)
        {
            TestEngine.Frame();
            // At least one graphic is written, because something changed before each call, and at
            // most 10, far fewer than the whole list.
            Assert.InRange(canvas.content.writtenCount, 1, 10);
            CanvasTests.Shows(color, 25, y);
        }
        Shows(GREEN, 15);
        for (int i = 1; i < 20; i++)
        {
            // Moves the list by ten entries, so y = 5 shows entry 10 * i. Its colour follows from
            // i % 3, since 10 % 3 is 1.
            list.Rect().anchoredPosition = new Vector2(0, -100 * i);
            Shows(i % 3 == 0 ? RED : i % 3 == 1 ? GREEN : BLUE, 5);
        }
        // The larger window uncovers entries that weren't visible before. The list is at -1900, so
        // y = 55 lies in entry 195, which is red.
        window.rectTransform.sizeDelta = new Vector2(50, 75);
        Shows(RED, 55);
    });

    [Fact]
    public void Graphics_outside_the_screen_are_only_drawn_when_they_enter_it() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        Image window = Screen.Add<Image>(canvas, 0, 0, 50, 180);
        window.sceneObject.AddComponent<Mask>();
        // Each entry is 60 high, so only three of the 100 fit into the window. The icons use
        // another texture than the entries, which would need many draw calls if the hidden ones
        // were drawn as well.
        for (int i = 0; i < 100; i++) Screen.Add<RawImage>(Screen.Add<Image>(window, 0, i * 60, 50, 60), 0, 0, 20, 20).texture = Texture2D.black;
        Screen.Add<Image>(canvas, 330, 80, 40, 20, Of(GREEN));
        TestEngine.Frame();
        Assert.InRange(CanvasPass.drawCount, 1, 5);
        // At x = 330 the green image is just outside the screen, which is 320 wide. Half the scale
        // moves it to x = 165 to 185.
        canvas.scaleFactor = 0.5f;
        TestEngine.Frame();
        Shows(GREEN, 175, 45);
        canvas.scaleFactor = 1;
        TestEngine.Frame();
        AddCamera();
        canvas.placement = CanvasPlacement.World;
        // In the world, the canvas is 1 unit high, but the view is 2 units high and shows more
        // than the canvas. The centre of the green image, 190 pixels from that of the canvas,
        // appears 95 pixels from the centre of the screen, at x = 255.
        canvas.transform.localScale = Vector3.one / TestEngine.HEIGHT;
        canvas.transform.position = default;
        TestEngine.Frame();
        Shows(GREEN, 255, 90);
    });

    [Fact]
    public void Graphics_hidden_by_a_mask_reappear_after_others_took_their_space() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        RectMask2D window = Screen.Add<RectMask2D>(canvas, 0, 0, 50, 50);
        Screen.Add<Image>(window, 0, 20, 50, 30, Of(RED));
        Image other = Screen.Add<Image>(canvas, 100, 0, 50, 50, Color.clear);
        TestEngine.Frame();
        // Cuts 40 of the 50 pixels off at the top. What is left ends at y = 10, below the red
        // image, which disappears completely.
        window.padding = new Vector4(0, 0, 0, 40);
        // In the same frame, another graphic becomes visible and needs space for its vertices.
        // When red returns later, the two must not overwrite each other.
        other.color = Of(GREEN);
        TestEngine.Frame();
        Shows(BLACK, 25, 35);
        window.padding = default;
        TestEngine.Frame();
        Shows(RED, 25, 35);
        Shows(GREEN, 125, 35);
    });

    [Fact]
    public void A_full_canvas_needs_few_draw_calls_and_an_unchanged_one_no_updates() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        for (int i = 0; i < 1000; i++)
        {
            // Each cell contains an icon, and the two have different textures.
            Image cell = Screen.Add<Image>(canvas, i % 40 * 8, i / 40 * 7, 8, 7);
            RawImage icon = Screen.Add<RawImage>(cell, 2, 2, 4, 3);
            icon.texture = Texture2D.black;
            // These graphics have no area. They add objects to the hierarchy, but must not add
            // anything visible or many draw calls.
            Screen.Add<RawImage>(icon, 0, 0, 0, 0).raycastTarget = i % 2 == 0;
        }
        TestEngine.Frame();
        // The second frame changes nothing, so the count of written graphics must be 0. After the
        // first one it would include all that were just added.
        TestEngine.Frame();
        // Drawn strictly by hierarchy, the textures would alternate 1000 times. To stay within 20
        // calls, graphics that don't overlap have to be drawn together.
        Assert.InRange(CanvasPass.drawCount, 1, 20);
        Assert.Equal(0, canvas.content.writtenCount);
        Shows(BLACK, 4, 3);

        Assert.Equal(0, Memory.Garbage(() =>
        {
            for (int i = 0; i < 10; i++) Canvas.PrepareAll();
        }));

        // Changes one cell, without its icon, so a single graphic is rewritten.
        canvas.transform.GetChild(500).GetComponent<Image>()!.color = Of(RED);
        TestEngine.Frame();
        Assert.Equal(1, canvas.content.writtenCount);
        // Cell 500 is in column 20 and row 12, which starts at (160, 84). The point (161, 85) is
        // in the cell but outside its icon, which starts 2 pixels further in.
        Shows(RED, 500 % 40 * 8 + 1, 500 / 40 * 7 + 1);
    });
}
