// Private: the object through which everything reads a layout file: its tree of elements and, by number, its
// texts, fonts and pictures.
#pragma once

#include "skin/engine/reading/open_layout.h"

struct LayoutFile : ZelClass<LayoutFile, kClassLayoutFile> {
    SourceRef source;
    std::unique_ptr<MarkupReader> reader;
    ObjectRef root;

    LayoutFile() = default;
    LayoutFile(const LayoutFile&) = delete;

    Word Handle(const Call& call);

private:
    OpenLayout* File() const { return static_cast<OpenLayout*>(source.Get()); }
    Word HandleResource(const Call& call, OpenLayout& file);
    Word HandleReading(const Call& call, OpenLayout& file);
    bool StartReading();
    Word LoadProperties(ZelObject object);
    Word LoadRoot();
    bool ApplyScript(ZelObject tree, int32_t script, int32_t id);
    ZelObject OpenBeside(std::u16string_view name);
    Word GetFontIds(int32_t most, int32_t* out);
};
