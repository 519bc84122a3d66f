// Private: the bar between two elements. Dragging it changes their sizes: at once, or at the release while an
// inverted outline shows where it will be.
#pragma once

#include "skin/controls/faces/faces.h"
#include "skin/controls/plus/window_parts.h"

#include <optional>
#include <string>

struct Splitter : FaceControl<Splitter, kClassSplitter> {
    static constexpr FaceKind kFaces[] = {{Tag("norm"), 0, 0}, {Tag("roll"), 1, 0}, {Tag("disa"), 2, 0}};
    static constexpr uint32_t kStateBits = 0;

    void OnCreate();
    void OnCopy(ZelObject source);
    int ChooseFace(uint32_t state) const;
    Word Handle(const Call& call);

private:
    struct Neighbours {
        ZelObject before, after;
    };
    struct Drag {
        POINT press;                 // in the splitter
        RECT start;                  // in the window
        std::optional<RECT> outline; // as it is drawn
    };

    int32_t GetNames(char* before, char* after) const;
    int32_t SetNames(const char* before, const char* after);
    void ShowCursor();

    Word TakeInput(const Call& call);
    Word Press(const Call& call);
    Word Move(const Call& call);
    Word Release(const Call& call, bool isButtonUp);
    void DrawOutline(std::optional<RECT> outline);
    void EndDrag();
    void GiveUpDrag();

    bool IsSideBySide() const;
    Neighbours FindNeighbours() const;
    ZelObject Sibling(int step) const;
    int32_t TravelTo(const PointerRecord* pointer) const;
    void Split(int32_t travel);

    std::string nameBefore_, nameAfter_;
    bool isLive_ = false;
    bool hasDirectionCursor_ = true;
    std::optional<Drag> drag_;
};
