// Private: files count colours from red to blue, the program from blue to red.
#pragma once

#include <cstdint>

void SwapRedAndBlue(uint8_t* pixels, int count);
void SwapRedAndBlue(uint16_t* pixels, int count);
// From one row to another.
void CopySwapped(const uint8_t* from, uint8_t* to, int count);
void CopySwapped(const uint16_t* from, uint16_t* to, int count);
