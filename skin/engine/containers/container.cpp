// Containers: their properties, their backgrounds, and finding what lies in them.
#include "skin/engine/containers/container.h"

#include "skin/engine/base/configuration.h"
#include "skin/engine/base/names.h"
#include "skin/engine/base/node.h"
#include "skin/engine/containers/container_layout.h"
#include "skin/engine/element_calls.h"
#include "skin/engine/elements/element.h"

#include <algorithm>
#include <vector>

// Lists by hand what a copy takes over, so a new property must be added here too. The root, the
// current look and the measured bounds of the children are left out: they belong to the place
// where the original stands.
Container::Container(const Container& other)
    : ZelClass(other), insets(other.insets), spacing(other.spacing), lineSpacing(other.lineSpacing),
      split(other.split), normal(other.normal), disabled(other.disabled),
      hasDefaultBackground(other.hasDefaultBackground), isHorizontal(other.isHorizontal), wraps(other.wraps),
      isFrozen(other.isFrozen), backgroundMode(other.backgroundMode), hook(other.hook),
      layoutBoundary(other.layoutBoundary) {}

void Container::OnCreate() {
    Send(self, kElementSetTakesFocus, 0);
}

void Container::OnCopy(ZelObject) {
    // The backgrounds of the copy must report to the copy and not to the container it was made
    // from.
    for (ZelObject background : {normal.Get(), disabled.Get()})
        Send(background, kLookSetOwner, 0, self);
}

void Container::OnDestroy() {
    // Somebody else may hold a background longer than the container lives, so it must not keep a
    // pointer to its owner.
    for (ZelObject background : {normal.Get(), disabled.Get()})
        Send(background, kLookSetOwner, 0, nullptr);
}

