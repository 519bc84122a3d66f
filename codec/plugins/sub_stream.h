// Private: a file inside a file: a stream whose first byte is some byte of another stream.
#pragma once

#include "codec/codec.h"

struct SubStream : ZelIOStream {
    // The parent must outlive it; others may move the parent's position.
    SubStream(ZelIOStream* parent, int64_t start);

    ZelIOStream* parent;
    int64_t start;
    int64_t position; // of the parent
};
