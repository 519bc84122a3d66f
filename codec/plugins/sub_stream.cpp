/*
 * Lets a part of one stream be used as a stream of its own. The constructor fills in the three
 * functions; read and write go through MoveBytes, which first brings the parent to position, as
 * others may have moved it. Seek changes position and asks the parent only for its end, which is
 * also the end of this stream.
 */
#include "codec/plugins/sub_stream.h"

namespace {

template <class Move>
uint32_t MoveBytes(ZelIOStream* self, Move move) {
    auto& sub = *static_cast<SubStream*>(self);
    if (sub.parent->seek(sub.parent, sub.position, 0) != sub.position)
        return 0;
    const uint32_t moved = move(sub.parent);
    // Counts what was really moved, so after a short read position is right behind it.
    sub.position += moved;
    return moved;
}

} // namespace

SubStream::SubStream(ZelIOStream* parent, int64_t start)
    : ZelIOStream{}, parent(parent), start(start), position(start) {
    read = [](ZelIOStream* self, void* to, uint32_t count) {
        return MoveBytes(self, [&](ZelIOStream* stream) { return stream->read(stream, to, count); });
    };
    write = [](ZelIOStream* self, const void* from, uint32_t count) {
        return MoveBytes(self, [&](ZelIOStream* stream) { return stream->write(stream, from, count); });
    };
    seek = [](ZelIOStream* self, int64_t offset, int32_t origin) {
        auto& sub = *static_cast<SubStream*>(self);
        const int64_t from = origin == 0   ? sub.start
                             : origin == 1 ? sub.position
                                           : sub.parent->seek(sub.parent, 0, 2);
        // Tested before position changes, so a refused seek leaves it as it was. With start at
        // 100, offset 20 from the beginning sets position 120 and returns 20.
        if (from + offset < sub.start)
            return int64_t{-1};
        sub.position = from + offset;
        return sub.position - sub.start;
    };
}
