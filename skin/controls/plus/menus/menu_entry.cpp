// What an entry keeps, how it is loaded, and the table of its messages.
#include "skin/controls/plus/menus/menu_entry.h"

#include "platform/system/text.h"
#include "skin/controls/plus/menus/entry_texts.h"
#include "skin/controls/plus/menus/state_images.h"

namespace {

// Counted in UTF-16 units. It cuts the strings read from a file and every help text, but not a
// title given through SetText.
constexpr size_t kLongestText = 255;

constexpr StateFallback kFallbacks[] = {{0, 0}, {1, 0}, {2, 0},  {3, 2},  {4, 0},
                                        {5, 4}, {6, 1}, {16, 1}, {-1, -1}};
// The tags under which a file gives the icons for the states of an entry. LoadProperty tries them
// before the tags of its own.
constexpr StateTag kTags[] = {{Tag("norm"), kMenuNormal},   {Tag("itnr"), kMenuHighlighted},
                              {Tag("disa"), kMenuDisabled}, {Tag("itdr"), kMenuDisabledHighlighted},
                              {Tag("chec"), kMenuChecked},  {Tag("itcr"), kMenuCheckedHighlighted},
                              {Tag("itpd"), kMenuPushed},   {UINT32_MAX, kMenuNoImage}};

std::u16string_view Wide(const char16_t* text) {
    return text ? text : u"";
}

std::u16string Widened(const char* text) {
    return ToUtf16(text ? text : "");
}

// Answers the length of what was copied; without a buffer that of the whole text.
template <class Character>
size_t CopyOut(const std::basic_string<Character>& text, intptr_t size, Character* buffer) {
    if (!buffer)
        return text.size();
    // Without room nothing may be written, not even the terminating zero.
    if (size <= 0)
        return 0;
    CopyText(buffer, static_cast<size_t>(size), text);
    // Measured again, because the text may have been cut to fit the buffer.
    return std::char_traits<Character>::length(buffer);
}

// Each step bears null, so a missing file or string ends as an empty text.
std::u16string_view StringOf(ZelObject file, int32_t id) {
    return Wide(Send(Send(file, kFileGetString, id), kTextPeek)).substr(0, kLongestText);
}

} // namespace

// The pictures, the icons and the submenu have to name the copy as their owner, or they would go
// on reporting to another entry. States of the moment start afresh.
void MenuEntry::OnCopy(ZelObject) {
    isLoadingSubmenu_ = wasOpenedByClick_ = isBuilt_ = false;
    Send(pictures_, kStateImagesSetOwner, 0, self);
    Send(icons_, kStateImagesSetOwner, 0, self);
    Send(submenu_, kMenuSetOwner, 0, self);
}

void MenuEntry::OnDestroy() {
    pictures_.Reset();
    icons_.Reset();
    submenu_.Reset();
}

