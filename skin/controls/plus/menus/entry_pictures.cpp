// The pictures of an entry: for each state a copy of the list's template, with the entry's icon, text, keys
// and arrow in it. They are kept until one of these changes.
#include "skin/controls/plus/menus/menu_entry.h"

#include "skin/controls/plus/menus/menu_list.h"

namespace {

constexpr int kMostTemplateLayers = 2; // a background and a text
constexpr int kAcross = 1;             // of kSetAlignment
constexpr int kAtLeft = 1, kAtRight = 2;

int LayerCount(ZelObject picture) {
    return Send(picture, kLookCanvasCount);
}

// Answers the copy that is in the picture.
ZelObject AddLayer(ZelObject picture, ZelObject canvas) {
    return Send(picture, kLookGetCanvas, Send(picture, kLookAddCanvas, canvas, kLastChild));
}

// With its insets.
SIZE SizeOfLayer(ZelObject canvas, int32_t limit = kUnlimitedWidth) {
    SIZE content = {};
    const auto height = static_cast<LONG>(Send(canvas, kMeasure, limit, &content));
    return {content.cy, height};
}

int32_t ContentWidthOf(ZelObject canvas) {
    const RECT insets = InsetsOf(canvas);
    return std::max(SizeOfLayer(canvas).cx - insets.left - insets.right, 0);
}

void Indent(ZelObject canvas, int32_t distance) {
    RECT insets = InsetsOf(canvas);
    insets.left += distance;
    Send(canvas, kSetInsets, 0, &insets);
}

ZelObject ArrowOf(ZelObject list, bool isHighlighted) {
    const ZelObject arrow = isHighlighted ? Send(list, kMenuGetArrow, false, true) : nullptr;
    return arrow ? arrow : Send(list, kMenuGetArrow, false, false);
}

int32_t TextSpacingOf(ZelObject list) {
    return Send(list, kMenuGetTextSpacing);
}

} // namespace

void MenuEntry::MarkStale() {
    isBuilt_ = false;
    if (MenuList* list = MenuList::Of(ListOf(self)))
        list->MarkStale();
}

bool MenuEntry::BuildPictures() {
    const bool isSeparator = Kind() == kEntrySeparator;
    if (isBuilt_ && !isSeparator)
        return true;
    isBuilt_ = false;
    const ZelObject list = ListOf(self);
    const bool isOnBar = IsBar(list);
    Send(self, kElementSetWidthMode, isOnBar ? kSizeFixed : kSizeWeighted);
    Send(self, kElementSetHeightMode, isOnBar ? kSizeWeighted : kSizeFixed);
    Send(pictures_, kStateImagesRemoveAll);

    if (isSeparator)
        Send(pictures_, kStateImagesSet, kMenuNormal, Send(list, kMenuGetTemplate, kMenuSeparator));
    const int32_t last = Send(list, kMenuIsBar) ? kMenuPushed : kMenuCheckedHighlighted;
    for (int32_t state = kMenuNormal; state <= last && !isSeparator; state++) {
        if ((state == kMenuChecked || state == kMenuCheckedHighlighted) && Kind() != kEntryCheck)
            continue;
        const ObjectRef picture = Compose(list, state);
        if (!picture)
            return false;
        Send(pictures_, kStateImagesSet, state, picture);
    }
    Send(pictures_, kStateImagesSetState, kMenuNoImage);
    builtSize_ = MeasurePictures(kUnlimitedWidth);
    isBuilt_ = true;
    ShowState();
    return true;
}

