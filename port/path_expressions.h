// Private: where a path lies below a base: shared by references and expressions.
#pragma once

#include "port/port.h"

#include <optional>
#include <string>

// What follows the base's path and its separator, when the reference lies at or under the base, or without a
// base under the key's folder; empty at the base itself.
std::optional<std::u16string> PathBelow(const ZelFSRef* reference, const PathKey* key, const ZelFSRef* base);
