// The rows of the test of all operations (operations_test.cpp). A family adds its own from a test file:
//
//   INSTANTIATE_TEST_SUITE_P(Family, EveryOperation, testing::ValuesIn(std::vector<OperationRow>{
//       RowOf("Sepia", kColor24, zopSepia),
//       RowOf("Exposure", kGrey8 | kColor24, zopExposure, 30).Limits(...).Refuses(zopExposure, {-1, 101}),
//   }), NameOfRow);
#pragma once

#include "ops/test_layers.h"

using OperationCall = std::function<ZelLayer*(ZelLayer* layer, FilterProgress* progress, int32_t* error)>;

template <class Params>
using OperationWith = ZelLayer* (*)(ZelLayer*, Params*, FilterProgress*, int32_t*);

// Each call gets a fresh copy of the parameters.
template <class Params>
OperationCall CallOf(OperationWith<Params> operation, const std::remove_const_t<Params>& params) {
    return [=](ZelLayer* layer, FilterProgress* progress, int32_t* error) {
        auto copy = params;
        return operation(layer, &copy, progress, error);
    };
}

template <class Params>
Image ResultOf(OperationWith<Params> operation, const std::remove_const_t<Params>& params, ZelLayer* layer) {
    return ImageOf(CallOf(operation, params)(layer, nullptr, nullptr));
}

struct OperationRow {
    std::string name;
    uint32_t formats;   // that it takes; all others are refused
    OperationCall call; // with parameters that show what it does to a photograph

    std::vector<OperationCall> extremes = {}; // do no harm
    std::vector<OperationCall> refused = {};  // give kFilterArgument
    Stores stores = Stores::kAlways;
    int32_t statusWithoutMemory = kImagingNotMade;
    bool hasErrorPointer = true;
    bool cancels = true;
    bool needsContrast = false; // may fail on a flat or small layer
    bool refusesAsFailure = false;

    template <class Params>
    OperationRow& Limits(OperationWith<Params> operation,
                         const std::vector<std::remove_const_t<Params>>& list) {
        for (const auto& params : list)
            extremes.push_back(CallOf(operation, params));
        return *this;
    }
    template <class Params>
    OperationRow& Refuses(OperationWith<Params> operation,
                          const std::vector<std::remove_const_t<Params>>& list) {
        for (const auto& params : list)
            refused.push_back(CallOf(operation, params));
        return *this;
    }
    // For example .With(&OperationRow::stores, Stores::kFailures)
    template <class Value>
    OperationRow& With(Value OperationRow::*field, Value value) {
        this->*field = value;
        return *this;
    }

    friend void PrintTo(const OperationRow& row, std::ostream* out) { *out << row.name; }
};

inline OperationRow RowOf(std::string name, uint32_t formats, OperationCall call) {
    return {std::move(name), formats, std::move(call)};
}

// A null record is refused.
template <class Params>
OperationRow RowOf(std::string name, uint32_t formats, OperationWith<Params> operation,
                   const std::remove_const_t<Params>& params) {
    OperationRow row = RowOf(std::move(name), formats, CallOf(operation, params));
    row.refused.push_back([=](ZelLayer* layer, FilterProgress* progress, int32_t* error) {
        return operation(layer, nullptr, progress, error);
    });
    return row;
}

class EveryOperation : public testing::TestWithParam<OperationRow> {};

inline std::string NameOfRow(const testing::TestParamInfo<OperationRow>& info) {
    return info.param.name;
}
