// Saving to a disk that may fall silent at any time, as one on another machine does. The files are written to
// a near disk, and a thread that can be left brings them to their place.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

// `write` puts its files into the folder of the path that it gets, which has the name of this one; it tells
// the user itself when it fails. They take `mostBytes` at most: without room for them nearby it gets this
// path.
bool WriteByWayOfNearDisk(const std::u16string& path, uint64_t mostBytes,
                          const std::function<bool(const std::u16string& path)>& write);
