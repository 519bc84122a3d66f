// Private: the folders in which the program looks for layout files.
#pragma once

#include "skin/engine/messages.h"

#include <string>
#include <vector>

struct ResourceSet : ZelClass<ResourceSet, kClassResourceSet> {
    std::vector<std::u16string> folders; // the last one first

    Word Handle(const Call& call);

private:
    // Null when there is no such file. The reference is the caller's.
    void* OpenFile(const char16_t* name, struct ZelFSRef** reference = nullptr) const;
    void* OpenNamed(const char16_t* name, struct ZelFSRef** reference) const;
    ObjectRef OpenStream(const char16_t* name, ZelFSRef** reference = nullptr) const;
    ObjectRef OpenLayout(const char16_t* name) const;
};
