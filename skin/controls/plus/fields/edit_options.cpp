// The options of an edit field, from its layout and from the program.
#include "skin/controls/plus/fields/edit_field.h"

#include "platform/controls/edit.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/windows.h"

#include <algorithm>

namespace {

// An option that is on or off, by all its names.
struct Switch {
    uint32_t flag;
    uint32_t tag;
    std::optional<EditOption> option;
    int32_t EditOptions::*field;
    DWORD style;
};

constexpr Switch kSwitches[] = {
    {kEditScrollsHorizontally, Tag("ahsl"), EditOption::kScrollsHorizontally,
     &EditOptions::scrollsHorizontally, ES_AUTOHSCROLL},
    {kEditScrollsVertically, Tag("avsl"), EditOption::kScrollsVertically, &EditOptions::scrollsVertically,
     ES_AUTOVSCROLL},
    {kEditHorizontalBar, Tag("whsl"), EditOption::kHorizontalBar, &EditOptions::horizontalBar, WS_HSCROLL},
    {kEditVerticalBar, Tag("wvsl"), EditOption::kVerticalBar, &EditOptions::verticalBar, WS_VSCROLL},
    {kEditMultiLine, Tag("mtln"), EditOption::kMultiLine, &EditOptions::multiLine, ES_MULTILINE},
    {kEditTakesEnter, Tag("wnrt"), EditOption::kTakesEnter, &EditOptions::takesEnter, ES_WANTRETURN},
    {kEditPassword, Tag("pswd"), EditOption::kPassword, &EditOptions::password, ES_PASSWORD},
    {kEditReadOnly, Tag("rdly"), EditOption::kReadOnly, &EditOptions::readOnly, ES_READONLY},
    {kEditDigitsOnly, Tag("numb"), EditOption::kDigitsOnly, &EditOptions::digitsOnly, ES_NUMBER},
    {kEditKeepsSelection, 0, std::nullopt, &EditOptions::keepsSelection, ES_NOHIDESEL},
    {kEditOemText, Tag("oemc"), EditOption::kOemText, &EditOptions::oemText, ES_OEMCONVERT},
};

constexpr uint32_t kBackgroundTags[] = {Tag("nbcr"), Tag("rbcr"), Tag("dbcr")};
constexpr uint32_t kBackgroundMasks[] = {kEditNormalBackground, kEditReadOnlyBackground,
                                         kEditDisabledBackground};

const Switch* FindSwitch(EditOption option) {
    const auto* found = std::ranges::find(kSwitches, std::optional(option), &Switch::option);
    return found == std::end(kSwitches) ? nullptr : found;
}

uint32_t WithFlag(uint32_t flags, uint32_t flag, bool isOn) {
    return isOn ? flags | flag : flags & ~flag;
}

bool IsComplete(const EditColor& request) {
    return request.color && request.state >= kEditStateNormal && request.state <= kEditStateDisabled;
}

} // namespace

DWORD EditSettings::Style() const {
    DWORD style = 0;
    for (const Switch& each : kSwitches)
        style |= Has(each.flag) ? each.style : 0;
    style &= ~(Has(kEditMultiLine) ? ES_PASSWORD : ES_WANTRETURN);
    style |= alignment == kEditCentred ? ES_CENTER : alignment == kEditRight ? ES_RIGHT : 0;
    return style | (letterCase == kEditLowerCase   ? ES_LOWERCASE
                    : letterCase == kEditUpperCase ? ES_UPPERCASE
                                                   : 0);
}

Word EditField::LoadProperty(const Call& call) {
    const uint32_t tag = call.A(kLoadProperty);
    const ZelObject file = call.B(kLoadProperty);
    const auto read = [&](int32_t* value) { return Send(file, kFileReadInteger, 0, value); };
    if (!file || !tag)
        return call.Base();
    switch (tag) {
    case Tag("talg"):
        return read(&settings_.alignment);
    case Tag("cstp"):
        return read(&settings_.letterCase);
    case Tag("lmit"):
        return read(&settings_.limit);
    }
    int32_t value = 0;
    if (const auto* found = std::ranges::find(kSwitches, tag, &Switch::tag); found != std::end(kSwitches)) {
        const bool answer = read(&value);
        if (answer)
            settings_.flags = WithFlag(settings_.flags, found->flag, value);
        return answer;
    }
    if (const auto* found = std::ranges::find(kBackgroundTags, tag); found != std::end(kBackgroundTags)) {
        const bool answer = read(&value);
        if (answer)
            settings_.backgrounds[static_cast<size_t>(found - kBackgroundTags)] =
                static_cast<COLORREF>(value);
        return answer;
    }
    const std::optional<Word> answer = faces_.Answer(call);
    return answer ? *answer : call.Base();
}

