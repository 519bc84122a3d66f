/*
 * Spells out a keyboard shortcut as text and finds the mnemonic that a text marks with an
 * ampersand. A shortcut is built from the left: first the prefixes of the modifiers that are set,
 * then the name of the key, from a table, a formula or its own character. Neither function keeps
 * state, so calls may come in any order.
 */
#include "skin/controls/plus/menus/entry_texts.h"

#include "platform/system/text.h"
#include "platform/windows/input.h"
#include "skin/controls/plus/menus.h"

namespace {

struct Name {
    uint16_t number;
    const char* text;
};

// The rows are tried from top to bottom, so their order is the order in the text: Ctrl+ stands
// before Shift+.
constexpr Name kModifierNames[] = {{kModifierCommand, "Cmd+"},
                                   {kModifierCtrl, "Ctrl+"},
                                   {kModifierAlt, "Alt+"},
                                   {kModifierShift, "Shift+"},
                                   {kModifierTab, "Tab+"}};

// Without the function keys.
// clang-format off
constexpr Name kKeyNames[] = {
    {1, "LButton"},      {2, "RButton"},     {3, "CANCEL"},     {4, "MButton"},      {8, "BACK"},
    {9, "TAB"},          {12, "CLEAR"},      {13, "Enter"},     {16, "Shift"},       {17, "Ctrl"},
    {18, "Alt"},         {19, "PAUSE"},      {20, "CAPS"},      {27, "ESC"},         {32, "SPACEBAR"},
    {33, "PRIOR"},       {34, "NEXT"},       {35, "END"},       {36, "HOME"},        {37, "LEFT ARROW"},
    {38, "UP ARROW"},    {39, "RIGHT ARROW"},{40, "DOWN ARROW"},{41, "SELECT"},      {42, "PRINT"},
    {43, "EXECUTE"},     {44, "SNAPSHOT"},   {45, "INSERT"},    {46, "DEL"},         {47, "HELP"},
    {91, "LWin"},        {92, "RWin"},       {93, "APPS"},      {95, "SLEEP"},       {96, "NUMPAD0"},
    {97, "NUMPAD1"},     {98, "NUMPAD2"},    {99, "NUMPAD3"},   {100, "VK_NUMPAD4"}, {101, "NUMPAD5"},
    {102, "NUMPAD6"},    {103, "VK_NUMPAD7"},{104, "NUMPAD8"},  {105, "NUMPAD9"},    {106, "MULTIPLY"},
    {107, "+"},          {108, "SEPARATOR"}, {109, "-"},        {110, "."},          {111, "/"},
    {144, "NUMLOCK"},    {145, "SCROLL"},    {229, "ProcessKey"},{247, "CRSEL"},     {248, "EXESEL"},
    {249, "EREOF"},      {250, "PLAY"},      {251, "ZOOM"},     {252, "NoName"},     {253, "PA1"},
    {254, "OEM_CLEAR"}};
// clang-format on

std::string NameOfKey(uint16_t key) {
    // VK_F1 is 112, so key 116 gives 116 - 112 + 1 = 5 and the text F5.
    if (key >= VK_F1 && key <= VK_F24)
        return 'F' + std::to_string(key - VK_F1 + 1);
    for (const Name& name : kKeyNames)
        if (name.number == key)
            return name.text;
    // Letters and digits share their code with their character, so 65 becomes A.
    return ToUtf8(std::u16string(1, key));
}

} // namespace

std::string AcceleratorText(uint16_t key, uint16_t modifiers) {
    if (!key)
        return {};
    std::string text;
    for (const Name& name : kModifierNames)
        if (modifiers & name.number)
            text += name.text;
    return text + NameOfKey(key);
}

char16_t MnemonicOf(std::u16string_view text) {
    // The bound leaves out the last character, so an ampersand at the very end marks nothing.
    for (size_t i = 0; i + 1 < text.size(); i++) {
        if (text[i] != u'&')
            continue;
        // The index steps onto the second character, so a doubled ampersand is passed as a pair:
        // "A&&B&c" gives C. Only a to z are raised; other characters come back as they are.
        if (const char16_t next = text[++i]; next != u'&')
            return next >= u'a' && next <= u'z' ? static_cast<char16_t>(next - u'a' + u'A') : next;
    }
    return 0;
}
