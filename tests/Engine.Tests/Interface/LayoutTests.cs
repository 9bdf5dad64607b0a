/*
 * Checks how layout groups and content size fitters set the sizes and positions of their children.
 * The test bodies run inside TestEngine.Run and build a small tree of scene objects. They then
 * either rebuild one group directly with LayoutRebuilder, which needs no canvas, or open a screen
 * and let TestEngine.Frame do the layout. Changes made between two frames show whether the layout
 * notices them. Paragraph stands in for content whose height follows from its width.
 */
using System.Linq;
using Engine.UI;
using Xunit;

namespace Engine.Tests;

public class LayoutTests
{
    /// <summary>Behaves like a text with several lines: the narrower it is, the more height it needs.</summary>
    sealed class Paragraph : InterfaceBehaviour, ILayoutElement
    {
        /// <summary>
        /// The preferred height stays 0 until MeasureVertical has run, and that needs the final
        /// width. Widths must therefore be laid out before heights: an area of 1000 in a width of
        /// 25 gives a height of 40.
        /// </summary>
        public float area = 1000, measured;
        public float minWidth => 0;
        public float preferredWidth => 100;
        public float flexibleWidth => -1;
        public float minHeight => 0;
        public float preferredHeight => measured;
        public float flexibleHeight => -1;
        public int layoutRank => 0;
        public void MeasureHorizontal() { }
        public void MeasureVertical() => measured = area / rectTransform.rect.width;
    }

    static T Group<T>(float width, float height) where T : LayoutGroup
    {
        T group = new SceneObject("group", typeof(RectTransform), typeof(T)).GetComponent<T>()!;
        group.rectTransform.sizeDelta = new Vector2(width, height);
        return group;
    }

    /// <summary>
    /// The 10 by 10 size is just a start value. The tests expect the group to replace the width
    /// with one computed from the three values given here.
    /// </summary>
    static LayoutElement Child(LayoutGroup group, float minimum, float preferred, float flexible)
    {
        LayoutElement child = Screen.Add<LayoutElement>(group, 0, 0, 10, 10);
        (child.minWidth, child.preferredWidth, child.flexibleWidth) = (minimum, preferred, flexible);
        return child;
    }

    /// <summary>
    /// Padding and spacing take 20 of the width. At 200, 180 remain: the preferred sizes use 70,
    /// and the other 110 are split 1 to 3, so 30 + 27.5 and 40 + 82.5. At 70, 50 remain: the
    /// minimums use 30, and the other 20 cover half of what is missing to the preferred sizes, so
    /// 20 and 30.
    /// </summary>
    [Theory]
    // Two children with minimum widths 10 and 20, preferred 30 and 40, flexible 1 and 3. The spacing is 10, the padding 5.
    [InlineData(200, 57.5f, 122.5f, 5)]
    [InlineData(90, 30, 40, 5)]
    [InlineData(70, 20, 30, 5)]
    [InlineData(50, 10, 20, 5)]
    public void Space_goes_to_minimum_then_preferred_then_flexible_sizes(
        float width, float first, float second, float start) => TestEngine.Run(() =>
    {
        HorizontalLayoutGroup row = Group<HorizontalLayoutGroup>(width, 30);
        (row.spacing, row.padding, row.spreadsWidth) = (10, new RectOffset(5, 5, 0, 0), false);
        LayoutElement a = Child(row, 10, 30, 1), b = Child(row, 20, 40, 3);
        LayoutRebuilder.ForceRebuildLayoutImmediate(row.rectTransform);
        Assert.Equal((first, second), (a.rectTransform.rect.width, b.rectTransform.rect.width));
        Assert.Equal((start, start + first + 10), (a.rectTransform.offsetMin.x, b.rectTransform.offsetMin.x));
    });

    [Fact]
    public void A_reversed_row_starts_with_its_last_child() => TestEngine.Run(() =>
    {
        HorizontalLayoutGroup row = Group<HorizontalLayoutGroup>(100, 30);
        LayoutElement first = Child(row, 10, 10, 1), last = Child(row, 10, 10, 1);
        // Both children grow from 10 to 50, because they share the 80 free pixels equally. The
        // last child then takes the left half and the first one starts at 50.
        row.isReversed = true;
        LayoutRebuilder.ForceRebuildLayoutImmediate(row.rectTransform);
        Assert.Equal((50, 0), (first.rectTransform.offsetMin.x, last.rectTransform.offsetMin.x));
    });

    [Fact]
    public void Heights_depend_on_widths_and_sizes_on_the_content() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        VerticalLayoutGroup column = Screen.Add<VerticalLayoutGroup>(canvas, 0, 0, 50, 10);
        column.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        column.spreadsHeight = false;
        HorizontalLayoutGroup row = Screen.Add<HorizontalLayoutGroup>(column, 0, 0, 0, 0);
        Paragraph left = Screen.Add<Paragraph>(row, 0, 0, 0, 0), right = Screen.Add<Paragraph>(row, 0, 0, 0, 0);
        right.area = 500;
        TestEngine.Frame();
        // Each paragraph gets half of the column's width of 50. The left one needs 1000 / 25 = 40
        // and the right one 500 / 25 = 20, so the higher one decides the height of the row and of
        // the column.
        Assert.Equal((25, 40, 40), (left.rectTransform.rect.width, left.rectTransform.rect.height, column.rectTransform.rect.height));