Word EditField::HandleOptions(const Call& call) {
    switch (call.message) {
    case kEditGetOption:
        return call.B(kEditGetOption) && GetOption(call.A(kEditGetOption), call.B(kEditGetOption));
    case kEditSetOption:
        if (const void* value = call.B(kEditSetOption))
            SetOption(call.A(kEditSetOption), value);
        return 0;
    case kEditSetLimit:
        SetLimit(call.A(kEditSetLimit));
        return 0;
    case kEditSetOptions: {
        const EditOptions* options = call.B(kEditSetOptions);
        if (!options || !std::exchange(takesOptions_, false))
            return 0;
        TakeOptions(*options);
        return 1;
    }
    case kEditGetWindow:
        return call.Answer(kEditGetWindow, box_);
    case kEditHasNoMenu:
        return settings_.hasNoMenu;
    case kEditSetNoMenu:
        settings_.hasNoMenu = call.A(kEditSetNoMenu);
        return 1;
    case kEditSelectsOnFocus:
        return settings_.selectsOnFocus;
    case kEditSetSelectsOnFocus:
        settings_.selectsOnFocus = call.A(kEditSetSelectsOnFocus);
        return 1;
    case kEditSetPassesMouse:
        settings_.passesMouse = call.A(kEditSetPassesMouse);
        return 1;
    case kEditSetInComboBox:
        settings_.isInComboBox = call.A(kEditSetInComboBox);
        return 1;
    }
    return call.Base();
}

bool EditField::GetOption(EditOption option, void* value) const {
    int32_t& number = *static_cast<int32_t*>(value);
    switch (option) {
    case EditOption::kBackground:
        if (const auto& request = *static_cast<const EditColor*>(value); IsComplete(request)) {
            const COLORREF color = settings_.backgrounds[static_cast<size_t>(request.state)].value_or(0);
            *request.color = static_cast<int32_t>(SwapRedAndBlue(color));
        }
        return true;
    case EditOption::kAlignment:
        number = settings_.alignment;
        return true;
    case EditOption::kCase:
        number = settings_.letterCase;
        return true;
    case EditOption::kLimit:
        number = settings_.limit;
        return true;
    default:
        if (const Switch* found = FindSwitch(option))
            number = settings_.Has(found->flag);
        return FindSwitch(option);
    }
}

void EditField::SetOption(EditOption option, const void* value) {
    const int32_t number = *static_cast<const int32_t*>(value);
    switch (option) {
    case EditOption::kBackground:
        if (const auto& request = *static_cast<const EditColor*>(value); IsComplete(request)) {
            settings_.backgrounds[static_cast<size_t>(request.state)] =
                SwapRedAndBlue(static_cast<uint32_t>(*request.color));
            InvalidateRect(box_, nullptr, FALSE);
        }
        break;
    case EditOption::kAlignment:
        settings_.alignment = number;
        FollowStyle();
        break;
    case EditOption::kCase:
        settings_.letterCase = number;
        FollowStyle();
        break;
    case EditOption::kLimit:
        SetLimit(number);
        break;
    default:
        if (const Switch* found = FindSwitch(option))
            SetFlag(found->flag, number);
    }
}

void EditField::SetFlag(uint32_t flag, bool isOn) {
    if (settings_.Has(flag) == isOn)
        return;
    settings_.flags = WithFlag(settings_.flags, flag, isOn);
    FollowStyle();
    if (flag == kEditReadOnly)
        UpdateState();
    if (flag == kEditPassword && isOn && !settings_.Has(kEditMultiLine))
        Send(self, kTextSet, 0, u"");
}

void EditField::SetLimit(int32_t limit) {
    settings_.limit = limit;
    SendMessageW(box_, EM_LIMITTEXT, static_cast<WPARAM>(limit), 0);
}

void EditField::TakeOptions(const EditOptions& options) {
    if (options.mask & kEditAlignment)
        settings_.alignment = options.alignment;
    if (options.mask & kEditCase)
        settings_.letterCase = options.letterCase;
    for (size_t state = 0; state < std::size(kBackgroundMasks); state++)
        if (options.mask & kBackgroundMasks[state])
            settings_.backgrounds[state] = options.backgrounds[state];
    for (const Switch& each : kSwitches)
        if (options.mask & each.flag)
            settings_.flags = WithFlag(settings_.flags, each.flag, options.*each.field);
}

void EditField::FollowStyle() {
    constexpr DWORD kOfTheWindow = WS_CHILD | WS_VISIBLE | WS_DISABLED | WS_CLIPSIBLINGS;
    SetWindowLongW(box_, GWL_STYLE, (GetWindowLongW(box_, GWL_STYLE) & kOfTheWindow) | settings_.Style());
}
