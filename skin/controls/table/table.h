// Private: the table shows a long list of items in a grid. Only the items in sight have an element, a copy of
// the template; all others are a number and two bits. It tells and asks its owner, the album around it. Its
// behaviour lies in four files: items and layout, selection and keys, clicks and drags, marquee.
#pragma once

#include "skin/controls/table/item_bits.h"
#include "skin/controls/table/table_grid.h"

#include <vector>

struct Table : ZelClass<Table, kClassTable, kClassContainer> {
    static constexpr int32_t kMostItems = 2'000'000;

    // An item that has an element.
    struct Shown {
        int32_t index;
        ObjectRef element;
        bool isAnnounced; // the owner knows
        bool isLeaving;   // out of sight since the last layout
    };

    // What the mouse did last, in the table's coordinates.
    struct Sample {
        enum class Kind { kNone, kPress, kRelease, kMove };
        Kind kind = Kind::kNone;
        POINT point = {};
        uint32_t time = 0;
        bool withShift = false, withCtrl = false;
        bool isOnItem = false, isOnEmpty = false;
        bool mayDrag = false;
        bool hasMoved = false;
    };

    // Cells within the marquee; empty when a last one lies before its first one.
    struct Block {
        int64_t firstLine = 0, lastLine = -1;
        int64_t firstColumn = 0, lastColumn = -1;
        bool operator==(const Block&) const = default;
    };

    struct Settings {
        int32_t cellWidth = 100, cellHeight = 100;
        int32_t least = 1, most = 3; // items in a line
        int32_t spreads = 1;
        int32_t isSingle = 0;
        int32_t hasLinearRanges = 0;
        int32_t hasMargins = 0;
        RECT margins = {};
        int32_t hasMarquee = 1;
        int32_t hasAutoScroll = 1;
        uint16_t dragThreshold = 4;
        bool actsWithCtrl = false, actsWithShift = false;
    } settings;
    OwnObject pattern; // what every item gets a copy of
    ElementLink owner;

    // Items
    std::vector<int32_t> values;
    ItemBits selected;
    std::vector<Shown> shown; // by index
    uint32_t changes = 0;     // counts what comes and goes
    POINT offset = {};
    int32_t current = -1;
    int32_t anchor = 0;
    int32_t isSuspended = 0;

    // Clicks and drags
    Sample samples[3]; // the newest first
    Sample presses[2];
    bool skipsTick = false;
    bool takesFocusOnClick = false;
    bool isTakingFocus = false;
    bool isClickOpen = false; // what it means is decided when the button is released
    bool isDragStarted = false, isDragMoving = false, isDragMovePending = false;
    bool isLettingGo = false; // releases the mouse itself
    ObjectRef clickTimer;
    int32_t clickedItem = -1;

    // Marquee. Its points lie in the content.
    bool isMarqueeArmed = false, isMarqueeMoving = false;
    POINT marqueeStart = {}, marqueeEnd = {};
    ItemBits inMarquee, selectedBefore;
    Block marqueeBlock;
    uint32_t marqueeChanges = 0; // the value of `changes` that the block belongs to
    int64_t marqueePerLine = 0;
    ElementLink marqueeFrame, marqueeClip;
    RECT clipInsets = {};
    // Scrolling while the pointer is beyond the edge.
    POINT direction = {};
    bool hasStartedX = false, hasStartedY = false;
    POINT scrollStart = {};
    POINT scrolled = {};

    Table() = default;
    Table(const Table& other) : ZelClass(other), settings(other.settings), pattern(other.pattern) {}
    void OnCreate() { Send(self, kElementSetTakesFocus, 1); }
    void OnCopy(ZelObject source);
    void OnDestroy();

    Word Handle(const Call& call);

private:
    int32_t Count() const { return static_cast<int32_t>(values.size()); }
    bool IsItem(int64_t index) const { return index >= 0 && index < Count(); }
    template <class... Record>
    void Tell(uint32_t code, Record*... record) {
        Notify(owner, code, record...);
    }

    // ---- Items and layout (table.cpp)