// Most messages only unpack their arguments here and leave the work to a method below; what is not
// listed goes to the base class.
Word MenuEntry::Handle(const Call& call) {
    switch (call.message) {
    // Texts and keys
    case kEntryGetTextA:
        // The variants with an A speak UTF-8, so their sizes and lengths count bytes, not
        // characters.
        return CopyOut<char>(ToUtf8(text_), call.A(kEntryGetTextA), call.B(kEntryGetTextA));
    case kEntryGetText:
        return CopyOut<char16_t>(text_, call.A(kEntryGetText), call.B(kEntryGetText));
    case kEntrySetTextA:
        SetText(Widened(call.B(kEntrySetTextA)));
        return 1;
    case kEntrySetText:
        SetText(Wide(call.B(kEntrySetText)));
        return 1;
    case kEntryGetHelpA:
        return CopyOut<char>(ToUtf8(help_), call.A(kEntryGetHelpA), call.B(kEntryGetHelpA));
    case kEntrySetHelpA:
        SetHelp(Widened(call.B(kEntrySetHelpA)));
        return 1;
    case kEntrySetHelp:
        SetHelp(Wide(call.B(kEntrySetHelp)));
        return 1;
    case kEntryShowHelp:
        ShowHelp(call.A(kEntryShowHelp));
        return 1;
    case kEntryGetAccelerator:
        return GetAccelerator(call.A(kEntryGetAccelerator), call.B(kEntryGetAccelerator));
    case kEntrySetAccelerator:
        SetAccelerator(call.A(kEntrySetAccelerator), call.B(kEntrySetAccelerator));
        return 1;
    case kTextHasMnemonic:
        return 1;

    // What it is
    case kEntryGetKind:
        return Kind();
    case kEntryAddKind:
        AddKind(call.a);
        return 1;
    case kEntryIsChecked:
        // The mark is kept while the entry is of another kind, but reported only for a check
        // entry.
        return Kind() == kEntryCheck && isChecked_;
    case kEntrySetChecked:
        return SetChecked(call.A(kEntrySetChecked));
    case kElementSetVisible:
        return SetVisible(call);

    // Its submenu
    case kEntryGetSubmenu:
        return submenu_;
    case kEntrySetSubmenu:
        SetSubmenu(call.B(kEntrySetSubmenu));
        return 1;
    case kEntryOpenSubmenu:
        OpenSubmenu(call.A(kEntryOpenSubmenu));
        return 1;
    case kEntryCloseSubmenu:
        CloseSubmenu();
        return 1;
    case kEntryWasOpenedByClick:
        return wasOpenedByClick_;
    case kNodeInsertChild:
        // A list put in as a child also becomes the submenu; the base class still handles the
        // insertion.
        if (const ZelObject child = call.A(kNodeInsertChild); IsList(child))
            SetSubmenu(child);
        return call.Base();
    case kNodeFindId:
        // The entry and its own children come first; only if the id is not among them does the
        // search go on into the submenu.
        if (const Word found = call.Base())
            return found;
        return Send(submenu_, call.message, call.a, call.b);

    // Pictures
    case kEntryBuildPictures:
        // Creates the set on first use, so that BuildPictures can rely on it.
        Made(pictures_);
        return BuildPictures();
    case kMenuRebuild:
        MarkStale();
        Send(self, kElementRelayout);
        return 1;
    case kEntryIconCount:
        // The argument chooses between counting the pictures for states and counting all that are
        // held.
        return Send(icons_, call.A(kEntryIconCount) ? kStateImagesStateCount : kStateImagesCount);
    case kEntryGetIcon:
        return Send(icons_, call.B(kEntryGetIcon) ? kStateImagesGetShown : kStateImagesGet,
                    call.A(kEntryGetIcon));
    case kEntrySetIcon:
        MarkStale();
        return Send(Made(icons_), kStateImagesSet, call.A(kEntrySetIcon), call.B(kEntrySetIcon));
    case kElementPartCount:
        return Send(pictures_, call.A(kElementPartCount) ? kStateImagesStateCount : kStateImagesCount);
    case kElementGetPart:
        // The arguments lie the other way round than for kEntryGetIcon: here A makes the choice
        // and B is the index.
        return Send(pictures_, call.A(kElementGetPart) ? kStateImagesGetShown : kStateImagesGet,
                    call.B(kElementGetPart));
    case kElementSetPart:
        MarkStale();
        return Send(Made(pictures_), kStateImagesSet, call.A(kElementSetPart), call.B(kElementSetPart));
    case kMeasure:
        return Measure(call.A(kMeasure), call.B(kMeasure));
    case kElementStateChanged:
        ShowState();
        return 1;

    // Input
    case kElementIsInside: // also while it is disabled
        return Inherited(kElementIsInside, kHitVisible, call.B(kElementIsInside));
    case kElementInput:
        return TakeInput(call);
    case kElementKey: {
        KeyRecord* key = call.B(kElementKey);
        // A missing record counts as a key that was not taken.
        return key && TakeKey(*key);
    }

    // Loading
    case kLoadProperty:
        return LoadProperty(call.A(kLoadProperty), call.B(kLoadProperty));
    case kLoaded:
        // Checked at the end of loading because the tag for the separator may stand anywhere among
        // the properties.
        if (Kind() == kEntrySeparator)
            Send(self, kElementSetTakesFocus, 0);
        Send(icons_, kLoaded, 0, call.B(kLoaded));
        Send(submenu_, kLoaded, 0, call.B(kLoaded));
        return call.Base();
    }
    return call.Base();
}

