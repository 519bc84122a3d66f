// What a list keeps, the table of its messages, and its layout.
#include "skin/controls/plus/menus/menu_list.h"

#include "skin/controls/plus/menus/menu_manager.h"
#include "skin/controls/plus/menus/state_images.h"

namespace {

constexpr StateFallback kFallbacks[] = {{0, 0},   {1, 0},   {2, 0},   {3, 2},   {4, 0},
                                        {5, 4},   {6, 1},   {8, 8},   {7, 7},   {10, 8},
                                        {11, 11}, {12, 11}, {13, 13}, {14, 13}, {-1, -1}};
constexpr StateTag kTags[] = {{Tag("itno"), kMenuNormal},    {Tag("itnr"), kMenuHighlighted},
                              {Tag("itdi"), kMenuDisabled},  {Tag("itdr"), kMenuDisabledHighlighted},
                              {Tag("itch"), kMenuChecked},   {Tag("itcr"), kMenuCheckedHighlighted},
                              {Tag("itpd"), kMenuPushed},    {Tag("shar"), kMenuArrow},
                              {Tag("sepa"), kMenuSeparator}, {Tag("sha2"), kMenuArrowHighlighted},
                              {Tag("upno"), kMenuUp},        {Tag("upds"), kMenuUpDisabled},
                              {Tag("dnno"), kMenuDown},      {Tag("dnds"), kMenuDownDisabled},
                              {UINT32_MAX, kMenuNoImage}};

bool IsTemplateSlot(intptr_t slot) {
    return (slot >= kMenuNormal && slot <= kMenuArrow) || (slot >= kMenuUp && slot <= kMenuDownDisabled);
}

SIZE WantedSizeOf(ZelObject entry) {
    SIZE content = {}, minimum = {};
    const auto height = static_cast<LONG>(Send(entry, kMeasure, kUnlimitedWidth, &content));
    Send(entry, kElementGetMinimumSize, 0, &minimum);
    return {std::max(content.cy, minimum.cx), std::max(height, minimum.cy)};
}

// A weight of 0 would get no room at all.
void SetEntrySpec(ZelObject entry, SIZE spec) {
    if (!spec.cx && Send(entry, kElementGetWidthMode) == kSizeWeighted)
        spec.cx = 1;
    if (!spec.cy && Send(entry, kElementGetHeightMode) == kSizeWeighted)
        spec.cy = 1;
    Send(entry, kElementSetSpec, 0, &spec);
}

} // namespace

MenuList::MenuList(const MenuList& other)
    : ZelClass(other), templates_(other.templates_), textSpacing_(other.textSpacing_),
      keyColor_(other.keyColor_), placement_(other.placement_) {}

void MenuList::OnCreate() {
    Send(self, kElementSetTakesFocus, 1);
    if (IsRightToLeft())
        placement_ = kMenuRightAligned;
}

void MenuList::OnCopy(ZelObject) {
    Send(templates_, kStateImagesSetOwner, 0, self);
}

void MenuList::OnDestroy() {
    templates_.Reset();
}