    Word HandleSettings(const Call& call);
    Word HandleItems(const Call& call);
    Word HandlePlaces(const Call& call);

    TableGrid Grid() const;
    SIZE ClientSize() const;
    int64_t OffsetAcross(const TableGrid& grid) const { return grid.isHorizontal ? offset.y : offset.x; }
    TableGrid::Point ToContent(POINT point, const TableGrid& grid) const;
    POINT OriginOnTable(int64_t index, const TableGrid& grid) const;
    // A point on the table; no line and no column outside the client area.
    TableGrid::Hit HitTest(POINT point, const TableGrid& grid) const;
    bool IsInInsets(POINT point) const;

    bool Insert(intptr_t index, int32_t value);
    bool Remove(intptr_t place);
    void Clear();
    void UseFirstChildAsPattern();
    void DetachChildren();
    ZelObject ElementOf(intptr_t index) const;

    void LayOut();
    void ShowItems(const TableGrid& grid);
    Word Repaint(const Call& call);
    void Announce();

    bool SetOffset(POINT wanted, bool isClamped);
    void ClampOffset();
    void StopAtStartWhenAllFits(const TableGrid& grid);
    POINT MarginsAround(const TableGrid& grid) const;
    void MakeVisible(int64_t index);
    int64_t AlignedStart(const TableGrid& grid, int64_t index, int64_t start, int64_t cell, int64_t margin,
                         int64_t room) const;
    bool ScrollTo(const GridPlace& place);
    GridPlace PlaceOf(int64_t index, const TableGrid& grid) const;
    bool IndexAt(const GridPlace& place, int32_t* index) const;
    bool CornerPlace(bool isLast, GridPlace* out) const;

    // ---- Selection and keys (table_selection.cpp)

    Word HandleSelection(const Call& call);
    void Select(ItemState wanted);
    bool TellRange(uint32_t code, int32_t index, const IndexRange* range);
    bool SetSelected(int32_t index, bool on);
    bool DeselectAll();
    bool SelectAll();
    bool SelectOnly(int32_t index);
    bool SelectRange(bool isRectangle);
    void SetCurrent(int64_t index);
    void SetAnchor(int64_t index);
    void SetSingle(int32_t isSingle);
    void Settle(bool changed);

    enum class Reach { kMove, kSelect, kExtend };
    bool TakeKey(const KeyRecord& key);
    bool Step(bool isForward, bool isAlong, Reach reach);
    bool Jump(int32_t target, Reach reach);
    bool Page(bool isForward, Reach reach);

    // ---- Clicks and drags (table_pointer.cpp)

    ZelObject TakeHitTest(const Call& call);
    Word TakeInput(const Call& call);
    void Record(Sample::Kind kind, const POINT* point, ZelObject hit);
    bool OfferPress(Sample& sample);
    bool AskHit(uint32_t code, int64_t index, POINT point, const TableGrid& grid);
    void Tick();
    bool EndDrag();
    void MoveDrag();
    void ClickEmpty();
    void PressItem();
    void ReleaseItem();
    bool CancelDrag();
    void ReleaseMouse();
    void TakeFocus(bool forChild);
    POINT ToOwner(POINT point) const;
    void ForgetSamples();
    void StartClickTimer();
    static intptr_t FinishClick(ZelObject timer, uint32_t code, intptr_t param, intptr_t table);
    bool HoldsShift() const;
    bool HoldsCtrl() const;

    // ---- Marquee (table_marquee.cpp)

    void ArmMarquee(POINT point);
    void MoveMarquee(POINT point);
    void SelectInMarquee();
    Block MarqueeBlock(const TableGrid& grid);
    void EnterMarquee(int64_t index, bool* changed);
    void LeaveMarquee(int64_t index, bool* changed);
    void DrawMarquee();
    void EndMarquee();
    void LoseMarquee();
    void StopMarquee();
    RECT ClientRectangle() const;
    void FollowDirection(POINT point);
    void AutoScroll();
    bool HasRoom(bool isHorizontal, int direction, bool* isKnown) const;
};