// ---- Data

MenuEntryKind MenuEntry::Kind() const {
    // Several kinds can be set at once, and the order here decides which one shows: an entry with
    // the bits for check and separator is a separator. Plain is what remains when none of the
    // three is set.
    for (const MenuEntryKind kind : {kEntrySeparator, kEntryCheck, kEntryOther})
        if (kinds_ & 1 << kind)
            return kind;
    return kEntryPlain;
}

void MenuEntry::AddKind(intptr_t kind, bool on) {
    // The kind becomes a shift count below, so a number outside the enumeration must not get
    // through.
    if (kind < kEntryPlain || kind > kEntrySeparator)
        return;
    // Changes one bit and keeps the others, so taking the separator away from such an entry makes
    // it a check entry again.
    kinds_ = on ? kinds_ | 1u << kind : kinds_ & ~(1u << kind);
    MarkStale();
}

bool MenuEntry::SetChecked(bool isChecked) {
    if (Kind() != kEntryCheck)
        return false;
    isChecked_ = isChecked;
    ShowState();
    return true;
}

void MenuEntry::SetText(std::u16string_view text) {
    // What follows the last tab is shown as the shortcut. "&Open\tCtrl+O" gives the text "&Open",
    // the shortcut text "Ctrl+O" and the mnemonic O. Without a tab the shortcut text is made from
    // the stored key.
    const size_t tab = text.rfind(u'\t');
    textHasAccelerator_ = tab != text.npos;
    acceleratorText_ = textHasAccelerator_ ? ToUtf8(text.substr(tab + 1)) : AcceleratorText(key_, modifiers_);
    // Without a tab the position is npos, and the whole text is taken.
    text_ = text.substr(0, tab);
    Send(self, kElementSetAccelerator, MnemonicOf(text_), 0);
    MarkStale();
}

void MenuEntry::SetHelp(std::u16string_view help) {
    help_ = help.substr(0, kLongestText);
    MarkStale();
}

void MenuEntry::SetAccelerator(uint16_t key, uint16_t modifiers) {
    // The key is stored even when the text brings its own shortcut; that one stays on display,
    // while GetAccelerator answers the new key.
    key_ = key;
    modifiers_ = modifiers;
    if (textHasAccelerator_)
        return;
    acceleratorText_ = AcceleratorText(key, modifiers);
    MarkStale();
}

// Both pointers may be null. A buffer for the text must have room for kLongestAcceleratorText
// characters and the terminating zero.
uint16_t MenuEntry::GetAccelerator(uint16_t* modifiers, char* text) const {
    if (modifiers)
        *modifiers = modifiers_;
    CopyOut(acceleratorText_, kLongestAcceleratorText + 1, text);
    return key_;
}

void MenuEntry::SetSubmenu(ZelObject submenu) {
    if (submenu == submenu_)
        return;
    // The old submenu closes while it still knows its owner, because Hide reports to the owner and
    // its list. Only then is the link cut and the new one made.
    CloseSubmenu();
    Send(submenu_, kMenuSetOwner, 0, nullptr);
    submenu_ = ObjectRef::Keep(submenu);
    Send(submenu_, kMenuSetOwner, 0, self);
    MarkStale();
}

// A list that scrolls hides the entries above what it shows.
Word MenuEntry::SetVisible(const Call& call) {
    // Compared around the base class, so that setting the same state again causes no rebuilding.
    const bool wasShown = IsShown(self);
    const Word answer = call.Base();
    if (wasShown != IsShown(self) && !Send(ListOf(self), kMenuIsScrolling))
        Send(self, kMenuRebuild);
    return answer;
}

