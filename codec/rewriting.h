// Reading delivers one picture in colours or greys. Whoever means to write that over its file asks here first
// whether the file holds more.
#pragma once

#include "codec/codec.h"

#include <string>

enum RewriteLoss : int32_t {
    kRewriteKeepsAll = 0, // also said of files that are neither JPEG, TIFF nor GIF
    // Further pages, layers, transparency, the values of inks or Lab colours, or what stands behind a
    // photograph in its file: a film, another photograph, a gain map.
    kRewriteLosesContent,
    kRewriteHidesDamage, // the file is cut off, perhaps because it is still being copied
};

EXPORTED_C RewriteLoss zelGetRewriteLoss(const char16_t* path);
// Whether it is a JPEG, BMP, TGA or PCX file that ends within its picture; reading fills the rest with grey
// or black. Of whole files only those of run lengths are decoded for the answer.
EXPORTED_C bool zelIsCutOff(const char16_t* path);

// The XMP text of a picture (kItemXmp) whose pixels were turned otherwise than by the LL functions: named
// faces stay where they are seen.
EXPORTED std::string TurnXmp(std::string xmp, JpegTransform transform);
