/*
 * Opens the window from its layout, fills its pages and answers what its controls tell. One static
 * handler, with the gallery as its user word, tells controls apart by their names in the layout,
 * so those names are part of the code. Open fills the pages first and hands out this handler
 * afterwards, which leaves alone the handlers that pages have set themselves. A change of language
 * goes through Open as well: the handler notes it, FollowLanguage acts on it after the message,
 * and the new window gets the place and page of the old one.
 */
#include "app/gallery/gallery.h"

#include "app/gallery/fields_page.h"
#include "app/gallery/folders_page.h"
#include "app/gallery/landscapes.h"
#include "platform/system/text.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/controls/plus/menus.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <utility>

namespace {

// What an item of the album shows of its state.
constexpr ControlNameOf<kClassRadioGroup> kLanguages = "language";
constexpr ControlName kCurrent = "current", kChosen = "chosen", kTick = "tick";

constexpr ControlNameOf<kClassScrollBar> kSlider = "slider", kSliderOff = "slider_off",
                                         kProgress = "progress";

constexpr const char* kPages[] = {"buttons", "lists",   "fields",  "menus",
                                  "album",   "picture", "folders", "texts"};

std::string NameOf(ZelObject element) {
    // The buffer starts as zeros, so an element that writes no name gives an empty string.
    char name[32] = {};
    Send(element, kElementGetName, sizeof(name), name);
    return name;
}

// Calls `visit(element, name)` for everything in the tree and in its menus that has a name.
template <class Visitor>
void ForEachNamed(ZelObject root, Visitor visit) {
    // The walk takes a plain function and a user pointer. The lambda therefore captures nothing
    // and gets the visitor through that pointer.
    NodeWalk walk = {[](ZelObject element, void* user) {
                         Visitor& visit = *static_cast<Visitor*>(user);
                         if (const std::string name = NameOf(element); !name.empty())
                             visit(element, name);
                         // A submenu gets a walk of its own with the same visitor, so menus inside
                         // menus are covered to any depth.
                         if (const ZelObject submenu =
                                 Send(ControlOf<kClassMenuCell>(element), kEntryGetSubmenu))
                             ForEachNamed(submenu, visit);
                         return 1;
                     },
                     &visit};
    Send(root, kContainerWalk, kWalkParentsFirst, &walk);
}

void SetText(ZelObject element, const std::string& text) {
    Send(element, kTextSet, 0, ToUtf16(text).c_str());
}

} // namespace

Gallery::Gallery(const std::u16string& folder, const std::u16string& picture)
    : resources_(ObjectRef::New(kClassResourceSet)), picturePage_(picture) {
    // The main window, the dialog and the panel all get this set and name their layouts by file
    // name alone.
    Send(resources_, kResourcesAddFolder, 0, folder.c_str());
    // Tips like the rest of the program; they are pale yellow otherwise.
    Zel0ConfigEngine(kConfigTipColor, 0x383838);
    Zel0ConfigEngine(kConfigTipTextColor, 0xEDEDED);
    Zel0ConfigEngine(kConfigWheelUnderCursor, 1);
}

Gallery::~Gallery() {
    // The window goes here, while the members still exist. Its controls hold a pointer to this
    // gallery and may still call Handle as they are destroyed.
    if (IsOpen())
        DestroyWindow(window_);
}

bool Gallery::IsOpen() const {
    // Asks the system instead of keeping a flag, so a window that the user has closed counts as
    // closed although window_ still has its old handle.
    return IsWindow(window_);
}