Word Container::Handle(const Call& call) {
    switch (call.message) {
    case kElementRepaint:
        // A background behind the children follows their bounds, so when these differ from what
        // was last drawn, the layout counts as changed. Remembering the drawn bounds keeps the
        // next repaint from reporting the same change again.
        if (backgroundMode == kBackgroundBehindChildren && !AreEqual(children, drawnChildren)) {
            Inherited(kElementLayoutChanged);
            drawnChildren = children;
        }
        return call.Base();
    case kElementHitTest:
        return HitTest(call.A(kElementHitTest), call.B(kElementHitTest));
    case kElementStateChanged:
        DecideLook();
        return 1;
    case kElementPartCount:
        // With a nonzero argument both places count, empty or not; otherwise only the filled ones
        // do. GetPart numbers the parts in the same two ways, so a caller must use the same
        // argument for both.
        return call.A(kElementPartCount) ? 2 : (normal ? 1 : 0) + (disabled ? 1 : 0);
    case kElementGetPart:
        return GetPart(call.A(kElementGetPart), call.B(kElementGetPart));
    case kElementSetPart:
        SetBackground(call.A(kElementSetPart), call.B(kElementSetPart));
        return 0;
    case kElementFindWindow:
        // A container that has a root finds the window through the root's surface; the others
        // leave the question to the base class.
        if (root)
            return call.Answer(kElementFindWindow, Send(Send(root, kRootGetSurface), kSurfaceGetWindow));
        return call.Base();
    case kElementLayOut:
        LayOut();
        return 1;
    case kElementGetPartsOrigin: {
        POINT* out = call.B(kElementGetPartsOrigin);
        if (!out || !Inherited(kElementGetSurfacePosition, 0, out))
            return 0;
        // The parts start where the background starts. A container at (100, 50) with insets of 8
        // on the left and 4 at the top answers (108, 54) when the background lies inside the
        // insets.
        if (backgroundMode == kBackgroundInsideInsets)
            *out = {out->x + insets.left, out->y + insets.top};
        else if (backgroundMode == kBackgroundBehindChildren)
            *out = {out->x + children.left, out->y + children.top};
        return 1;
    }
    case kElementGetPartsSize:
        if (SIZE* out = call.B(kElementGetPartsSize))
            GetPartsSize(out);
        return call.B(kElementGetPartsSize) != nullptr;
    case kElementGetVisibleBounds: {
        RECT* out = call.B(kElementGetVisibleBounds);
        if (!out || !Send(self, kElementIsVisible))
            return 0;
        POINT origin = {};
        SIZE size = {};
        // Put together from the container's own answers about origin and size, so it follows the
        // background mode. Without any background the size is zero and the rectangle is empty,
        // though the answer is still 1.
        Send(self, kElementGetPartsOrigin, 0, &origin);
        Send(self, kElementGetPartsSize, 0, &size);
        *out = {origin.x, origin.y, origin.x + size.cx, origin.y + size.cy};
        return 1;
    }
    case kElementBubble:
        Bubble(call.B(kElementBubble));
        return 0;
    case kElementUpdateChildrenBounds:
        UpdateChildrenBounds();
        return 1;

    case kContainerChildCount:
        return Send(self, kNodeChildCount);
    case kContainerGetChild:
        return Send(self, kNodeGetChild, call.A(kContainerGetChild));
    case kContainerBindHandlers:
        BindHandlers(call.A(kContainerBindHandlers), call.B(kContainerBindHandlers));
        return 0;
    case kContainerFind:
        return Send(self, kNodeFind, call.A(kContainerFind), call.B(kContainerFind));
    case kContainerWalk:
        Send(self, kNodeWalk, call.A(kContainerWalk), call.B(kContainerWalk));
        return 0;
    case kContainerGetBackgroundMode:
        return backgroundMode;
    case kContainerSetBackgroundMode:
        // Any value other than the two listed ends up as the whole area.
        backgroundMode = kBackgroundWhole;
        for (int mode : {kBackgroundInsideInsets, kBackgroundBehindChildren})
            if (call.A(kContainerSetBackgroundMode) == mode)
                backgroundMode = mode;
        return 0;
    case kContainerGetChildrenSize:
        if (SIZE* out = call.B(kContainerGetChildrenSize))
            *out = {children.right - children.left, children.bottom - children.top};
        return call.B(kContainerGetChildrenSize) != nullptr;
    case kContainerGetLayoutBoundary:
        return layoutBoundary;
    case kContainerSetLayoutBoundary:
        layoutBoundary = call.A(kContainerSetLayoutBoundary);
        return 1;
    case kContainerMakeBackground:
        MakeBackground();
        return 0;
    case kContainerInsert:
        return Send(self, kNodeInsertChild, call.A(kContainerInsert), call.B(kContainerInsert));
    case kContainerRemove:
        return Send(self, kNodeRemoveChild, 0, call.B(kContainerRemove));
    case kContainerGetSpacing:
        return spacing;
    case kContainerGetLineSpacing:
        return lineSpacing;
    case kContainerSetSpacing:
    case kContainerSetLineSpacing:
        (call.message == kContainerSetSpacing ? spacing : lineSpacing) = call.A(kContainerSetSpacing);
        Send(self, kElementLayoutChanged);
        return 0;
    case kContainerIsHorizontal:
        return isHorizontal;
    case kContainerSetHorizontal:
        if (std::exchange(isHorizontal, call.A(kContainerSetHorizontal)) != isHorizontal)
            Send(self, kElementLayoutChanged);
        return 0;
    case kContainerWraps:
        return wraps ? 8 : 0;
    case kContainerSetWraps:
        if (std::exchange(wraps, call.A(kContainerSetWraps)) != wraps && isHorizontal)
            Send(self, kElementLayoutChanged);
        return 0;
    case kContainerGetAlignmentSplit:
        if (AlignmentSplit* out = call.B(kContainerGetAlignmentSplit))
            *out = split;
        return call.B(kContainerGetAlignmentSplit) != nullptr;
    case kContainerSetAlignmentSplit:
        if (const AlignmentSplit* wanted = call.B(kContainerSetAlignmentSplit)) {
            split = *wanted;
            Send(self, kElementLayoutChanged);
        }
        return 0;
    case kContainerSetRoot:
        // The old root has to hear of the change, so both messages go out before the member is
        // replaced. The surface message comes after, when the new root can already be found.
        Send(self, kElementLayoutChanged);
        Send(Send(self, kElementGetRoot), kRootRequest, kRequestParts);
        root = call.B(kContainerSetRoot);
        Send(self, kElementSurfaceChanged);
        return 0;
    case kContainerGetRoot:
        return root;
    case kContainerSetFrozen:
        isFrozen = call.A(kContainerSetFrozen);
        return 0;

    case kGetInsets:
        if (RECT* out = call.B(kGetInsets))
            *out = insets;
        return call.B(kGetInsets) != nullptr;
    case kSetInsets:
        if (const RECT* wanted = call.B(kSetInsets))
            SetInsets(*wanted);
        return 0;
    case kGetEffectiveInsets:
        return GetEffectiveInsets(call.B(kGetEffectiveInsets));
    case kLoadProperty:
        return LoadProperty(call.A(kLoadProperty), call.B(kLoadProperty));
    }
    return call.Base();
}