        left.area = 2000;
        // The area is a plain field, so writing it tells the layout nothing and the rebuild has to
        // be requested. The new height is 2000 / 25 = 80.
        LayoutRebuilder.MarkLayoutForRebuild(left.rectTransform);
        TestEngine.Frame();
        Assert.Equal(80, column.rectTransform.rect.height);

        // A layout group controls its children until it is disabled.
        Assert.Equal(column, row.rectTransform.drivenByObject);
        column.enabled = false;
        Assert.Null(row.rectTransform.drivenByObject);
    });

    /// <summary>For example the entries of a chat, whose heights aren't set by the list.</summary>
    [Fact]
    public void Entries_that_size_themselves_push_the_next_ones_down() => TestEngine.Run(() =>
    {
        VerticalLayoutGroup list = Screen.Add<VerticalLayoutGroup>(Screen.Open(), 0, 0, 50, 100);
        (list.childControlHeight, list.spreadsHeight) = (false, false);
        list.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        Paragraph[] entries = [.. Enumerable.Range(0, 2).Select(_ => Screen.Add<Paragraph>(list, 0, 0, 0, 0))];
        foreach (Paragraph entry in entries)
            entry.sceneObject.AddComponent<ContentSizeFitter>().verticalFit = ContentSizeFitter.FitMode.PreferredSize;
        TestEngine.Frame();
        entries[0].area = 4000;
        entries[0].MarkLayoutDirty();
        TestEngine.Frame();
        // The first entry now needs 4000 / 50 = 80 and the second still 1000 / 50 = 20, together
        // 100. Positions count down from the top of the list, hence the negative values.
        Assert.Equal((-80, -80, 100),
            (entries[0].rectTransform.offsetMin.y, entries[1].rectTransform.offsetMax.y, list.rectTransform.rect.height));
    });

    [Fact]
    public void A_row_without_graphics_that_a_script_makes_higher_moves_the_next_one() => TestEngine.Run(() =>
    {
        VerticalLayoutGroup list = Screen.Add<VerticalLayoutGroup>(Screen.Open(), 0, 0, 50, 100);
        (list.childControlHeight, list.spreadsHeight) = (false, false);
        RectTransform first = Screen.Add<CanvasGroup>(list, 0, 0, 50, 20).Rect(), second = Screen.Add<CanvasGroup>(list, 0, 0, 50, 20).Rect();
        TestEngine.Frame();
        first.sizeDelta = new Vector2(50, 60);
        TestEngine.Frame();
        Assert.Equal(-60, second.offsetMax.y);
    });

    [Fact]
    public void Inactive_ignored_and_reordered_children_change_the_layout() => TestEngine.Run(() =>
    {
        Canvas canvas = Screen.Open();
        GridLayoutGroup grid = Screen.Add<GridLayoutGroup>(canvas, 0, 0, 100, 100);
        (grid.cellSize, grid.spacing) = (new Vector2(30, 20), new Vector2(5, 5));
        RectTransform[] cells = [.. Enumerable.Range(0, 5).Select(_ => Screen.Add<CanvasGroup>(grid, 0, 0, 0, 0).Rect())];
        TestEngine.Frame();
        // Three cells of 30 with two gaps of 5 fill the width of 100 exactly, so the fourth cell
        // starts the second row, and its centre is 20 + 5 + 10 below the top.
        Assert.Equal((new Vector2(15, -10), new Vector2(15, -35)), (Centre(cells[0]), Centre(cells[3])));
        cells[0].sceneObject.SetActive(false);
        cells[1].sceneObject.AddComponent<LayoutElement>().isLeftOut = true;
        TestEngine.Frame();
        // Cells 0 and 1 no longer take up a place. The other three form one row, in which cell 4
        // is the third: 2 * 35 + 15 = 85.
        Assert.Equal((new Vector2(15, -10), new Vector2(85, -10)), (Centre(cells[2]), Centre(cells[4])));
        cells[4].SetAsFirstSibling();
        grid.childAlignment = TextAnchor.LowerRight;
        TestEngine.Frame();
        Assert.Equal(new Vector2(15, -90), Centre(cells[4]));
        (grid.firstCorner, grid.isVertical) = (GridLayoutGroup.Corner.LowerRight, true);
        grid.constraint = GridLayoutGroup.Constraint.FixedRowCount; // two rows
        TestEngine.Frame();
        // The order is now 4, 2, 3. Filling starts at the lower right and goes up a column of two,
        // so cell 2 is 25 above cell 4, and cell 3 begins the next column 35 to the left.
        Assert.Equal([new(85, -90), new(85, -65), new(50, -90)], new[] { cells[4], cells[2], cells[3] }.Select(Centre));

        static Vector2 Centre(RectTransform cell) => (cell.offsetMin + cell.offsetMax) * 0.5f;
    });
}