Word MenuList::Handle(const Call& call) {
    switch (call.message) {
    // Its place among the menus
    case kMenuGetOwner:
        return owner_;
    case kMenuSetOwner:
        owner_ = call.B(kMenuSetOwner);
        return 1;
    case kMenuGetRoot:
        return RootList();
    case kMenuIsBar:
        return IsTop();
    case kMenuFind:
        return Find(call.A(kMenuFind), call.B(kMenuFind));
    case kMenuGetStatusText:
        return statusText_;
    case kMenuSetStatusText:
        statusText_ = call.B(kMenuSetStatusText);
        return 1;

    // Opening and closing
    case kMenuShow:
        return Show(call.B(kMenuShow));
    case kMenuHide:
        Hide();
        return 1;
    case kMenuClose:
        Menus().Close(self);
        return 1;
    case kMenuDismiss:
        call.A(kMenuDismiss) ? Menus().Close(self) : Menus().EndTracking();
        return 0;
    case kMenuIsOpen:
        return Menus().IsOpen(self);
    case kMenuOpenContext:
        return OpenContext(call.B(kMenuOpenContext));
    case kMenuOpenWithCallback:
        return OpenWithCallback(call.A(kMenuOpenWithCallback), call.B(kMenuOpenWithCallback));
    case kMenuSetPlacement:
        return std::exchange(placement_, call.A(kMenuSetPlacement));
    case kMenuIsInMenuMode:
        return !IsBar(self) || isInMenuMode_;
    case kMenuSetMenuMode:
        isInMenuMode_ = call.A(kMenuSetMenuMode) && IsBar(self);
        return IsBar(self);
    case kMenuGetOpenChild:
        return openChild_;
    case kMenuSetOpenChild:
        openChild_ = call.A(kMenuSetOpenChild) ? call.B(kMenuSetOpenChild) : nullptr;
        return 1;
    case kMenuCloseOpenChild:
        Send(openChild_, kEntryCloseSubmenu);
        return 1;
    case kMenuIsScrolling:
        return isScrolling_;
    case kMenuSetScrolling:
        isScrolling_ = call.A(kMenuSetScrolling);
        return 1;

    // The highlight
    case kMenuGetHotEntry:
        return hot_;
    case kMenuSetHotEntry:
        SetHot(call.B(kMenuSetHotEntry));
        return 1;
    case kMenuGetDeepestEntry:
        return DeepestEntry();
    case kMenuHasMouseHighlight:
        return hasMouseHighlight_;
    case kMenuSetMouseHighlight:
        hasMouseHighlight_ = call.A(kMenuSetMouseHighlight);
        return 1;
    case kElementKey:
        if (KeyRecord* key = call.B(kElementKey); key && call.A(kElementKey) <= 1 && TakeKey(*key))
            return 1;
        return call.A(kElementKey) == 0 ? Word(0) : call.Base();

    // Pictures
    case kMenuGetTemplate:
        return Template(call.A(kMenuGetTemplate));
    case kMenuGetArrow:
        return Arrow(call.A(kMenuGetArrow), call.B(kMenuGetArrow));
    case kMenuGetTextSpacing:
        return textSpacing_;
    case kElementPartCount:
        return PartCount();
    case kElementGetPart:
        return GetPart(call.A(kElementGetPart), call.B(kElementGetPart));
    case kElementSetPart:
        return SetPart(call.A(kElementSetPart), call.B(kElementSetPart));
    case kLoadProperty:
        return LoadProperty(call);
    case kLoaded:
        Send(templates_, kLoaded, 0, call.B(kLoaded));
        return call.Base();

    // Layout
    case kMenuLayOut:
        LayOut();
        return 1;
    case kElementGetLayoutSpec: // the container around a bar asks before it lets the bar lay itself out
    case kElementLayOut:
        LayOut();
        return call.Base();
    case kMenuRebuild:
        MarkStale();
        ForEachChild(self, [](ZelObject child, int) { Send(child, kMenuRebuild); });
        return 1;
    case kNodeInsertChild:
    case kNodeRemoveChild:
        MarkStale();
        return call.Base();
    }
    return call.Base();
}

// ---- Its place among the menus

ZelObject MenuList::RootList() const {
    if (!owner_ || isContextMenu_)
        return self;
    return IsBar(self) ? nullptr : Send(Holder(), kMenuGetRoot);
}

ZelObject MenuList::Find(bool inSubmenus, const char* name) const {
    if (!name)
        return nullptr;
    if (Send(self, kNodeCompareName, 0, name) == 0)
        return self;
    ZelObject found = Send(self, kContainerFind, 0, name);
    ForEachChild(self, [&](ZelObject child, int) {
        if (!found && inSubmenus)
            found = Send(SubmenuOf(child), kMenuFind, 1, name);
    });
    return found;
}

ZelObject MenuList::DeepestEntry() const {
    if (!hot_)
        return owner_;
    const ZelObject submenu = SubmenuOf(hot_);
    return Send(submenu, kMenuIsOpen) ? Send(submenu, kMenuGetDeepestEntry) : hot_;
}

void MenuList::SetHot(ZelObject entry) {
    const ZelObject before = hot_;
    if (before == entry)
        return;
    hot_ = entry;
    Send(before, kElementStateChanged);
    Send(entry, kElementStateChanged);
}

// ---- Pictures

ZelObject MenuList::MadeTemplates() {
    if (!templates_)
        templates_ = StateImages::Make(self, kFallbacks, kTags);
    return templates_;
}

ZelObject MenuList::Template(int32_t state) const {
    const ZelObject own = Send(templates_, kStateImagesGetShown, state);
    return own || IsTop() ? own : Send(Holder(), kMenuGetTemplate, state);
}

ZelObject MenuList::Arrow(bool wantsText, bool isHighlighted) const {
    const ZelObject arrow = Template(isHighlighted ? kMenuArrowHighlighted : kMenuArrow);
    const int32_t layers = Send(arrow, kLookCanvasCount);
    for (int32_t i = 0; i < layers && layers <= 2; i++)
        if (const ZelObject layer = Send(arrow, kLookGetCanvas, i); Send(layer, kTextBlockIs) == wantsText)
            return layer;
    return nullptr;
}