// ---- Properties

Word Container::LoadProperty(uint32_t tag, ZelObject file) {
    // Among the children a tag is the class of the next one.
    if (isLoadingChildren)
        return LoadChild(tag, file);
    int32_t value = 0;
    switch (tag) {
    case Tag("norm"):
        return LoadBackground(0, file);
    case Tag("disa"):
        return LoadBackground(1, file);
    // One pair holds both distances, x between the children and y between the lines. They are
    // scaled on loading, while kContainerSetSpacing takes its value as it is.
    case Tag("spac"): {
        POINT pair = {};
        bool read = Send(file, kFileReadPoint, 0, &pair);
        if (read) {
            spacing = Scaled(pair.x);
            lineSpacing = Scaled(pair.y);
        }
        return read;
    }
    case Tag("bgmd"): {
        bool read = Send(file, kFileReadInteger, 0, &value);
        if (read)
            Send(self, kContainerSetBackgroundMode, value);
        return read;
    }
    case Tag("lymd"): {
        bool read = Send(file, kFileReadInteger, 0, &value);
        if (read) {
            // The value 1 is a row and 3 a row that wraps; the rest, such as 0 or 2, is a column.
            // Unlike the setters, this sends no layout message.
            isHorizontal = value == 1 || value == 3;
            wraps = value == 3;
        }
        return read;
    }
    case Tag("bord"): {
        RECT r = {};
        bool read = Send(file, kFileReadRectangle, 0, &r);
        if (read) {
            r = {Scaled(r.left), Scaled(r.top), Scaled(r.right), Scaled(r.bottom)};
            // Goes through the message, so that loaded insets are limited and reported like those
            // set at run time.
            Send(self, kSetInsets, 0, &r);
        }
        return read;
    }
    case Tag("algn"): {
        POINT pair = {};
        bool read = Send(file, kFileReadPoint, 0, &pair);
        // Not scaled, unlike the spacing: these are counts of children and not distances.
        if (read)
            split = {pair.x, pair.y};
        return read;
    }
    case Tag("dttp"): {
        bool read = Send(file, kFileReadInteger, 0, &value);
        if (read)
            layoutBoundary = value;
        return read;
    }
    case Tag("macr"): {
        bool read = Send(file, kFileReadInteger, 0, &value);
        if (!hook)
            hook = ObjectRef::New(kClassEventHook);
        if (hook && Send(file, kFileSendBlocks, 0, hook.Get()))
            Send(hook, kLoaded, 0, file);
        return read;
    }
    case Tag("subs"): {
        // While the flag is set, the tags that the file sends to this container are child classes
        // and go to LoadChild. The flag belongs to this one container, so a child reads its own
        // properties as usual, and may have a list of children itself.
        isLoadingChildren = true;
        bool read = Send(file, kFileLoadProperties, 0, self);
        isLoadingChildren = false;
        return read;
    }
    }
    return Inherited(kLoadProperty, tag, file);
}

Word Container::LoadBackground(int which, ZelObject file) {
    int32_t id = -1;
    if (!Send(file, kFileReadInteger, 0, &id))
        return 0;
    // Set through the message, so that SetBackground makes the copy and tells the owner. The
    // answer speaks only of the reading: it is 1 as soon as the id was read.
    Send(self, kElementSetPart, which, Send(file, kFileGetImageSet, id));
    return 1;
}

