// Private: the registry of classes and what an object is made of.
#pragma once

#include "outside/zelbase/zelbase.h"

#include <atomic>
#include <vector>

// A class whose line up to the root was complete when the first object was made of it. It is never freed, so
// that objects may outlive the registration of their class.
struct LinkedClass {
    ClassRecord* record;
    intptr_t module;
    // From the root to this class, and where the part of this class begins.
    std::vector<const LinkedClass*> line;
    size_t partOffset;
    // The same places by the depth of each class, which its record keeps. Every message looks here.
    struct PartPlace {
        const ClassRecord* record;
        size_t offset;
    };
    std::vector<PartPlace> parts;
    size_t dataSize;
    mutable std::atomic<int64_t> objects{0};
};

// Null when a class of the line is missing.
const LinkedClass* FindClass(uint32_t id);

// Whether classes are registered or objects live that need the code of this module.
bool IsModuleInUse(intptr_t module);
