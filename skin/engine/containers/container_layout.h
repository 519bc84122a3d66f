// Private: lays the children of a container out, once.
//
// Their lengths along the flow are settled first: fixed ones, then those that fit their content, in the order
// of their priority, then the weighted ones, which share what is left. Where lines wrap, they are broken
// next. Then every line is stretched across, placed, and its groups are moved to the centre and to the end.
#pragma once

#include "skin/engine/containers/container.h"
#include "skin/engine/containers/layout_item.h"

#include <map>
#include <vector>

class OverlayItem;

class ContainerLayout {
public:
    // With a cell, the children's sizes are only collected, and merged into that.
    explicit ContainerLayout(Container& container, OverlayItem* cell = nullptr);

    void Run();
    // For the children of an overlay cell.
    void CollectForCell();
    LayoutItems& Items() { return items_; }

private:
    enum class LastAction {
        kNone,
        kSpacer,
        kElement,
        kHidden,
        kHiddenAfterSpacer,
        kEnteredMiddle,
        kEnteredTail
    };

    struct Line {
        size_t first = 0, last = 0;
        int fixed = 0;   // lengths that are settled
        int weights = 0; // of the others
        int minimums = 0;
        int thickness = 0;
    };

    bool FindSpace();
    void Collect();
    void EnterGroup(AlignmentGroup group);
    void AddSpacer(ZelObject spacer);
    void SkipHidden();
    void CloseSpacer();
    void DemoteSpacer();
    void AddElement(ZelObject child, int kind, bool moreFollow);
    void SizeInitially(LayoutItem& item);
    SIZE OfferedSize(LayoutItem& item) const;
    void AddItem(std::unique_ptr<LayoutItem> item, bool moreFollow);
    void AddGap();
    void DropLast();
    void SizeByPriority();

    std::vector<Line> BreakLines();
    void Count(Line& line, size_t index);
    void Store(std::vector<Line>& lines, Line line, size_t last);
    void Distribute(Line& line);
    void SetMain(Line& line, LayoutItem& item, int length);
    void Stretch(Line& line);
    void Place(Line& line, bool isOnly);
    void Align(Line& line, bool isOnly, int head, int middle, int tail);
    void MoveGroup(const Line& line, int distance, const AlignmentGroup* group = nullptr);
    void Finish(const std::vector<Line>& lines);

    Container& container_;
    OverlayItem* cell_;
    const ZelObject self_;
    const bool isHorizontal_;
    const bool isInOverlay_;
    const int widthMode_, heightMode_;
    bool wraps_;
    SIZE requested_ = {};
    SIZE minimum_ = {};
    int width_ = 0, height_ = 0; // the room inside the insets
    bool keepsChildren_ = false;

    LayoutItems items_;
    int fixed_ = 0, weights_ = 0, minimums_ = 0;
    std::map<int, std::vector<LayoutItem*>> byPriority_;
    AlignmentGroup group_ = AlignmentGroup::kHead;
    LastAction lastAction_ = LastAction::kNone;

    int contentHeight_ = 0;
    int placedThickness_ = 0;
    bool hadThickness_ = false;
};