Word Container::LoadChild(uint32_t childClass, ZelObject file) {
    // No window is that deep; a damaged file may be.
    constexpr int kDeepest = 200;
    static thread_local int depth = 0;
    // The destructor lowers the depth on whichever way the function is left. The count is kept per
    // thread, so files loaded side by side don't add up. The 200th nested child is still read; the
    // 201st answers 0.
    struct Step {
        Step() { depth++; }
        ~Step() { depth--; }
    } step;
    if (depth > kDeepest)
        return 0;
    ObjectRef child = ObjectRef::New(childClass);
    // For a class that can't be made the file skips the block, so that the children after it can
    // still be read.
    if (!child)
        return Send(file, kFileSkip);
    // The child reads its properties before it joins the tree. One that fails to read is never
    // attached and goes with its reference.
    bool read = Send(file, kFileLoadProperties, 0, child.Get());
    if (read)
        Send(child, kElementMove, self, kLastChild);
    return read;
}

// ---- Backgrounds

ZelObject Container::GetPart(bool withEmpty, intptr_t index) const {
    // Without empties the filled places move up: when there is only a disabled background, it has
    // index 0. With empties, or with a normal background present, the disabled one has index 1.
    if (withEmpty || normal)
        return index == 0 ? normal.Get() : index == 1 ? disabled.Get() : nullptr;
    return index == 0 ? disabled.Get() : nullptr;
}

ZelObject Container::ActiveBackground() const {
    // A disabled container without a background for that state keeps showing the normal one. A
    // hidden container has no active background.
    if (look == Look::kNormal || (look == Look::kDisabled && !disabled))
        return normal;
    return look == Look::kDisabled ? disabled.Get() : nullptr;
}

void Container::SetBackground(int which, ZelObject background) {
    if (which != 0 && which != 1)
        return;
    OwnObject& slot = which == 0 ? normal : disabled;
    // Taking away the normal background leaves the white one of MakeBackground in place. Only a
    // real background replaces it, and that clears the flag.
    if (slot == background || (which == 0 && !background && hasDefaultBackground))
        return;
    if (which == 0)
        hasDefaultBackground = false;
    Send(slot, kLookSetOwner, 0, nullptr);
    // The container keeps a copy of its own, so the same image set can serve many containers, each
    // with its own owner and active state. The old background is released from its owner first, as
    // others may still hold it.
    slot = ObjectRef::Take(Zel0CopyObject(background));
    if (slot) {
        Send(slot, kLookSetActive, slot == ActiveBackground());
        Send(slot, kLookSetOwner, 0, self);
    }
    Send(self, kElementLayoutChanged);
    Send(Send(self, kElementGetRoot), kRootRequest, kRequestParts);
}

// A window without any background is white.
void Container::MakeBackground() {
    // Asks for the filled places only, so a single background of either kind is enough to leave
    // the container as it is.
    if (Send(self, kElementPartCount))
        return;
    ObjectRef set = ObjectRef::New(kClassImageSet);
    ObjectRef canvas = ObjectRef::New(kClassCanvas);
    if (!set || !canvas)
        return;
    const uint32_t white = 0xFFFFFFFF;
    const uint32_t opaque = 255;
    // The picture needs both planes: the colour plane is filled with white and the alpha plane
    // with 255, which is fully opaque.
    for (int plane : {kPlaneColor, kPlaneAlpha}) {
        PictureRecord picture = {
            sizeof(picture), 0, 0, kClassSolidImage, plane == kPlaneColor ? &white : &opaque, plane, 0};
        CanvasSetting setting = {kCanvasPicture, Word(&picture)};
        Send(canvas, kCanvasSet, 0, &setting);
    }
    Send(set, kLookAddCanvas, canvas.Get());
    // Stored directly and not through SetBackground, which would copy the set and clear the flag
    // that marks it as the default. It must be in place before the size is asked for, because
    // GetPartsSize answers zero while there is no background.
    normal = set;
    hasDefaultBackground = true;

    SIZE size = {};
    Send(self, kElementGetPartsSize, 0, &size);
    Send(set, kSetSize, 0, &size);
    // All of it shows, so that the first paint is white already.
    RECT visible = {0, 0, size.cx, size.cy};
    Send(set, kLookShow, 0, &visible);
    Send(set, kLookSetActive, normal == ActiveBackground());
    Send(set, kLookSetOwner, 0, self);
}

