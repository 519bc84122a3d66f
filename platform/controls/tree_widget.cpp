/*
 * Draws the rows of a tree and works out where their parts lie, while Qt keeps the items and the
 * scroll position. Drawing, width measuring and Reveal share one layout, PartsOf, so a change
 * there moves them together. Changes to look or rows mark the widget as unsettled; Settle then
 * renews column width and scroll ranges, and ItemAtHeight and Reveal call it before they rely on
 * them. Label widths are measured on first use and kept in the items.
 */
#include "platform/controls/tree_widget.h"

#include "platform/controls/native_look.h"
#include "platform/controls/tree_icons.h"
#include "platform/system/text.h"

#include <QEvent>
#include <QHeaderView>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>

namespace {

// Pixels at scale 1.
constexpr int kRowHeight = 24;
constexpr int kIndent = 16;
constexpr int kMargin = 8; // left of the top items
constexpr int kButtonWidth = 14;
constexpr int kIconWidth = 18;
constexpr int kGap = 4;
constexpr int kMarkHeight = 2;
constexpr int kConnectionWidth = 1;
constexpr int kLabelBeginning = 80;

// A COLORREF has red in its lowest byte: 0x00FF8000 becomes red 0, green 128, blue 255.
// kColorOfLook is replaced by `ofLook`.
QColor ColorOf(COLORREF color, COLORREF ofLook = kColorOfLook) {
    const COLORREF used = color == kColorOfLook ? ofLook : color;
    return QColor(used & 0xFF, used >> 8 & 0xFF, used >> 16 & 0xFF);
}

int DepthOf(const QTreeWidgetItem& item) {
    return item.parent() ? DepthOf(*item.parent()) + 1 : 0;
}

class RowHeights : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    // The width is 0 because Settle sets the column's width itself. The cast needs a TreeWidget as
    // parent, which the constructor passes.
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override {
        return {0, static_cast<const TreeWidget*>(parent())->look.rowHeight};
    }
};

} // namespace

QString TreeItem::ShownLabel() const {
    return QString::fromStdU16String(OnOneLine(label));
}

TreeWidget::TreeWidget() {
    look.rowHeight = DefaultRowHeight();
    look.indent = ScaledForNative(kIndent);
    setItemDelegate(new RowHeights(this));
    setFrameShape(NoFrame);
    setHeaderHidden(true);
    header()->setStretchLastSection(false);
    setUniformRowHeights(true);
    setSelectionMode(NoSelection);
    setEditTriggers(NoEditTriggers);
    setAutoScroll(false);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Reveal adds a distance in pixels to the sideways position, so that bar must count pixels;
    // the vertical one counts rows.
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerItem);
    LookChanged();
}

int TreeWidget::DefaultRowHeight() {
    return ScaledForNative(kRowHeight);
}

void TreeWidget::LookChanged() {
    QPalette colors = palette();
    colors.setColor(QPalette::Base, ColorOf(look.background, kNativePanel));
    setPalette(colors);
    scheduleDelayedItemsLayout();
    RowsChanged();
}

void TreeWidget::changeEvent(QEvent* event) {
    if (event->type() == QEvent::FontChange) {
        // A width of 0 makes PartsOf measure again. Items in closed branches are reached too, or
        // they would open later with widths of the old font.
        for (QTreeWidgetItemIterator at(this); *at; ++at)
            static_cast<TreeItem*>(*at)->labelWidth = 0;
        RowsChanged();
    }
    QTreeWidget::changeEvent(event);
}

// Finds the rightmost end of a label by going down into open items only, with corner (0, 0) to
// leave scrolling out. With buttons but no boxes or icons, at scale 1 and indent 16, a label 50
// wide at depth 1 begins at 8 + 16 + 14 + 4 = 42 and gives 92.
int TreeWidget::WidthBelow(const QTreeWidgetItem& parent, int depth) const {
    int width = 0;
    for (int i = 0; i < parent.childCount(); i++) {
        const auto& item = *static_cast<const TreeItem*>(parent.child(i));
        width = std::max({width, PartsOf(item, depth, {}).label.right() + 1,
                          item.IsOpen() ? WidthBelow(item, depth + 1) : 0});
    }
    return width;
}

