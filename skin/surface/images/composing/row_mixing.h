// Private: how the pixels of one row go over those of another. Everything is exact: a share of alpha a is
// value * a / 255, rounded towards zero. Colour rows have 3 bytes a pixel, alpha rows 1.
#pragma once

#include <cstdint>

// From 0 to 65025, without a division.
constexpr uint8_t DividedBy255(uint16_t product) {
    return static_cast<uint8_t>((product + 1 + (product >> 8)) >> 8);
}

// Moves each value of the target towards the colour by its share.
void MixRow(uint8_t* target, const uint8_t* color, const uint8_t* alpha, int pixels);
void MixRowEvenly(uint8_t* target, const uint8_t* color, uint8_t alpha, int pixels);

// The same for a colour that is multiplied by its alpha already.
void CoverRow(uint8_t* target, const uint8_t* color, const uint8_t* alpha, int pixels);

// What two layers hide together.
void JoinAlphaRow(uint8_t* target, const uint8_t* alpha, int pixels);

// Sets the target to a share of the source, or adds it.
void SetShareOfRow(uint8_t* target, const uint8_t* source, uint8_t alpha, int bytes);
void AddShareOfRow(uint8_t* target, const uint8_t* source, uint8_t alpha, int bytes);