bool Gallery::Open(int language, const std::string& page) {
    // The language has to be set before the layout below is loaded.
    SettingRecord setting = {kSettingLanguage, language};
    Send(ObjectRef::New(kClassSettings), kSettingsSet, 0, &setting);

    // Layouts that are open keep their texts, so the old window goes first. A size of 0 is that of the
    // layout.
    RECT place = {40, 20, 40, 20};
    // Read before the window is restored. The rectangle is then that of the normal window, and the
    // new one can be maximised again from there.
    const bool isMaximised = IsZoomed(window_);
    if (IsOpen()) {
        if (isMaximised)
            Send(Surface(), kSurfaceRestore);
        GetWindowRect(window_, &place);
        // Gives up the reference to the root before the window that it belongs to is destroyed.
        root_.Reset();
        DestroyWindow(window_);
    }
    tagSurParamW record = {};
    record.size = sizeof(record);
    record.kind = kSurfaceOwned;
    record.layoutPath = u"Gallery.vui";
    record.resourceSet = resources_;
    record.x = place.left;
    record.y = place.top;
    // At the first opening this is 40 - 40, and the height 20 - 20, so both are 0 and the layout
    // decides.
    record.width = place.right - place.left;
    record.height = place.bottom - place.top;
    record.screenCoordinates = 1;
    record.option = 1;
    const ObjectRef surface =
        ObjectRef::Take(CSurfaceManage::GetSurfaceManage()->CreateSurfaceW(GetDesktopWindow(), &record));
    if (!surface)
        return false;
    // Surface() needs window_ and Find() needs root_, so both are set before the pages are filled.
    window_ = Send(surface, kSurfaceGetWindow);
    root_ = ObjectRef::Keep(record.root);
    if (isMaximised)
        Send(surface, kSurfaceMaximize);

    // Any language but kEnglish marks "de". This happens before Listen, so a notification that it
    // causes is not taken for a choice of the user, which would open the window once more.
    Send(Find(kLanguages), kRadioGroupSet, 0, language == kEnglish ? "en" : "de");
    FillLists();
    FillFieldsPage(root_);
    FillMenus();
    picturePage_.SetUp(root_);
    SetUpFoldersPage(root_);
    // Comes after FillMenus, so that the copied menu entries are visited too.
    Listen();
    // Shows the page by giving its tab the focus, "lists" through "tab_lists". It has to follow
    // Listen, because the album is filled when Handle hears that its tab is shown.
    Zel0SetGValue(kSlotFocus, FindBelow(root_, ("tab_" + page).c_str()));
    ShowStates();
    ShowValue(40);
    Send(root_, kElementRedraw);
    return true;
}

void Gallery::FollowLanguage() {
    // The wish is cleared before Open runs, so one choice replaces the window once. The page is
    // asked from the old window, since arguments are evaluated before the call.
    if (wantedLanguage_)
        Open(std::exchange(wantedLanguage_, 0), CurrentPage());
}

std::string Gallery::CurrentPage() const {
    const auto isOpen = [&](const char* page) {
        const ControlOf<kClassTabItem> tab(FindBelow(root_, (std::string("tab_") + page).c_str()));
        return Send(tab, kTabIsSelected);
    };
    const auto* found = std::ranges::find_if(kPages, isOpen);
    // When no tab is selected, the first page stands in, so callers get a valid page name in
    // either case.
    return found == std::end(kPages) ? kPages[0] : *found;
}

// Everything that has a name and nobody else's handler reports to the gallery.
void Gallery::Listen() {
    ForEachNamed(root_, [&](ZelObject element, const std::string&) {
        if (!Send(element, kElementGetHandler))
            Send(element, kElementSetHandler, Handle, Word(this));
    });
    Send(Find("tab_buttons"), kElementSetHandler, Handle, Word(this)); // for all tabs
}

// Controls look as if the mouse or the keys were on them, by their names.
void Gallery::ShowStates() {
    ForEachNamed(root_, [](ZelObject element, const std::string& name) {
        // A mask of 0 means that the name asks for no state. "chosen" stays at 0 as well, because
        // it is a selection of the cell and not a state; such a cell can still take the focus.
        StateChange change = {0, 1};
        if (name == "hover")
            change.mask = kStateHovered;
        else if (name == "pressed")
            change.mask = kStateHovered | kStatePressed;
        else if (name == "focused")
            change.mask = kStateFocus;
        else if (name == "chosen")
            Send(ControlOf<kClassCell>(element), kCellSelect, 1);
        if (change.mask) {
            Send(element, kElementChangeState, 0, &change);
            Send(element, kElementSetTakesFocus, 0); // Tab would not lead on from it
        }
    });
}

