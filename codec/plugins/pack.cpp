// What the plug file exports: one set of names for each format, numbered from the second on.
#include "codec/plugins/pack.h"

#include "codec/format_plug.h"

// Makes the two exported functions of one format. An empty number pastes to nothing, so the first
// set gets the bare names GetPlugStruct and GetPlugInfo, and number 3 gives GetPlugStruct3 and
// GetPlugInfo3. The braces of the capabilities do not shield their commas from the preprocessor,
// so the fields after the factory must travel as __VA_ARGS__, which puts the commas back. Their
// order is that of PlugInfo behind its size and the 1. Two sets share kFormatLmd, so there the
// format flag alone does not tell which factory is meant.
#define FORMAT_SET(number, factory, ...)                                                                     \
    EXPORTED_C PlugInstance* GetPlugStruct##number(ZelIOStream* stream, int32_t mode, int32_t format) {      \
        return factory(stream, mode, format);                                                                \
    }                                                                                                        \
    EXPORTED_C int32_t GetPlugInfo##number(PlugInfo* info) {                                                 \
        static constexpr PlugInfo kInfo = {sizeof(PlugInfo), 1, __VA_ARGS__};                                \
        return CopyPlugInfo(kInfo, info);                                                                    \
    }

// The format, its flag, whether it reads and writes, its capabilities, description and extensions.
FORMAT_SET(, GetPngPlug, kFormatPng, 1, 1, 1, {0, 0, 0, 0}, u"PNG(*.PNG)", u"*.PNG")
FORMAT_SET(1, GetGifPlug, kFormatGif, 1, 1, 1, {1, 0, 1, 1}, u"Gif(*.GIF)", u"*.GIF")
FORMAT_SET(2, GetLmdPlug, kFormatLmd, 1, 1, 1, {1, 1, 2, 2}, u"LMD(*.LMD)", u"*.LMD")
FORMAT_SET(3, GetLmd1Plug, kFormatLmd, 0, 1, 0, {0, 0, 0, 0}, u"Lmd Version 1.0(*.LMD)", u"*.LMD")
FORMAT_SET(4, GetMetafilePlug, kFormatMetafile, 0, 1, 0, {0, 1, 1, 1}, u"EMF WMF(*.EMF;*.WMF)",
           u"*.EMF;*.WMF")
FORMAT_SET(5, GetEpsPlug, kFormatEps, 0, 0, 1, {0, 0, 0, 0}, u"Photoshop EPS(*.EPS)", u"*.EPS")
FORMAT_SET(6, GetPcxPlug, kFormatPcx, 0, 1, 1, {1, 1, 1, 1}, u"PCX(*.PCX)", u"*.PCX")
FORMAT_SET(7, GetTgaPlug, kFormatTga, 0, 1, 1, {1, 1, 0, 0}, u"Targa(*.TGA)", u"*.TGA")
