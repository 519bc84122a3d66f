// Private: the rows of a TIFF picture, whatever its layout: strips or tiles, samples together or in planes.
#pragma once

#include "codec/io/cmyk_rows.h"
#include "codec/tiff/tiff_library.h"

#include <vector>

class TiffRows {
public:
    // Raises when the picture can't be read, or is larger than the file can hold.
    TiffRows(TiffFile& file, int64_t fileSize);
    ~TiffRows();
    TiffRows(const TiffRows&) = delete;
    TiffRows& operator=(const TiffRows&) = delete;

    // Fills in what the rows will be.
    void Describe(ImageInfo& info) const;
    bool HasAlpha() const { return alpha_ >= 0; }
    bool IsConvertedInk() const { return form_ == Form::ink; }

    // The next rows, each further one `step` bytes on; a second plane holds alpha, in samples of the same
    // size, unless pixels have 32 bits. Answers how many could be decoded.
    int Read(int count, uint8_t* const* planes, int32_t step);

private:
    enum class Form {
        indexes, // a palette's, or black and white
        grey8,   // also fewer bits
        grey16,
        color8, // with or without alpha
        color16,
        ink,      // cyan, magenta, yellow, key
        converted // by libtiff itself
    };
    bool HasAlphaPlane() const { return HasAlpha() && form_ != Form::color8; }
    void ReadLayout();
    Form ChooseForm() const;
    void ReadPalette();
    void CheckSize(double bytes, int64_t allowed) const;
    std::vector<uint8_t> MakeBuffer(int64_t bytes) const;
    void PrepareBuffers();
    int CopyRows(int count, uint8_t* row, int32_t step);
    bool LoadRow();
    bool LoadTiles();
    bool LoadPlanes();
    void ConvertRow(uint8_t* row, uint8_t* alphaRow);
    void UnpackBits(uint8_t* row) const;
    void ConvertInks(uint8_t* row);
    void CopyConverted(uint8_t* row) const;

    // Sample s of the current row: pixel 0, and further ones sampleStep_ bytes apart.
    const uint8_t* Sample(int s) const;

    TiffFile& file_;
    const int64_t fileSize_;
    int width_ = 0, height_ = 0;
    int samples_ = 1, bits_ = 1;
    int photometric_ = 0, compression_ = 1;
    int alpha_ = -1;          // the sample, when there is one
    bool multiplied_ = false; // colours are already weighted by alpha
    bool planes_ = false, tiled_ = false;
    Form form_ = Form::indexes;
    bool inverted_ = false; // 0 is white
    bool asStored_ = false; // but for the order of colours, rows are what libtiff decodes
    bool canCopy_ = false;  // and not even packed
    std::vector<PaletteColor> palette_;

    int row_ = 0; // the next one
    // Rows that were decoded together: a row of tiles, strips of all planes, or a single row.
    std::vector<uint8_t> band_;
    std::vector<uint8_t> tile_;
    size_t bandRowBytes_ = 0, planeBytes_ = 0;
    size_t sampleStep_ = 0;
    int bandRows_ = 1;
    std::vector<uint8_t> inks_;
    std::unique_ptr<CmykConverter> inkConverter_;

    struct Converter;
    std::unique_ptr<Converter> converter_;
};