// ---- What controls tell

intptr_t Gallery::Handle(ZelObject element, uint32_t code, intptr_t param, intptr_t user) {
    Gallery& gallery = *reinterpret_cast<Gallery*>(user);
    const std::string name = NameOf(element);
    // Notifications that HandleAlbum has dealt with end here, before the status row is written, as
    // there may be one for each picture. A change of the current item is handled there too but
    // returns false, so it is still reported.
    if (name == "pictures" && HandleAlbum(ControlOf<kClassAlbum>(element), code, param))
        return 0;
    // An open panel had taken the keyboard away.
    if (code == kNotifyInput + static_cast<uint32_t>(Input::kPopupClosed))
        Zel0SetGValue(kSlotFocus, element);
    gallery.Report(name, code, param);
    gallery.HandleBars(name, code);
    HandleFieldsPage(element, name, code);
    if (name == "context" && code == kNotifyInput + static_cast<uint32_t>(Input::kRightUp))
        gallery.OpenContextMenu();
    if (name == "dialog" && code == kNotifyClick)
        gallery.OpenDialog();
    else if (name == "panel" && code == kNotifyClick)
        gallery.OpenPanel(element);
    else
        gallery.HandleWindow(name, code);
    return 0;
}

void Gallery::Report(const std::string& name, uint32_t code, intptr_t param) {
    constexpr uint32_t kSilent[] = {kNotifyTimer,  kNotifyRepaint, kNotifyTooltip,
                                    kNotifyCursor, kNotifyEntered, kNotifyCaptureLost};
    // The range takes in both ends.
    const bool isAboutOpenMenu = code >= kNotifyMenuOpened && code <= kNotifyMenuDropped;
    if (code >= kNotifyInput || isAboutOpenMenu || std::ranges::count(kSilent, code))
        return;
    char text[100];
    const char* who = name.empty() ? "tabs" : name.c_str();
    // The parameter is shown for these codes alone. For others it may be a pointer, such as the
    // ItemState that comes with kNotifyCurrentItem.
    const bool isNumber =
        code == kNotifyItemChosen || code == kNotifyItemPassed || code == kNotifyMenuChecked;
    // Both formats get the same arguments; the shorter one leaves the last unread, which printf
    // allows. A text that is too long is cut to 99 characters.
    std::snprintf(text, sizeof(text), isNumber ? "%s: %u, %d" : "%s: %u", who, code, static_cast<int>(param));
    SetText(Find("status"), text);
}

void Gallery::HandleWindow(const std::string& name, uint32_t code) {
    if (name == "minimise" && code == kNotifyClick)
        Send(Surface(), kSurfaceMinimize);
    if (name == "menu_quit" && code == kNotifyMenuCommand)
        Send(Surface(), kSurfaceClose);
    if (name == "maximise" && code == kNotifyClick)
        Send(Surface(), IsZoomed(window_) ? kSurfaceRestore : kSurfaceMaximize);
    // The code does not say which page was shown, so the tabs are asked.
    if (code == kNotifyTabShown && CurrentPage() == "album")
        FillAlbum();
    if (name == "language" && code == kNotifyRadioChosen) {
        char chosen[32] = {};
        Send(Find(kLanguages), kRadioGroupGet, 0, chosen);
        // "en" becomes 0x65 << 8 | 0x6E, which is 0x656E. It is only noted here, because opening
        // the new window now would destroy the one whose control is still waiting for this handler
        // to return.
        wantedLanguage_ = chosen[0] << 8 | chosen[1];
    }
}

// ---- Lists and bars

void Gallery::FillLists() {
    constexpr ControlNameOf<kClassList> kOne = "list_one", kSeveral = "list_several", kEach = "list_each";
    for (const auto name : {kOne, kSeveral, kEach}) {
        const auto list = Find(name);
        // Gives "ring-01.jpg" to "ring-40.jpg".
        for (int i = 1; i <= 40; i++) {
            char text[32];
            std::snprintf(text, sizeof(text), "ring-%02d.jpg", i);
            Send(list, kListAddA, 0, text);
        }
    }
    Send(Find(kSeveral), kListSetStyle, kListExtends | kListHasScrollBar);
    Send(Find(kOne), kListSelect, 2);
    // Items 1 and 2 are neighbours and 5 stands apart, so the list shows a selected run as well as
    // a single selected item.
    for (int index : {1, 2, 5})
        Send(Find(kEach), kListSelectItem, 1, index);
}

