// For tests: the rows of the test of all operation classes (operations_test.cpp). A file adds its own:
//
//     const std::vector<ClassRow> rows = {FilterRow("Sepia", kClassSepiaOper, zopSepia), ...};
//     INSTANTIATE_TEST_SUITE_P(Family, EveryOperationClass, testing::ValuesIn(rows), NameOfClassRow);
//     const AddMoves moves(MovesOf(rows));
#pragma once

#include "tools/test_moves.h"

struct ClassRow {
    std::string name;
    uint32_t id;
    std::shared_ptr<const void> params = nullptr; // that change the test's picture
    bool previews = false;
    // What the layer must become; empty where that is left to chance or is tested elsewhere.
    std::function<ZelLayer*(ZelLayer* layer)> expected = {};
    bool needsSelection = false;

    ClassRow Random() const { return {name, id, params, previews}; }
    ClassRow WithoutPreview() const { return {name, id, params, false, expected}; }
    ClassRow OnSelection() const { return {name, id, params, previews, expected, true}; }

    friend void PrintTo(const ClassRow& row, std::ostream* out) { *out << row.name; }
};

inline ClassRow EditRow(std::string name, uint32_t id) {
    return {std::move(name), id};
}

template <class Params>
ClassRow EditRow(std::string name, uint32_t id, const Params& params) {
    return {std::move(name), id, std::make_shared<Params>(params)};
}

inline ClassRow FilterRow(std::string name, uint32_t id,
                          ZelLayer* (*filter)(ZelLayer*, FilterProgress*, int32_t*)) {
    return {std::move(name), id, nullptr, false,
            [=](ZelLayer* layer) { return filter(layer, nullptr, nullptr); }};
}

// `Block` is given only for a filter that takes an array.
template <class Params, class Block = std::remove_const_t<Params>>
ClassRow FilterRow(std::string name, uint32_t id,
                   ZelLayer* (*filter)(ZelLayer*, Params*, FilterProgress*, int32_t*), const Block& params) {
    return {std::move(name), id, std::make_shared<Block>(params), true, [=](ZelLayer* layer) {
                Block copy = params;
                FilterProgress progress = {};
                return filter(layer, reinterpret_cast<Params*>(&copy), &progress, nullptr);
            }};
}

inline std::vector<RandomSequence::Move> MovesOf(const std::vector<ClassRow>& rows) {
    std::vector<RandomSequence::Move> moves;
    for (const ClassRow& row : rows)
        moves.push_back([row](RandomSequence& test) {
            if (test.Between(0, 1))
                test.Run(kImageControlStartPreview, row.id, row.params.get());
            if (test.Between(0, 5))
                test.Run(kImageControlApply, row.id, row.params.get());
            else
                Send(test.control, kImageControlEndPreview);
        });
    return moves;
}

class EveryOperationClass : public ToolsTest, public testing::WithParamInterface<ClassRow> {
public:
    static constexpr SIZE kView = {320, 140};

protected:
    static constexpr RECT kSelected = {40, 30, 280, 100};

    // Dull, tinted and grainy, so that every correction finds something to do.
    static uint32_t PhotoColor(int x, int y) {
        const uint32_t grain = (x * 7919 + y * 104729 + x * y) % 23, tile = (x / 16 + y / 16) % 2 * 40;
        return (50 + x / 3 + grain + tile) << 16 | (30 + y / 2 + grain + tile) << 8 | (20 + 2 * grain + tile);
    }

    EveryOperationClass() {
        OpenView(kView.cx, kView.cy);
        Show(NewTestPicture(300, 120, PhotoColor));
        if (GetParam().needsSelection)
            SelectRect(picture, kSelected);
    }

    bool Preview() { return Run(kImageControlStartPreview, GetParam().id, GetParam().params.get()); }
    bool ApplyRow() { return Run(kImageControlApply, GetParam().id, GetParam().params.get()); }
    bool IsFilter() { return !Send(ObjectRef::New(GetParam().id), kOperAppliesItself); }
};

inline std::string NameOfClassRow(const testing::TestParamInfo<ClassRow>& info) {
    return info.param.name;
}
