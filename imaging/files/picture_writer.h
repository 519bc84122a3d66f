// Private: rows of layers and of pictures as they are seen, on their way into a file.
#pragma once

#include "imaging/document/picture.h"
#include "imaging/files/picture_files.h"

// The file being written.
struct FileTarget {
    ZelIOImage* image;
    const ImageCreateInfo& info;
    WriteLayout layout;
};

// These raise the export's codes.
void WriteLayer(const FileTarget& target, CLayer& layer, const FileProgress& progress);
void WriteSeenPicture(const FileTarget& target, CPicture& picture, const FileProgress& progress);

// The pixels of one layer as a picture of its own.
void WriteLonelyLayer(const FileTarget& target, CLayer& layer);
