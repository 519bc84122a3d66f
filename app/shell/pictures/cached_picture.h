// A picture with a file in the cache, which goes when this does.
#pragma once

#include "app/decoding/upright_bitmap.h"
#include "outside/zelbase/zelbase.h"

#include <string>

class CachedPicture {
public:
    CachedPicture() = default;
    // Both write the file. When that fails, they tell the user, and this is empty.
    explicit CachedPicture(HeapDib dib);
    explicit CachedPicture(ZelObject picture, const char16_t* name = u"Result.BMP");
    CachedPicture(CachedPicture&& other) noexcept { *this = std::move(other); }
    CachedPicture& operator=(CachedPicture&& other) noexcept;
    ~CachedPicture();

    explicit operator bool() const { return !path_.empty(); }
    // The first time it may be the picture that was given: nobody else changes that afterwards. Null after a
    // failure, of which the user knows.
    ObjectRef Load();
    // The next Load reads the file.
    void KeepOnlyFile() { picture_.Reset(); }

private:
    void EmptyUnless(bool isWritten);

    std::u16string path_;
    ObjectRef picture_;
};
