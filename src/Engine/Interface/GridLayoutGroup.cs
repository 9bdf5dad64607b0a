/*
 * Measures and places children as cells of one size, whatever sizes the children themselves ask
 * for. The two measuring passes turn a number of columns and rows into the group's own size;
 * SetLayoutHorizontal then sizes the children, and SetLayoutVertical positions them on both axes.
 * A flexible grid derives its rows from the current width, so the width must be up to date before
 * MeasureVertical runs. LineCount, CountFitting and SizeOf hold the arithmetic that these passes
 * share.
 */
using System;

namespace Engine.UI;

/// <summary>Arranges its children in a grid of equal cells.</summary>
[Stored]
public partial class GridLayoutGroup : LayoutGroup
{
    public enum Constraint { Flexible, FixedColumnCount, FixedRowCount }

    /// <summary>The corner of the grid where the first child is placed.</summary>
    public enum Corner { UpperLeft, UpperRight, LowerLeft, LowerRight }

    [Stored] Vector2 _cellSize = new(100, 100), _spacing;
    [Stored] Constraint _constraint;
    /// <summary>
    /// LineCount divides by this, so the property's setter must keep it from reaching zero.
    /// </summary>
    [Stored] int _constraintCount = 2;
    [Stored] Corner _firstCorner;
    /// <summary>Whether the children fill one column after another instead of one row after another.</summary>
    [Stored] bool _isVertical;

    public Vector2 cellSize { get => _cellSize; set => ChangeLayout(ref _cellSize, value); }
    public Vector2 spacing { get => _spacing; set => ChangeLayout(ref _spacing, value); }
    public Constraint constraint { get => _constraint; set => ChangeLayout(ref _constraint, value); }
    /// <summary>Maximum number of columns or rows, depending on <see cref="constraint"/>; at least one.</summary>
    public int constraintCount { get => _constraintCount; set => ChangeLayout(ref _constraintCount, Math.Max(1, value)); }
    public Corner firstCorner { get => _firstCorner; set => ChangeLayout(ref _firstCorner, value); }
    public bool isVertical { get => _isVertical; set => ChangeLayout(ref _isVertical, value); }

    public override void MeasureHorizontal()
    {
        base.MeasureHorizontal();
        int count = layoutChildren.Count, minimumColumns, preferredColumns;
        if (_constraint == Constraint.FixedColumnCount) minimumColumns = preferredColumns = _constraintCount;
        else if (_constraint == Constraint.FixedRowCount) minimumColumns = preferredColumns = LineCount(count, _constraintCount);
        else
        {
            minimumColumns = 1;
            // Prefers a roughly square grid: 10 children ask for 4 columns, as the root of 10 is
            // rounded up.
            preferredColumns = (int)MathF.Ceiling(MathF.Sqrt(count));
        }
        SetLayoutInput(SizeOf(minimumColumns, 0) + GetPadding(0), SizeOf(preferredColumns, 0) + GetPadding(0), -1, 0);
    }

    public override void MeasureVertical()
    {
        int count = layoutChildren.Count, rows = _constraint switch
        {
            Constraint.FixedColumnCount => LineCount(count, _constraintCount),
            Constraint.FixedRowCount => _constraintCount,
            _ => LineCount(count, CountFitting(0)),
        };
        float size = SizeOf(rows, 1) + GetPadding(1);
        SetLayoutInput(size, size, -1, 1);
    }

    /// <summary>Sets the children's sizes. Their positions also depend on the group's height, which isn't known yet.</summary>
    public override void SetLayoutHorizontal()
    {
        for (int i = 0; i < layoutChildren.Count; i++)
        {
            RectTransform child = layoutChildren[i];
            Drive(child);
            // With both anchors in the upper left corner, sizeDelta is the child's size itself and
            // not a difference from the parent's.
            child.anchorMin = child.anchorMax = Vector2.up;
            child.sizeDelta = _cellSize;
        }
    }

    public override void SetLayoutVertical()
    {
        int count = layoutChildren.Count, columns = CountFitting(0), rows = CountFitting(1);
        if (_constraint == Constraint.FixedColumnCount)
        {
            columns = _constraintCount;
            rows = LineCount(count, _constraintCount);
        }
        else if (_constraint == Constraint.FixedRowCount)
        {
            columns = LineCount(count, _constraintCount);
            rows = _constraintCount;
        }
        int cellsPerLine = _isVertical ? rows : columns;
        // Only the cells in use are aligned as a block. Two children in a grid three columns wide
        // use 2 columns and 1 row, so centring ignores the empty third column.
        int usedColumns = _isVertical ? Math.Min(columns, LineCount(count, cellsPerLine)) : Math.Clamp(count, 1, columns);
        int usedRows = _isVertical ? Math.Clamp(count, 1, rows) : LineCount(count, cellsPerLine);
        float left = GetStartOffset(0, SizeOf(usedColumns, 0)), top = GetStartOffset(1, SizeOf(usedRows, 1));
        for (int i = 0; i < count; i++)
        {
            int column = _isVertical ? i / cellsPerLine : i % cellsPerLine, row = _isVertical ? i % cellsPerLine : i / cellsPerLine;
            if (_firstCorner is Corner.UpperRight or Corner.LowerRight) column = usedColumns - 1 - column;
            // Relies on both lower corners coming last in the enum. Mirroring happens within the
            // used rows, so with 3 of them row 0 becomes row 2.
            if (_firstCorner >= Corner.LowerLeft) row = usedRows - 1 - row;
            SetChildAlongAxis(layoutChildren[i], 0, left + (_cellSize.x + _spacing.x) * column, _cellSize.x, 1);
            SetChildAlongAxis(layoutChildren[i], 1, top + (_cellSize.y + _spacing.y) * row, _cellSize.y, 1);
        }
    }

    /// <summary>How many cells fit along an axis; at least one.</summary>
    int CountFitting(int axis)
    {
        float step = _cellSize.At(axis) + _spacing.At(axis);
        // One spacing is added because n cells have only n - 1 gaps. Cells of 100 with spacing 10
        // in an inner width of 320 give 330.001 / 110, so 3 fit; the small extra keeps rounding
        // errors from losing the last cell.
        float space = rectTransform.rect.size.At(axis) - GetPadding(axis) + _spacing.At(axis) + 0.001f;
        return step <= 0 ? Math.Max(layoutChildren.Count, 1) : Math.Max(1, Numbers.ToInt32(space / step));
    }

    /// <summary>
    /// The last cell has no gap after it: 3 cells of 100 with spacing 10 take 3 * 110 - 10 = 320.
    /// </summary>
    float SizeOf(int cells, int axis) => cells * (_cellSize.At(axis) + _spacing.At(axis)) - _spacing.At(axis);

    /// <summary>
    /// Divides rounding up: 7 children in lines of 3 give 9 / 3 = 3 lines. No children still count
    /// as one line.
    /// </summary>
    static int LineCount(int count, int cellsPerLine) => Math.Max(1, (count + cellsPerLine - 1) / cellsPerLine);
}
