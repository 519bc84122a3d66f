/*
 * Builds a tree of atoms and writes it depth first, each atom's header and data before its
 * children.
 */
#include "platform/formats/atom_containers.h"

MovieAtom& MovieAtom::Insert(const char* type, uint32_t id, const ByteRecord& data) {
    uint32_t highestId = 0;
    for (const MovieAtom& child : children_) {
        if (std::strcmp(child.type_, type) == 0)
            highestId = std::max(highestId, child.id_);
    }
    MovieAtom& child = children_.emplace_back();
    child.type_ = type;
    // Ids are counted for each type: after ids 1 and 5 of one type, the next free is 6.
    child.id_ = id == kNextFreeId ? highestId + 1 : id;
    child.data_ = data.Get();
    return child;
}

std::vector<uint8_t> MovieAtom::ContainerBytes() const {
    constexpr size_t kContainerHeaderBytes = 12;
    ByteRecord out = MovieRecord().Zeros(kContainerHeaderBytes);
    AppendTo(out);
    return out.Get();
}

void MovieAtom::AppendTo(ByteRecord& out) const {
    const size_t start = out.Size();
    out.U32(0).Text(type_).U32(id_).U16(0).U16(children_.size()).U32(0).Bytes(data_);
    for (const MovieAtom& child : children_)
        child.AppendTo(out);
    // Known only now, since it covers header, data and all descendants.
    out.SetU32(start, out.Size() - start);
}
