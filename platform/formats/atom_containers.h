// The trees of numbered atoms in which a QuickTime VR movie describes its scene.
#pragma once

#include "platform/byte_record.h"
#include "platform/export.h"

#include <list>

// Everything in a movie is big-endian.
inline ByteRecord MovieRecord() {
    return ByteRecord(std::endian::big);
}

// An atom holds data or other atoms. Types have four letters.
class EXPORTED MovieAtom {
public:
    static constexpr uint32_t kNextFreeId = 0;

    // The root of an empty container.
    MovieAtom() = default;

    // Behind the other children. The answer stays valid as long as this atom.
    MovieAtom& Insert(const char* type, uint32_t id, const ByteRecord& data = {});
    uint32_t Id() const { return id_; }
    // Of the root: the container as a movie stores it.
    std::vector<uint8_t> ContainerBytes() const;

private:
    void AppendTo(ByteRecord& out) const;

    const char* type_ = "sean";
    uint32_t id_ = 1;
    std::vector<uint8_t> data_;
    std::list<MovieAtom> children_;
};