// The status text belongs to the root list, so an entry deep in the submenus reaches it from
// there. Leaving the entry empties it.
void MenuEntry::ShowHelp(bool shows) const {
    const ZelObject status = Send(Send(ListOf(self), kMenuGetRoot), kMenuGetStatusText);
    Send(status, kTextSet, 0, shows ? help_.c_str() : u"");
}

// Creates the set when it is first needed; an entry that never gets pictures goes without.
ZelObject MenuEntry::Made(OwnObject& images) {
    if (!images)
        images = StateImages::Make(self, kFallbacks, kTags);
    return images;
}

// ---- Loading

Word MenuEntry::LoadProperty(uint32_t tag, ZelObject file) {
    // While the block of the submenu is read, the file sends its tags to this same entry, and they
    // are then classes of objects, not properties.
    if (isLoadingSubmenu_)
        return LoadSubmenu(tag, file);
    if (StateImages::StateOfTag(kTags, tag) != kMenuNoImage)
        return Send(Made(icons_), kLoadProperty, tag, file);
    switch (tag) {
    case Tag("subs"): {
        // The flag is up only for this one nested read. Entries inside the submenu have flags of
        // their own, so deeper levels do not disturb it.
        isLoadingSubmenu_ = true;
        const Word read = Send(file, kFileLoadProperties, 0, self);
        isLoadingSubmenu_ = false;
        return read;
    }
    case Tag("titl"):
    case Tag("mdes"):
    case Tag("ched"):
    case Tag("isse"):
    case Tag("isch"):
    case Tag("eaui"):
    case Tag("shtk"):
    case Tag("shtm"):
        return LoadNumber(tag, file);
    }
    return Inherited(kLoadProperty, tag, file);
}

Word MenuEntry::LoadNumber(uint32_t tag, ZelObject file) {
    int32_t number = 0;
    // If the number cannot be read, the entry stays as it was and the answer is 0.
    if (!Send(file, kFileReadInteger, 0, &number))
        return 0;
    switch (tag) {
    case Tag("titl"): {
        // Another file is used only if its id came before the title. When that file is not found,
        // the string comes from the file being loaded. The reference holds the linked file until
        // SetText has copied the text.
        const ObjectRef linked = textFileId_ ? LinkedFileOf(file, textFileId_) : ObjectRef();
        SetText(StringOf(linked ? linked.Get() : file, number));
        break;
    }
    case Tag("mdes"):
        SetHelp(StringOf(file, number));
        break;
    case Tag("ched"):
        // Written directly, because SetChecked would refuse it if the tag that makes this a check
        // entry comes later.
        isChecked_ = number != 0;
        break;
    case Tag("isse"):
        AddKind(kEntrySeparator, number != 0);
        break;
    case Tag("isch"):
        AddKind(kEntryCheck, number != 0);
        break;
    case Tag("eaui"):
        textFileId_ = number;
        break;
    case Tag("shtk"):
        // The key and its modifiers arrive as separate tags. Each keeps the other half, so their
        // order does not matter and the text is right after the second.
        SetAccelerator(static_cast<uint16_t>(number), modifiers_);
        break;
    case Tag("shtm"):
        SetAccelerator(key_, static_cast<uint16_t>(number));
        break;
    }
    return 1;
}

// Only lists: the container counts how deep they lie, and an entry that held an entry would get around that.
Word MenuEntry::LoadSubmenu(uint32_t submenuClass, ZelObject file) {
    const ObjectRef submenu = ObjectRef::New(submenuClass);
    // A class that is unknown or no list has its data skipped, so that reading goes on behind it.
    if (!IsList(submenu))
        return Send(file, kFileSkip);
    // Read in full before it is attached; if that fails, the entry keeps the submenu it had.
    const Word read = Send(file, kFileLoadProperties, 0, submenu);
    if (read)
        SetSubmenu(submenu);
    return read;
}