void Container::DecideLook() {
    // Hidden wins over disabled: the enabled state is asked for only when the container is
    // visible.
    Look now = !Inherited(kElementIsVisible)  ? Look::kHidden
               : Inherited(kElementIsEnabled) ? Look::kNormal
                                              : Look::kDisabled;
    if (now == look)
        return;
    ZelObject before = ActiveBackground();
    look = now;
    ZelObject active = ActiveBackground();
    // The look may change while the background stays the same, as when a container with only a
    // normal background is disabled. Then nothing is switched and no new layout is asked for, but
    // the children are still told, as their state hangs on this one.
    if (before != active) {
        Send(before, kLookSetActive, 0);
        Send(active, kLookSetActive, 1);
        Inherited(kElementLayoutChanged);
    }
    Send(self, kNodeTellChildrenState);
}

void Container::UpdateChildrenBounds() {
    if (backgroundMode != kBackgroundBehindChildren)
        return;
    // Left at zero when no child is visible. The first visible child sets the rectangle instead of
    // widening it, or the origin would always be included: a single child from (10, 10) to (30,
    // 30) would give (0, 0) to (30, 30).
    children = {};
    bool any = false;
    for (int i = 0; ZelObject child = Send(self, kNodeGetChild, i); i++) {
        if (!Send(child, kElementIsVisible))
            continue;
        POINT at = {};
        Send(child, kGetPosition, 0, &at);
        SIZE size = SizeOf(child);
        RECT r = {at.x, at.y, at.x + size.cx, at.y + size.cy};
        children = any ? RECT{std::min(children.left, r.left), std::min(children.top, r.top),
                              std::max(children.right, r.right), std::max(children.bottom, r.bottom)}
                       : r;
        any = true;
    }
}

void Container::GetPartsSize(SIZE* out) {
    *out = {};
    // Without a background there is nothing to measure. Otherwise the size follows the mode: a
    // container of 100 by 40 with insets of 8 left and right and 4 at top and bottom has parts of
    // 84 by 32.
    if (!normal && !disabled)
        return;
    if (backgroundMode == kBackgroundBehindChildren) {
        *out = {children.right - children.left, children.bottom - children.top};
        return;
    }
    *out = SizeOf(self);
    if (backgroundMode == kBackgroundInsideInsets)
        *out = {out->cx - insets.left - insets.right, out->cy - insets.top - insets.bottom};
}

void Container::SetInsets(const RECT& wanted) {
    // Equal insets end here, so that setting the same ones again costs no new layout.
    if (AreEqual(wanted, insets))
        return;
    auto clamped = [](LONG value) { return std::clamp<LONG>(value, -16348, 16347); };
    insets = {clamped(wanted.left), clamped(wanted.top), clamped(wanted.right), clamped(wanted.bottom)};
    Send(self, kElementLayoutChanged);
}

Word Container::GetEffectiveInsets(RECT* out) {
    if (!out)
        return 0;
    RECT parts = {};
    // Takes the smaller value on each side. Parts of {8, 8, 8, 8} and insets of {4, 12, 4, 12}
    // give {4, 8, 4, 8}. When the base class has no answer, the container's own insets stand
    // alone.
    if (Inherited(kGetEffectiveInsets, 0, &parts))
        *out = {std::min(parts.left, insets.left), std::min(parts.top, insets.top),
                std::min(parts.right, insets.right), std::min(parts.bottom, insets.bottom)};
    else
        *out = insets;
    return 1;
}

// ---- What lies in it

// Asks the container: not every child knows its parent.
static bool HasChild(ZelObject container, ZelObject child) {
    for (int i = Send(container, kNodeChildCount); i--;)
        if (Send(container, kNodeGetChild, i) == child)
            return true;
    return false;
}

// The last child lies on top. A child may ask its owner, who may remove it meanwhile: then what it found is
// no answer, and may be gone.
ZelObject Container::HitTest(intptr_t kind, const POINT* point) {
    const ObjectRef kept = ObjectRef::Keep(self);
    // The container itself is asked first, so a child that reaches beyond it can't be hit out
    // there. Its own answer is kept for the case that no child is hit.
    ZelObject own = Inherited(kElementHitTest, kind, point);
    if (!own)
        return nullptr;
    for (int i = Send(self, kNodeChildCount); i--;) {
        const ObjectRef child = ObjectRef::Keep(Send(self, kNodeGetChild, i));
        POINT at = {};
        if (!Send(child, kGetPosition, 0, &at))
            continue;
        // Each child is asked in its own coordinates: the point (50, 30) becomes (10, 20) for a
        // child at (40, 10).
        POINT local = {point->x - at.x, point->y - at.y};
        if (ZelObject hit = Send(child, kElementHitTest, kind, &local))
            return HasChild(self, child) ? hit : nullptr;
    }
    return own;
}

