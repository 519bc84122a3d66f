// Private: the list of texts. Its layout has a container "tabl", whose children are the templates of the
// rows, and a scroll bar "scrl". Only the items in sight have a row, a copy of the template of their kind.
// Its behaviour lies in four files: items, rows and scrolling, selection by mouse and keys, drop-down lists.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

#include <optional>
#include <string>
#include <vector>

struct List : ZelClass<List, kClassList, kClassFocusStrip> {
    std::vector<ListItem> items;
    std::vector<OwnObject> templates; // by kind
    std::string moreTemplates;        // names of layouts that have further ones, with commas between
    ListOrder order = nullptr;

    uint32_t style = kListHasScrollBar;
    int32_t current = -1;
    int32_t top = 0;         // the item in the first row
    int32_t visibleRows = 0; // drop-down: how many are wanted, 0 for all; else 0 when everything fits
    int32_t caret = -1;      // where the keys are, when several can be selected
    int32_t anchor = -1;     // where ranges start
    bool isSorted = false;
    bool isThumbDragged = false;
    bool keepsScrollBar = false;
    bool isPressed = false; // on a row

    std::vector<int32_t> wheelSteps; // still to go
    int32_t wheelTicks = 0;

    List() = default;
    List(const List& other);
    void OnCreate() { Send(self, kElementSetTakesFocus, 1); }
    void OnCopy(ZelObject source);
    void OnDestroy();

    Word Handle(const Call& call);

private:
    bool IsItem(intptr_t index) const { return index >= 0 && index < Count(); }
    int32_t Count() const { return static_cast<int32_t>(items.size()); }
    bool IsDropDown() const { return style & kListDropDown; }
    bool Toggles() const { return !IsDropDown() && (style & kListToggles); }
    bool Extends() const { return !IsDropDown() && !Toggles() && (style & kListExtends); }
    bool HasSeveral() const { return style & (kListToggles | kListExtends); }

    // ---- Items and their texts (list.cpp)

    using Text = std::optional<std::u16string>;
    Word HandleTexts(const Call& call);
    Word HandleSettings(const Call& call);
    Word HandleKindText(const Call& call);
    Word LoadProperty(const Call& call);
    int32_t ValidKind(int32_t kind) const;
    bool IsBefore(const ListItem& a, const ListItem& b) const;
    bool StandsBefore(const ListItem& a, const ListItem& b) const;
    ListItem MakeItem(const Text& text, int32_t kind) const;
    int32_t Add(const Text& text, int32_t kind);
    int32_t Insert(intptr_t index, const Text& text, int32_t kind);
    int32_t FindText(int32_t start, const Text& text, int32_t kind) const;
    void FollowInsertion(intptr_t index);
    int32_t Remove(intptr_t index);
    int32_t RemoveText(int32_t start, const Text& text, int32_t kind);
    void Clear();
    void Sort();
    int32_t SetText(intptr_t index, const Text& text);
    int32_t SetTip(intptr_t index, const Text& text);
    uint32_t SetStyle(uint32_t wanted);
    void TakeTemplates(ZelObject file);
    void AddTemplate(ZelObject cell);
    void ConnectParts();

    // ---- Rows and scrolling (list_rows.cpp)

    ZelObject Table() const { return FindBelow(self, "tabl"); }
    ZelObject Bar() const { return FindBelow(self, "scrl"); }
    ZelObject Row(int32_t position) const { return Send(Table(), kContainerGetChild, position); }
    int32_t RowCount() const { return Send(Table(), kContainerChildCount); }
    int32_t Spacing() const { return Send(Table(), kContainerGetSpacing); }
    int32_t Insets() const;
    int32_t Room() const;
    int32_t HeightOfKind(int32_t kind) const;
    int32_t HeightOf(int32_t index) const { return HeightOfKind(items[static_cast<size_t>(index)].kind); }
    bool HasUniformRows() const { return templates.size() == 1; }
    int32_t RowsFrom(int32_t first) const;
    int32_t TopThatEndsWith(int32_t last) const;
    ObjectRef NewRow(int32_t kind);
    void AddRow(ZelObject row);
    void DropRow(ZelObject row);

    void LayOutRows();
    void MakeUniformRows(int32_t count);
    void MakeMixedRows();
    void FillRows();
    void HighlightRows();
    void UpdateBar();
    int32_t BarPage() const;
    int32_t SetTop(int32_t wanted);
    bool HasOwnFocus() const;
    static intptr_t HandleBar(ZelObject bar, uint32_t code, intptr_t param, intptr_t list);
    void Scroll(const ScrollMoved& moved);
    int32_t TopAfterPage(bool isForward) const;
    void TakeWheel(WheelRecord& wheel);
    void StepWheel();
    void StepTop(int32_t step);

    // ---- Selection (list_selection.cpp)

    int32_t FirstSelected() const;
    void Unselect();
    int32_t SelectOnly(intptr_t index);
    void Select(int32_t index);
    void Toggle(int32_t index);
    void SelectRange(int32_t index);
    void Choose(int32_t index);
    int32_t SelectItem(intptr_t index, bool on);
    static intptr_t HandleRow(ZelObject row, uint32_t code, intptr_t param, intptr_t list);
    Word TakeRow(ZelObject row, uint32_t code, Word param);
    void PassCapture(ZelObject row, const PointerRecord& record);
    void TakeFocus();
    bool TakeKey(const KeyRecord& key);
    int32_t TargetOf(int key, int32_t from) const;
    int32_t TopThatShows(int32_t index) const;

    // ---- Drop-down lists (list_drop_down.cpp)

    void MakeDropDownRows();
    void SetDropDownTop(int32_t wanted);
    int32_t PrepareDropDown(int32_t greatestHeight);
    void SetVisibleRows(int32_t rows);
    Word TakeDropDownRow(int32_t position, uint32_t code);
    bool TakeDropDownKey(const KeyRecord& key);
};
