// Private: arithmetic on short rows of bytes, written so that the compiler makes vectors of it. Coverage runs
// from 0 to 255, with one byte for each byte of pixels.
#pragma once

#include <cstdint>

// A 16-bit sample of a row that may begin at any byte.
typedef uint16_t Sample __attribute__((aligned(1), may_alias));

// Gives each of the channels of a pixel its coverage.
void SpreadCoverage(uint8_t* spread, const uint8_t* coverage, int pixels, int channels);

// coverage * opacity, coverage * mask
void ScaleCoverage(uint8_t* coverage, uint8_t opacity, int pixels);
void MaskCoverage(uint8_t* coverage, const uint8_t* mask, int pixels);

// Mixes the source in: 0 leaves the target, 255 replaces it.
void MixRow(uint8_t* target, const uint8_t* source, const uint8_t* coverage, int bytes);

// For targets that are partly covered themselves: joins the coverage of a layer to the target's and gives
// back how much of the joined coverage is the layer's, for BlendRow.
void JoinCoverage(uint8_t* targetCoverage, uint8_t* share, int pixels);
void BlendRow(uint8_t* target, const uint8_t* source, const uint8_t* share, int bytes);

// Both for pixels of three bytes, with one byte of coverage or share a pixel.
void MixPixels(uint8_t* target, const uint8_t* source, const uint8_t* coverage, int pixels);
void BlendPixels(uint8_t* target, const uint8_t* source, const uint8_t* share, int pixels);

// The same for 16-bit samples: their high bytes are mixed. Coverage 0 and 255 leave and copy whole samples.
void MixSamples(Sample* target, const Sample* source, const uint8_t* coverage, int samples);
void BlendSamples(Sample* target, const Sample* source, const uint8_t* coverage, const uint8_t* share,
                  int samples);
