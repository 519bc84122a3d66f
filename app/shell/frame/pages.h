// The pages of the main window. app/pages.cpp makes them, and what they share.
#pragma once

#include "app/shell/frame/page.h"

#include <iterator>
#include <memory>

class CStitchBridge;
class CResultDoc;

enum PageSlot : int {
    kPageStep1,
    kPageAlbum,
    kPageAlbumVertical,
    kPageResult,
    kPageResultVertical,
    kPageFrame,
    kPageFrameVertical,
    kPagePrint,
    kPageTileAlbum,
    kPageFineTune,
    kPageFineTuneVertical,
    kPageAdjust,
    kPageAdjustVertical,
    kPageCount
};

constexpr const char16_t* kPageLayouts[] = {
    u"step1.vui",          u"step2.vui",    u"step2_vertical.vui",    u"step3.vui",
    u"step3_vertical.vui", u"frame.vui",    u"frame_vertical.vui",    u"print.vui",
    u"step2_tile.vui",     u"finetune.vui", u"finetune_vertical.vui", u"adjust.vui",
    u"adjust_vertical.vui"};
static_assert(std::size(kPageLayouts) == kPageCount, "a page has no layout here, or a layout no page");

std::unique_ptr<CSubLayoutBase> MakePage(Panorama& panorama, ZelObject parent, PageSlot slot);
std::shared_ptr<CStitchBridge> MakeStitchBridge();
std::shared_ptr<CResultDoc> MakeResultDoc();
