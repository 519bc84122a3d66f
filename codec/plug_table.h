// Private: the formats that can be asked: those built in, then those of plug files.
#pragma once

#include "codec/codec.h"

#include <memory>
#include <mutex>
#include <string>
#include <vector>

struct PlugTable {
    struct Entry {
        GetPlugStructFunction getPlug;
        GetPlugInfoFunction getInfo;
        AssignProcCtrlFunction assignControl;
    };

    // Plug files are loaded when the first entry behind the built-in ones is asked for: the picture of one
    // call is often a JPEG. Several threads may ask at a time.
    explicit PlugTable(std::u16string folder = {});
    PlugTable(const PlugTable&) = delete;
    PlugTable& operator=(const PlugTable&) = delete;
    ~PlugTable();

    // 0 behind the last one.
    const Entry* At(size_t index);
    void LoadFiles();
    // The entry that lists the extension of the stream's name, or 0.
    const Entry* FindByExtension(ZelIOStream* stream);

private:
    size_t LoadListedFiles(const std::u16string& programFolder);
    size_t ScanFolder(const std::u16string& folder);
    size_t LoadFile(const std::u16string& path);

    std::u16string folder_;
    std::once_flag filesLoaded_;
    std::vector<Entry> fromFiles_;
    std::vector<struct ZelLoadedUnit*> units_;
};
