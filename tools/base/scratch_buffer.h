// Private: the working memory of operations that go through a layer in bands. Each thread has its own.
#pragma once

#include <cstdint>
#include <span>

namespace tools {

// The same memory until it is released or the thread ends: 16 MiB, or as much of that as can be had. Empty
// when that is less than 64 KiB.
std::span<uint8_t> GetScratchBuffer();
void ReleaseScratchBuffer();

} // namespace tools