void Container::BindHandlers(intptr_t count, const HandlerBinding* bindings) {
    if (count <= 0 || !bindings)
        return;
    // Sorts pointers, so the caller's array stays as it is. The sort is stable and the search
    // finds the first match, so of two bindings with the same name the one that comes first in the
    // array wins.
    std::vector<const HandlerBinding*> sorted;
    for (intptr_t i = 0; i < count; i++)
        sorted.push_back(&bindings[i]);
    std::ranges::stable_sort(sorted, [](auto* a, auto* b) { return CompareNames(a->name, b->name) < 0; });
    NodeWalk walk = {[](ZelObject node, void* user) {
                         const auto& known = *static_cast<const std::vector<const HandlerBinding*>*>(user);
                         char name[kLongestName + 1] = {};
                         Send(node, kElementGetName, sizeof(name), name);
                         auto found = std::ranges::lower_bound(
                             known, std::string_view(name),
                             [](auto a, auto b) { return CompareNames(a, b) < 0; },
                             [](const HandlerBinding* binding) { return std::string_view(binding->name); });
                         // The search gives the first name that is not smaller, which may be a
                         // different one, so the names are compared once more. Nodes without a
                         // match keep the handler they have.
                         if (found != known.end() && SameName((*found)->name, name))
                             Send(node, kElementSetHandler, (*found)->handler, (*found)->user);
                         return 1;
                     },
                     &sorted};
    Send(self, kNodeWalk, kWalkChildrenFirst, &walk);
}

void Container::Bubble(NotifyBubbleRecord* record) {
    // The hook comes before the parents and can end the journey: when it answers 0, nobody further
    // up hears of the notification.
    if (hook && !Send(hook, kHookNotify, 0, record))
        return;
    ZelObject from = self;
    // The notifications of a popup menu go on from the element that the menu belongs to.
    if (IsA(self, kClassMenuBar) && !Send(self, kMenuIsBar))
        from = Send(self, kMenuGetOwner);
    Send(Send(from, kElementGetParent), kElementBubble, 0, record);
}

// ---- Layout

// The alignment groups are counted in children that take part in the layout.
void Container::LayOut() {
    const ObjectRef kept = ObjectRef::Keep(self);
    // LayOut turns the counts into child indexes for this one run. The stored counts come back at
    // the end, or they would grow with each layout.
    const AlignmentSplit stored = split;
    int32_t& centre = split.centre;
    int32_t& end = split.end;
    if (centre || end) {
        int centreShifts = 0;
        int endShifts = 0;
        for (int i = 0; ZelObject child = Send(self, kNodeGetChild, i); i++) {
            // A child that takes part settles the shifts made before it, as it proves that the
            // skipped children lay inside the group. With centre = 2 and the children A, hidden,
            // B, C, centre becomes 3 and the group holds A, hidden and B.
            if (Send(child, kElementGetLayoutKind)) {
                centreShifts = endShifts = 0;
                continue;
            }
            bool beforeCentre = centre > 0 && i < centre;
            bool beforeEnd = end > 0 && i < end;
            // The centre mark pushes the end mark along, because a child skipped before the centre
            // also lies before the end. Between the two marks only the end moves. When a nonzero
            // end lies before the centre, neither moves.
            if (beforeCentre && (end == 0 || end >= centre)) {
                centre++;
                centreShifts++;
                if (end) {
                    end++;
                    endShifts++;
                }
            } else if (beforeEnd && (centre == 0 || centre < end)) {
                end++;
                endShifts++;
            }
        }
        // Takes back the shifts that no participating child followed. With centre = 2 and the
        // children A, hidden, hidden, the loop reaches 4 and this brings it back to 2.
        centre -= centreShifts;
        end -= endShifts;
    }
    ContainerLayout(*this).Run();
    split = stored;
}
