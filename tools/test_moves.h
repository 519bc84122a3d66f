// For tests: what the long random sequence (random_sequence_test.cpp) chooses from. A family adds its own
// from a test file:
//
//     const AddMoves moves({[](RandomSequence& test) { test.UseTool(kClassPencilTool, ...),
//     test.DragSomewhere(); }});
//
// A move records any number of steps; one that records none must leave the picture as it was.
#pragma once

#include "tools/test_tools.h"

#include <random>

class RandomSequence : public ToolsTest {
public:
    using ToolsTest::Apply, ToolsTest::Run, ToolsTest::UseTool, ToolsTest::control, ToolsTest::picture;
    using ToolsTest::Click, ToolsTest::Drag, ToolsTest::Press, ToolsTest::Release;

    using Move = std::function<void(RandomSequence&)>;
    static std::vector<Move>& Moves() {
        static std::vector<Move> moves;
        return moves;
    }

    // Both ends included.
    int32_t Between(int32_t least, int32_t most) {
        return least + static_cast<int32_t>(random() % static_cast<uint32_t>(most - least + 1));
    }
    SIZE Size() const { return tools::PictureSize(Send(picture, kPictureGetHandle)); }
    // In the view, mostly on the picture.
    POINT Somewhere() { return {Between(0, Size().cx + 4), Between(0, Size().cy + 4)}; }

    void DragSomewhere() {
        const POINT from = Somewhere(), over = Somewhere(), to = Somewhere();
        Press(from.x, from.y);
        Drag(over.x, over.y);
        Drag(to.x, to.y);
        Release(to.x, to.y);
    }

protected:
    std::mt19937 random;
};

struct AddMoves {
    explicit AddMoves(const std::vector<RandomSequence::Move>& moves) {
        RandomSequence::Moves().insert(RandomSequence::Moves().end(), moves.begin(), moves.end());
    }
};
