// Private to raw/. Fill light, and the recovery of highlights and shadows.
//
// A gain plane, made once for a picture, says how dark each pixel's surroundings are: positive in shadows,
// negative in highlights. A gain table, made for each setting, turns that into a factor.
#pragma once

#include "raw/core/context/record.h"
#include "raw/stages/kernels/tone.h"
#include "raw/stages/machine.h"
#include "raw/stages/pixels.h"

#include <optional>

namespace raw {

// Writes a value for each pixel and gives the fill light that suits the picture; nothing without memory.
std::optional<double> ComputeRetinexGain(Pixels image, int16_t* gainPlane);
// The same in the machine's memory, for an image that is not empty.
double RunRetinexGain(Machine machine, Pixels image, PixelView<int16_t> gains);

constexpr size_t kGainTableSize = 65536;
enum GainTableKind : int32_t { kFillLightTable, kHighlightTable, kShadowTable, kGainTableCount };

// Entry 0 of one of three tables that lie behind each other. It takes any int16_t as index.
template <typename Gain>
Gain* GainTable(Gain* tables, GainTableKind kind) {
    return tables + kind * kGainTableSize + kGainTableSize / 2;
}

// Positive indices tend to e^(1.33 amount); negative ones go a little the other way.
void BuildGainTable(int16_t* table, double amount);

// Each rebuilds its tables if the record has them and their dirty flag is raised, and clears that.
void BuildFillLightTable(ParamRecord& record, double fillLight);
void BuildHighlightShadowTables(ParamRecord& record, int32_t highlight, int32_t shadow);

void ApplyGainTable(Pixels image, const int16_t* gainPlane, const int16_t* table);
void RecoverShadows(Pixels image, const int16_t* gainPlane, const int16_t* highlights,
                    const int16_t* shadows);

} // namespace raw
