// Private: the album, a table with its scroll bars. It keeps the settings of the grid, shows the bars that
// are needed, and keeps them and the table in step. The table's notifications are fired on it.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

struct Album : ZelClass<Album, kClassAlbum, kClassContainer> {
    struct Settings {
        int32_t itemWidth = 100, itemHeight = 100;
        int32_t least = 1, most = 3; // items in a line
        int32_t spreads = 1;
        int32_t isSingle = 0;
        int32_t takesKeys = 1;
        int32_t drags = 1;
        int32_t hasMarquee = 1, hasAutoScroll = 1;
        int32_t hasLinearRanges = 1;
        int32_t hasMargins = 0;
        RECT margins = {};
        ScrollMode scrollMode = ScrollMode::kLines;
        ScrollPolicy horizontalPolicy = ScrollPolicy::kWhenNeeded;
        ScrollPolicy verticalPolicy = ScrollPolicy::kWhenNeeded;
        intptr_t nudges = 0;
    } settings;
    ObjectRef itemTemplate;

    // Its parts, by name.
    ElementLink table;
    ElementLink horizontalBar, verticalBar;
    ElementLink horizontalPlace, verticalPlace,
        corner; // the containers around the bars, and the piece between

    bool isSuspended = false;
    bool ignoresTree = false;
    bool needsLayoutAgain = false; // a bar came or went

    Album() = default;
    Album(const Album& other) : ZelClass(other), settings(other.settings) {}
    void OnCreate();
    void OnCopy(ZelObject) { FindParts(false); }
    void OnDestroy();

    Word Handle(const Call& call);

private:
    // One direction of the grid: that in which lines follow each other, or that along them.
    struct Axis {
        bool isVertical;
        ZelObject bar;
        ScrollPolicy policy;
        int32_t content, view, client; // lengths of the table
        int32_t offset;                // 0 or negative
        int32_t item, gap;             // the gap only between lines
        int32_t before, after;         // margins, or what stands for them
        int32_t Pitch() const { return item + gap > 0 ? item + gap : 1; }
    };

    Word HandleSettings(const Call& call);
    Word HandleTable(const Call& call);
    void SetScrollMode(ScrollMode mode);
    Word LoadProperty(const Call& call);
    template <class Answer>
    void Change(int32_t& setting, int32_t wanted, MessageOf<Answer(int32_t)> tableMessage);

    void FindParts(bool onlyExactClasses);
    void SetUpTable();
    void ForgetPart(ZelObject removed);

    bool IsHorizontal() const { return Send(table, kTableIsHorizontal); }
    Axis AxisOf(bool isAcross) const;
    int32_t LinesPerPage(const Axis& main) const;
    int32_t Tail(const Axis& main) const;
    void LayOut(const Call& call);
    void UpdateBars(bool isFinal);
    void ShowBars(bool horizontal, bool vertical);
    void SnapOffset();
    void TakeWheel(WheelRecord& wheel);

    template <bool isVertical>
    static intptr_t HandleBar(ZelObject bar, uint32_t code, intptr_t param, intptr_t album);
    void Scroll(bool isVertical, const ScrollMoved& moved);
};