void Gallery::ShowValue(int32_t value) {
    SetText(Find("slider_value"), std::to_string(value) + " %");
    // One record serves the three bars, so they start alike. Later HandleBars moves kProgress
    // along with kSlider and leaves kSliderOff where it is.
    const ScrollInfo info = {sizeof(info), kScrollAll, 0, 100, value, 0, 1, 10};
    for (const auto name : {kSlider, kSliderOff, kProgress})
        Send(Find(name), kScrollSetInfo, 0, &info);
}

void Gallery::HandleBars(const std::string& name, uint32_t code) {
    if (name == "slider" && (code == kNotifyScrolled || code == kNotifyDrag)) {
        const int32_t value = static_cast<int32_t>(Send(Find(kSlider), kScrollGetPosition));
        SetText(Find("slider_value"), std::to_string(value) + " %");
        Send(Find(kProgress), kScrollSetPosition, value);
    }
}

// ---- Menus

void Gallery::FillMenus() {
    constexpr int kPictures = 80; // more than a screen has room for
    const auto bar = Find<kClassMenuBar>("menu_bar");
    const ZelObject list = Send(bar, kMenuFind, 1, "menu_long");
    // The layout has one entry to serve as the pattern for the rest. It has to exist, since the
    // loop uses it and copies it.
    const ZelObject first = Send(list, kContainerGetChild, 0);
    for (int i = 1; i <= kPictures; i++) {
        // Entry 1 is the pattern itself, and 2 to 80 are copies. A copy is made when the pattern
        // is already called "ring-01.jpg", so its text and name are both replaced below.
        const ControlOf<kClassMenuCell> entry(i == 1 ? ObjectRef::Keep(first)
                                                     : ObjectRef::Take(Zel0CopyObject(first)));
        char text[32];
        std::snprintf(text, sizeof(text), "ring-%02d.jpg", i);
        Send(entry, kEntrySetTextA, 0, text);
        // The name is what makes ForEachNamed visit the entry and what the status row shows when
        // it is chosen.
        Send(entry, kElementSetName, 0, text);
        // The pattern is moved to the end like its copies, so the numbers stay in order even if
        // the menu has other entries.
        Send(entry, kElementMove, list, kLastChild);
    }
    Send(bar, kMenuSetStatusText, 0, Find("status"));
}

void Gallery::OpenContextMenu() {
    POINT point = {};
    Send(Surface(), kSurfaceGetCursorPoint, 0, &point);
    const MenuPopupRequest request = {point.x, point.y, Surface(), 0};
    // Opens a menu of the bar as the context menu, so its entries and their handlers are the same
    // in both places.
    const ControlOf<kClassMenuBar> menu(Send(Find<kClassMenuBar>("menu_bar"), kMenuFind, 1, "menu_view"));
    Send(menu, kMenuOpenContext, 0, &request);
}

// ---- Album

void Gallery::FillAlbum() {
    constexpr int kPictures = 2'000'000;
    const auto album = Find<kClassAlbum>("pictures");
    // Starts from what the album already has. The first visit inserts all pictures, a later one
    // finds 2,000,000 and does nothing, and the album of a new window is filled again.
    for (int i = static_cast<int>(Send(album, kAlbumCount)); i < kPictures; i++)
        Send(album, kAlbumInsert, -1, i);
}

