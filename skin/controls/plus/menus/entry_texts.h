// Private: the keys that belong to the text of an entry.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// "Ctrl+Shift+F1"; empty for the key 0.
std::string AcceleratorText(uint16_t key, uint16_t modifiers);

// What follows the first single "&", as a capital; 0 when there is none.
char16_t MnemonicOf(std::u16string_view text);
