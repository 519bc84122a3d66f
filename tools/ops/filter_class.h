// Private: operations that make a new layer of the one that the tool list has prepared. The list puts the
// result in its place and records the step.
#pragma once

#include "tools/base/tool_class.h"
#include "tools/ops/operations.h"

#include <cstring>

namespace tools {

enum class Preview {
    kNone,
    kVisiblePart, // at the zoom of the view
    kWholeLayer,  // at full size: for filters that depend on the place or the size of things
};

// `parameters` has the size that the kind states. The result is the caller's, or null.
using FilterFunction = ZelLayer* (*)(ZelLayer* layer, void* parameters, FilterProgress* progress);
// Stands in for it when the filter is applied.
using ApplyFunction = ZelLayer* (*)(ZelLayer* layer, void* parameters, const Site& site);

struct FilterKind {
    FilterFunction run;
    size_t parameterSize;
    Preview preview;
    ApplyFunction apply = nullptr;
};

// Answers the messages of an operation for a kind of filter.
class Filter {
public:
    static constexpr size_t kMostParameterBytes = 128;

    Filter() = default;
    Filter(const Filter&) {} // every message brings its parameters along
    ~Filter() { EndPreview(); }

    Word Answer(const FilterKind& kind, const Call& call);

private:
    struct alignas(std::max_align_t) Parameters {
        std::byte bytes[kMostParameterBytes];
    };

    void StartPreview(const FilterKind& kind, ZelLayer* layer, const void* parameters);
    void EndPreview();
    ZelLayer* Apply(const FilterKind& kind, ZelLayer* layer, ZelObject control, const void* parameters);
    static ZelLayer* RunForPreview(ZelLayer* layer, void* context);

    FilterFunction previewed_ = nullptr;
    Parameters parameters_ = {};
    LayerEffect effect_ = {}; // the layer below has its address
    ZelLayer* layer_ = nullptr;
};

// ---- The two forms of the functions of ops/ops.h

template <class Params>
ZelLayer* CallFilter(ZelLayer* (*function)(ZelLayer*, Params*, FilterProgress*, int32_t*), ZelLayer* layer,
                     void* parameters, FilterProgress* progress) {
    return function(layer, static_cast<Params*>(parameters), progress, nullptr);
}
inline ZelLayer* CallFilter(ZelLayer* (*function)(ZelLayer*, FilterProgress*, int32_t*), ZelLayer* layer,
                            void*, FilterProgress* progress) {
    return function(layer, progress, nullptr);
}

template <class Params>
constexpr size_t ParameterSizeOf(ZelLayer* (*)(ZelLayer*, Params*, FilterProgress*, int32_t*)) {
    return sizeof(Params);
}
constexpr size_t ParameterSizeOf(ZelLayer* (*)(ZelLayer*, FilterProgress*, int32_t*)) {
    return 0;
}

// The class that runs such a function. `records` is for one that takes an array.
template <uint32_t id, auto function, Preview preview = Preview::kNone, size_t records = 1,
          ApplyFunction apply = nullptr>
struct FilterClass : OperClass<FilterClass<id, function, preview, records, apply>, id> {
    static ZelLayer* Run(ZelLayer* layer, void* parameters, FilterProgress* progress) {
        return CallFilter(function, layer, parameters, progress);
    }
    static constexpr FilterKind kKind = {Run, ParameterSizeOf(function) * records, preview, apply};
    static_assert(kKind.parameterSize <= Filter::kMostParameterBytes);

    Word Answer(const Call& call) { return filter.Answer(kKind, call); }

    Filter filter;
};

} // namespace tools
