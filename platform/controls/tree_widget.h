// Private: Qt's side of a tree view. Qt keeps the items, lays out the rows and scrolls; the rows are drawn
// here. The widget selects and expands nothing by itself, because the parent of the control may refuse.
#pragma once

#include "platform/controls/tree_view.h"

#include <QTreeWidget>

struct TreeItem : QTreeWidgetItem {
    HTREEITEM handle = nullptr;
    std::u16string label;
    int image = 0, selectedImage = 0;
    bool promisesChildren = false;
    bool isEnding = false;
    UINT state = 0;
    LPARAM parameter = 0;
    int rank = 0;               // its place in the next sorting
    mutable int labelWidth = 0; // 0: not measured yet

    bool HasButton() const { return promisesChildren || childCount() > 0; }
    bool IsOpen() const { return state & TVIS_EXPANDED; }
    TreeItem* Parent() const { return static_cast<TreeItem*>(parent()); }
    // With signs for what can't be shown in one line.
    QString ShownLabel() const;
    bool operator<(const QTreeWidgetItem& other) const override {
        return rank < static_cast<const TreeItem&>(other).rank;
    }
};

constexpr COLORREF kColorOfLook = 0xFFFFFFFF;

class TreeWidget : public QTreeWidget {
public:
    // In the window's coordinates. A part that the row does not have is empty.
    struct RowParts {
        QRect row, button, box, icon, label;
    };

    // Call LookChanged afterwards.
    struct Look {
        DWORD style = 0;
        int rowHeight = 0, indent = 0;
        bool hasIcons = false, hasFocus = false;
        COLORREF background = kColorOfLook, text = kColorOfLook, lines = kColorOfLook, mark = kColorOfLook;
        HTREEITEM hovered = nullptr, marked = nullptr;
        bool marksBelow = false;
    } look;

    TreeWidget();
    static int DefaultRowHeight();

    void LookChanged();
    // Other rows show, or other labels.
    void RowsChanged() { needsSettling_ = true; }
    // Brings rows and ranges up to date, also while the widget is hidden.
    void Settle();

    RowParts PartsOf(const TreeItem& item) const;
    TreeItem* ItemAtHeight(int y);
    int RowAmongSiblings(const QTreeWidgetItem& item) const;
    int FittingRows() const { return height() / look.rowHeight; }
    void Reveal(const TreeItem& item, ScrollHint how);
    // Its icon and label on the colour of a chosen row.
    QImage DragPictureOf(const TreeItem& item) const;

protected:
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                 const QModelIndex& index) const override;
    void changeEvent(QEvent* event) override;

private:
    RowParts PartsOf(const TreeItem& item, int depth, QPoint corner) const;
    int WidthBelow(const QTreeWidgetItem& parent, int depth) const;
    void DrawLines(QPainter& painter, const TreeItem& item, const RowParts& parts) const;
    void DrawIconAndLabel(QPainter& painter, const TreeItem& item, const RowParts& parts,
                          const QColor& ink) const;

    bool needsSettling_ = true;
};
