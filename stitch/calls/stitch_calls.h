// Private: what a stitch hands to the host besides the picture: where pictures overlap, and the seams through
// them.
#pragma once

#include "stitch/session/session.h"

// Where a host wants its results; any of them may be null.
struct StitchOutputs {
    void** result = nullptr;
    RECT** overlaps = nullptr;
    int32_t* overlapCount = nullptr;
    uint16_t*** seams = nullptr;
    int32_t* seamCount = nullptr;
    RECT* crop = nullptr;
};

// Fills in everything after a composition.
void GiveResults(StitchSession& session, const StitchOutputs& outputs, bool withLists);

// The host hears which pictures are left, and how they lie.
void GiveOrder(StitchSession& session, int32_t& columns, int32_t& rows, char16_t* paths);

// The two halves of a stitch of the pictures as they lie in the grid. After a cancel or a failure the run of
// progress has ended.
void StitchGrid(StitchSession& session);

// A picture that is there twice has no place of its own.
void LeaveOutCopies(StitchSession& session);