void TreeWidget::Settle() {
    // The mark is cleared first, so a nested call returns at once and a change made meanwhile is
    // kept for the next Settle.
    if (!std::exchange(needsSettling_, false))
        return;
    viewport()->resize(size());
    // Set before updateGeometries, which takes the sideways range from it. It is at least the
    // widget's width, so that short rows still reach across.
    setColumnWidth(0, std::max(width(), WidthBelow(*invisibleRootItem(), 0)));
    executeDelayedItemsLayout();
    updateGeometries();
}

TreeWidget::RowParts TreeWidget::PartsOf(const TreeItem& item, int depth, QPoint corner) const {
    const int gap = ScaledForNative(kGap);
    int x = corner.x() + ScaledForNative(kMargin) + depth * look.indent;
    // A part that isn't there gets width 0 and leaves `x` alone, but its left side still tells
    // where it would begin; DrawLines and Reveal use that. The braces below make these calls run
    // from left to right. At scale 1 and depth 0 with all parts, the button is at 8, box at 26,
    // icon at 48 and label at 68.
    const auto next = [&](bool isThere, int width, int after) {
        const QRect part(x, corner.y(), isThere ? width : 0, look.rowHeight);
        x += isThere ? width + after : 0;
        return part;
    };
    // Kept until something sets it to 0, so a changed label needs that. The two gaps leave room on
    // both sides of the centred text.
    if (!item.labelWidth)
        item.labelWidth = fontMetrics().horizontalAdvance(item.ShownLabel()) + 2 * gap;
    return {QRect(0, corner.y(), width(), look.rowHeight),
            next(look.style & TVS_HASBUTTONS, ScaledForNative(kButtonWidth), gap),
            next(look.style & TVS_CHECKBOXES, ScaledForNative(kIconWidth), gap),
            next(look.hasIcons, ScaledForNative(kIconWidth), gap / 2), next(true, item.labelWidth, 0)};
}

TreeWidget::RowParts TreeWidget::PartsOf(const TreeItem& item) const {
    // An item inside a closed branch has an empty rectangle here, which gives empty parts.
    // Otherwise only the top is taken from Qt.
    const QRect row = visualItemRect(&item);
    return row.height() > 0 ? PartsOf(item, DepthOf(item), {-horizontalOffset(), row.top()}) : RowParts();
}

TreeItem* TreeWidget::ItemAtHeight(int y) {
    Settle();
    return static_cast<TreeItem*>(itemAt(0, y));
}

int TreeWidget::RowAmongSiblings(const QTreeWidgetItem& item) const {
    const QTreeWidgetItem* parent = item.parent() ? item.parent() : invisibleRootItem();
    return parent->child(0) == &item ? 0 : indexFromItem(&item).row(); // that searches from the end
}

void TreeWidget::Reveal(const TreeItem& item, ScrollHint how) {
    Settle();
    const int sideways = horizontalScrollBar()->value();
    scrollToItem(&item, how);
    horizontalScrollBar()->setValue(sideways);
    // Sideways only as far as it takes to see how the label begins, and never past the row's button.
    const RowParts parts = PartsOf(item);
    const int beginning = std::min(parts.label.width(), ScaledForNative(kLabelBeginning));
    // In a widget 200 wide at scale 1, a label at 170 that is 120 wide misses 170 + 80 - 200 = 50
    // pixels; with the button at 40 the row moves by 40. A button scrolled out to the left has a
    // negative left side, which moves the row back until it shows.
    const int missing = std::max(parts.label.left() + beginning - width(), 0);
    horizontalScrollBar()->setValue(sideways + std::min(missing, parts.button.left()));
}

// From below the start of a parent's row to each of its children. Items at the top have none.
void TreeWidget::DrawLines(QPainter& painter, const TreeItem& item, const RowParts& parts) const {
    const QColor color = ColorOf(look.lines, kNativeDisabledText);
    const int width = ScaledForNative(kConnectionWidth), half = look.rowHeight / 2;
    // The middle of the parent's button: at scale 1, depth 1 and indent 16 this is 24 - 16 + 7 =
    // 15.
    int x = parts.button.left() - look.indent + ScaledForNative(kButtonWidth) / 2;
    if (item.Parent()) {
        const int end = item.HasButton() ? parts.button.left() : parts.box.left();
        painter.fillRect(x, parts.row.top(), width, half, color);
        painter.fillRect(x, parts.row.top() + half, end - x, width, color);
    }
    // The item and each ancestor that has a sibling after it get a line through the full row in
    // their own column, leading on to that sibling. A last child keeps just the upper half drawn
    // above, which forms a corner.
    for (const TreeItem* at = &item; at->Parent(); at = at->Parent(), x -= look.indent)
        if (at != at->Parent()->child(at->Parent()->childCount() - 1))
            painter.fillRect(x, parts.row.top(), width, look.rowHeight, color);
}