// Whoever draws the parts counts through them, and has to come by the background.
int32_t MenuList::PartCount() const {
    const int32_t backgrounds = Inherited(kElementPartCount);
    return std::max(backgrounds + Send(templates_, kStateImagesCount), backgrounds ? kMenuBackground + 1 : 0);
}

ZelObject MenuList::GetPart(bool isShown, intptr_t slot) const {
    if (slot == kMenuBackground)
        return Inherited(kElementGetPart, isShown, 0);
    return IsTemplateSlot(slot) ? Send(templates_, isShown ? kStateImagesGetShown : kStateImagesGet, slot)
                                : nullptr;
}

bool MenuList::SetPart(intptr_t slot, ZelObject image) {
    if (slot == kMenuBackground)
        Inherited(kElementSetPart, 0, image);
    return IsTemplateSlot(slot) && Send(MadeTemplates(), kStateImagesSet, slot, image);
}

Word MenuList::LoadProperty(const Call& call) {
    const uint32_t tag = call.A(kLoadProperty);
    const ZelObject file = call.B(kLoadProperty);
    if (StateImages::StateOfTag(kTags, tag) != kMenuNoImage)
        return Send(MadeTemplates(), kLoadProperty, tag, file);
    if (tag != Tag("tesp") && tag != Tag("keyc") && tag != Tag("norm") && tag != Tag("disa"))
        return call.Base();
    int32_t number = 0;
    if (!Send(file, kFileReadInteger, 0, &number))
        return 0;
    if (tag == Tag("tesp"))
        textSpacing_ = ScaledLength(number);
    else if (tag == Tag("keyc")) // in the file, red is the lowest byte
        keyColor_ = static_cast<uint32_t>((number & 0xFF) << 16 | (number & 0xFF00) | (number >> 16 & 0xFF));
    else // the container would put its backgrounds into the slots of the templates
        Inherited(kElementSetPart, tag == Tag("disa"), Send(file, kFileGetImageSet, number));
    return 1;
}

// ---- Layout

void MenuList::MarkStale() {
    isLaidOut_ = false;
    Send(self, kElementRelayout);
}

// Texts are measured by the surface. While the list scrolls, its frame decides the sizes.
void MenuList::LayOut() {
    if (isLaidOut_ || scroller_ || !SurfaceOf(self))
        return;
    if (!IsBar(self)) {
        Send(self, kElementSetWidthMode, kSizeFixed);
        Send(self, kElementSetHeightMode, kSizeFixed);
    }
    ForEachChild(self, [&](ZelObject child, int) {
        if (IsShown(child))
            Send(child, kEntryBuildPictures);
    });
    isLaidOut_ = true;
    SizeSelf(SizeEntries());
    ForEachChild(self, [](ZelObject child, int) { Send(child, kElementStateChanged); });
}

// All are as high as the highest in a bar, and as wide as the widest in a popup. Answers what they take
// together.
SIZE MenuList::SizeEntries() {
    const auto along = IsBar(self) ? &SIZE::cx : &SIZE::cy, across = IsBar(self) ? &SIZE::cy : &SIZE::cx;
    std::vector<std::pair<ZelObject, SIZE>> entries;
    SIZE content = {};
    ForEachChild(self, [&](ZelObject child, int) {
        if (!IsShown(child))
            return;
        const SIZE size = WantedSizeOf(child);
        content.*along += size.*along + (entries.empty() ? 0 : SpacingOf(self));
        content.*across = std::max(content.*across, size.*across);
        entries.emplace_back(child, size);
    });
    for (auto [entry, size] : entries) {
        size.*across = content.*across;
        SetEntrySpec(entry, size);
    }
    return content;
}

// A bar keeps its weights, and the height that the layout file gives it.
void MenuList::SizeSelf(SIZE content) {
    const RECT insets = InsetsOf(self);
    SIZE spec = {content.cx + insets.left + insets.right, content.cy + insets.top + insets.bottom};
    if (IsBar(self) && Send(self, kElementGetWidthMode) == kSizeWeighted)
        spec.cx = SpecOf(self).cx;
    if (IsBar(self) && Send(self, kElementGetHeightMode) != kSizeFit)
        spec.cy = SpecOf(self).cy;
    Send(self, kElementSetSpec, 0, &spec);
}