// True for what happens for every picture, which may be millions.
bool Gallery::HandleAlbum(const ControlOf<kClassAlbum>& album, uint32_t code, intptr_t param) {
    if (code == kNotifyItemHit || code == kNotifyHotArea) {
        // The free border around a picture does not belong to it.
        const RECT picture = {6, 6, static_cast<LONG>(Send(album, kAlbumGetItemWidth)) - 6,
                              static_cast<LONG>(Send(album, kAlbumGetItemHeight)) - 26};
        // With an item of 172 by 148 the picture goes from 6 to 166 across and from 6 to 122 down,
        // which is 160 by 116. The lower border is 20 wider than the others.
        if (code == kNotifyHotArea) {
            *reinterpret_cast<RECT*>(param) = picture;
            return true;
        }
        // The right and bottom edges are outside: in that example dx = 165 is accepted and dx =
        // 166 is not.
        auto* press = reinterpret_cast<ItemPress*>(param);
        press->accept = press->dx >= picture.left && press->dx < picture.right && press->dy >= picture.top &&
                        press->dy < picture.bottom;
        return true;
    }
    // Other codes may bring something else in the parameter, so the state is read only after the
    // code has been compared.
    const auto* state = reinterpret_cast<const ItemState*>(param);
    // When `on` is 0 there is nothing to draw, but the notification still counts as handled.
    if (code == kNotifyItemShown && state->on)
        ShowItem(album, state->index);
    if (code == kNotifyCurrentItem)
        ShowSigns(album, *state, {kCurrent});
    if (code == kNotifyItemSelected)
        ShowSigns(album, *state, {kChosen, kTick});
    return code == kNotifyItemShown || code == kNotifyItemSelected;
}

void Gallery::ShowSigns(const ControlOf<kClassAlbum>& album, const ItemState& state,
                        std::initializer_list<ControlName> signs) {
    // Skipping an item without an element loses nothing, because ShowItem sets its signs from the
    // state of the album when it is shown.
    const ZelObject item = Send(album, kAlbumGetElement, state.index);
    if (!item)
        return; // out of sight
    for (ControlName sign : signs)
        Send(FindIn(item, sign), kElementSetVisible, state.on);
}

void Gallery::ShowItem(const ControlOf<kClassAlbum>& album, int32_t index) {
    const ZelObject item = Send(album, kAlbumGetElement, index);
    const ZelObject look = Send(FindIn(item, "picture"), kElementGetPart, 1, 0);
    const ObjectRef landscape = LandscapeCanvas(index);
    Send(look, kLookAddCanvas, landscape.Get(), 0);
    char name[32];
    // Index 0 gives "view-0000001.jpg" and the last one "view-2000000.jpg", so seven digits are
    // enough for the whole album.
    std::snprintf(name, sizeof(name), "view-%07d.jpg", index + 1);
    SetText(FindIn(item, "name"), name);
    // All three signs are set, on or off, since changes while the item was out of sight were not
    // drawn.
    ShowSigns(album, {index, static_cast<int32_t>(Send(album, kAlbumTellSelected, index))}, {kChosen, kTick});
    ShowSigns(album, {index, static_cast<int32_t>(Send(album, kAlbumIsCurrent, index))}, {kCurrent});
}

// ---- Windows

void Gallery::OpenDialog() {
    RECT place = {};
    GetWindowRect(window_, &place);
    tagSurParamW record = {};
    record.size = sizeof(record);
    record.kind = kSurfaceModal;
    record.layoutPath = u"Question.vui";
    record.resourceSet = resources_;
    // The record leaves width and height at 0. The offsets centre a dialog of 480 by 220: over a
    // window from 100 to 900 its left edge is at 500 - 240 = 260. A layout of another size needs
    // other offsets.
    record.x = (place.left + place.right) / 2 - 240;
    record.y = (place.top + place.bottom) / 2 - 110;
    record.screenCoordinates = 1;
    record.option = 1;
    // The result goes into a temporary that ends with the statement, so the gallery keeps no
    // reference to the dialog.
    ObjectRef::Take(Send(Surface(), kSurfaceOpen, 0, &record));
}

void Gallery::OpenPanel(ZelObject anchor) {
    PopupParam popup = {};
    popup.size = sizeof(popup);
    popup.layoutPath = u"Panel.vui";
    popup.resourceSet = resources_;
    popup.option = 1;
    ObjectRef::Take(Send(anchor, kElementOpenPopup, 0, &popup));
}