ObjectRef MenuEntry::Compose(ZelObject list, int32_t state) const {
    ObjectRef picture = ObjectRef::Take(Zel0CopyObject(Send(list, kMenuGetTemplate, state)));
    const int layers = LayerCount(picture);
    if (layers < 1 || layers > kMostTemplateLayers)
        return {};
    Send(picture, kLookSetOwner, 0, self); // texts are measured by their element's surface
    const bool isMirrored = IsRightToLeft();

    const ZelObject icon = Send(icons_, kStateImagesGetShown, state);
    for (int i = 0; i < LayerCount(icon); i++)
        if (const ZelObject layer = AddLayer(picture, Send(icon, kLookGetCanvas, i)); isMirrored)
            Send(layer, kSetAlignment, kAcross, kAtRight);

    ZelObject text = Send(picture, kLookGetCanvas, layers - 1);
    if (!Send(text, kTextBlockIs))
        text = nullptr;
    Send(text, kTextSet, 0, text_.c_str());
    if (isMirrored)
        Send(text, kSetAlignment, kAcross, kAtRight);
    if (IsBar(list))
        return picture;

    const int32_t keysWidth = AddAcceleratorText(picture, text, list, state);
    const ZelObject arrow = submenu_ ? AddLayer(picture, ArrowOf(list, state == kMenuHighlighted)) : nullptr;
    if (isMirrored && (keysWidth || arrow)) {
        Send(arrow, kSetAlignment, kAcross, kAtLeft);
        Indent(text, TextSpacingOf(list) + keysWidth);
    }
    return picture;
}

// Answers its width. Its left inset keeps the room for the entry's text free.
int32_t MenuEntry::AddAcceleratorText(ZelObject picture, ZelObject text, ZelObject list,
                                      int32_t state) const {
    if (!text || acceleratorText_.empty())
        return 0;
    const ZelObject keys = AddLayer(picture, text);
    Send(keys, kTextSetA, 0, acceleratorText_.c_str());
    Send(keys, kSetAlignment, kAcross, IsRightToLeft() ? kAtLeft : kAtRight);
    if (!IsRightToLeft())
        Indent(keys, TextSpacingOf(list) + ContentWidthOf(text));
    const std::optional<uint32_t> color = MenuList::Of(list)->KeyColor();
    if (color && state != kMenuDisabled && state != kMenuDisabledHighlighted)
        Send(keys, kTextSetColor, 0, &*color);
    return ContentWidthOf(keys);
}

// ---- Size

int32_t MenuEntry::Measure(intptr_t limit, SIZE* content) const {
    const SIZE size = isBuilt_ ? builtSize_ : MeasurePictures(limit);
    if (content)
        *content = {0, size.cx};
    return size.cy;
}

SIZE MenuEntry::MeasurePictures(intptr_t limit) const {
    if (Kind() == kEntrySeparator)
        return {
            0, SizeOfLayer(Send(Send(pictures_, kStateImagesGet, kMenuNormal), kLookGetCanvas, 0), limit).cy};
    SIZE size = SizeOfLayer(pictures_, limit);
    const ZelObject list = ListOf(self);
    if (const ZelObject arrow = submenu_ && !IsBar(list) ? ArrowOf(list, false) : nullptr) {
        size.cx += ContentWidthOf(arrow) + InsetsOf(arrow).right;
        size.cy = std::max(size.cy, SizeOfLayer(arrow).cy);
    }
    return size;
}

// ---- Which one shows

int32_t MenuEntry::ChooseState() const {
    if (!Send(self, kElementIsVisible))
        return kMenuHidden;
    if (Kind() == kEntrySeparator)
        return kMenuNormal;
    const ZelObject list = ListOf(self);
    if (IsBar(list) && OpenChildOf(list) == self)
        return kMenuPushed;
    const bool isHighlighted =
        Send(list, kMenuIsOpen) ? HotEntryOf(list) == self : (StateOf(self) & kStateHovered) != 0;
    if (!Send(self, kElementIsEnabled))
        return isHighlighted ? kMenuDisabledHighlighted : kMenuDisabled;
    if (Kind() == kEntryCheck && isChecked_)
        return isHighlighted ? kMenuCheckedHighlighted : kMenuChecked;
    return isHighlighted ? kMenuHighlighted : kMenuNormal;
}

void MenuEntry::ShowState() const {
    if (pictures_)
        Send(pictures_, kStateImagesSetState, ChooseState());
}