void TreeWidget::DrawIconAndLabel(QPainter& painter, const TreeItem& item, const RowParts& parts,
                                  const QColor& ink) const {
    if (!parts.icon.isEmpty())
        DrawTreeIcon(painter,
                     static_cast<TreeIcon>(item.state & TVIS_SELECTED ? item.selectedImage : item.image),
                     parts.icon, ink);
    painter.setPen(ink);
    QFont whole = font();
    whole.setResolveMask(QFont::AllPropertiesResolved); // a picture would not inherit what the widget does
    painter.setFont(whole);
    painter.drawText(parts.label, Qt::AlignCenter | Qt::TextSingleLine, item.ShownLabel());
}

QImage TreeWidget::DragPictureOf(const TreeItem& item) const {
    const RowParts parts = PartsOf(item, 0, {});
    const QRect area = parts.icon | parts.label;
    QImage picture(area.size(), QImage::Format_RGB32);
    picture.fill(ColorOf(kNativeHover));
    QPainter painter(&picture);
    // Moves the icon's corner to the picture's corner. Without icons the empty icon part begins at
    // the label, so the area is the label.
    painter.translate(-area.topLeft());
    DrawIconAndLabel(painter, item, parts, ColorOf(look.text, kNativeText));
    return picture;
}

void TreeWidget::drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                         const QModelIndex& index) const {
    const auto& item = *static_cast<const TreeItem*>(itemFromIndex(index));
    const RowParts parts = PartsOf(item, DepthOf(item), {-horizontalOffset(), option.rect.top()});
    const QRect band = look.style & TVS_FULLROWSELECT ? parts.row : parts.label;
    const bool isSelected = item.state & TVIS_SELECTED;
    // Without focus a selected row is coloured only if the style asks for it.
    const bool isChosen = isSelected && (look.hasFocus || look.style & TVS_SHOWSELALWAYS);
    const bool isTarget = item.state & TVIS_DROPHILITED;
    if (isTarget || (isChosen && look.hasFocus))
        painter->fillRect(band, ColorOf(kNativeHover));
    else if (isChosen || item.handle == look.hovered)
        painter->fillRect(band, ColorOf(kNativeRaised));

    // The order decides: a disabled widget or a cut item is grey even when chosen or a drop
    // target.
    const QColor ink = !isEnabled() || item.state & TVIS_CUT ? ColorOf(kNativeDisabledText)
                       : isChosen || isTarget                ? ColorOf(look.text, kNativeText)
                                                             : ColorOf(look.text, kNativeSoftText);
    if (look.style & TVS_HASLINES && !(look.style & TVS_FULLROWSELECT))
        DrawLines(*painter, item, parts);
    if (item.HasButton() && !parts.button.isEmpty())
        DrawTreeIcon(*painter, item.IsOpen() ? TreeIcon::kOpenBranch : TreeIcon::kClosedBranch, parts.button,
                     ColorOf(look.lines, kNativeSoftText));
    if (!parts.box.isEmpty())
        DrawTreeIcon(*painter, item.state & kTreeItemChecked ? TreeIcon::kCheckedBox : TreeIcon::kEmptyBox,
                     parts.box, ink);
    DrawIconAndLabel(*painter, item, parts, ink);

    if (item.handle == look.marked) {
        const int height = ScaledForNative(kMarkHeight);
        // bottom() is the last pixel inside, hence the + 1: in a row from 0 to 23, a mark 2 high
        // covers 22 and 23.
        painter->fillRect(band.left(), look.marksBelow ? band.bottom() + 1 - height : band.top(),
                          band.width(), height, ColorOf(look.mark, kNativeText));
    }
}
