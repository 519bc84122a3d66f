// Private: the element that holds, lays out and backs others.
#pragma once

#include "skin/engine/engine.h"

struct Container : ZelClass<Container, kClassContainer, kClassElement> {
    // Which background shows.
    enum class Look { kNormal = 0, kDisabled = 1, kHidden = 4096, kUndecided = 8192 };

    ZelObject root = nullptr; // the surface root that shows this container as its tree
    RECT insets = {};
    int32_t spacing = 0;
    int32_t lineSpacing = 0;
    AlignmentSplit split = {};
    OwnObject normal, disabled; // image sets
    bool isLoadingChildren = false;
    bool hasDefaultBackground = false;
    bool isHorizontal = false;
    bool wraps = false;
    bool isFrozen = false;
    int backgroundMode = kBackgroundWhole;
    Look look = Look::kUndecided;
    RECT drawnChildren = {}; // the bounds of the children when last drawn
    RECT children = {};
    OwnObject hook;
    int32_t layoutBoundary = 0; // above 0: changes inside stay inside

    Container() = default;
    Container(const Container& other);
    void OnCreate();
    void OnCopy(ZelObject source);
    void OnDestroy();

    Word Handle(const Call& call);

private:
    Word LoadProperty(uint32_t tag, ZelObject file);
    Word LoadBackground(int which, ZelObject file);
    Word LoadChild(uint32_t childClass, ZelObject file);
    void SetBackground(int which, ZelObject background);
    void MakeBackground();
    ZelObject GetPart(bool withEmpty, intptr_t index) const;
    ZelObject ActiveBackground() const;
    void DecideLook();
    void LayOut();
    ZelObject HitTest(intptr_t kind, const POINT* point);
    void BindHandlers(intptr_t count, const HandlerBinding* bindings);
    void Bubble(NotifyBubbleRecord* record);
    void SetInsets(const RECT& wanted);
    Word GetEffectiveInsets(RECT* out);
    void UpdateChildrenBounds();
    void GetPartsSize(SIZE* out);
};
