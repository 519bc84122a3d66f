// The classes of the tools, whose parent is kClassTool. Their parameters stand in the header of their family.
// Part of tools/tools.h.
#pragma once

#include <cstdint>

// Gives the tools the numbers by which they are registered, made and chosen; the text tool also
// hands its own to PictureEdit::Record. Each value may stand here only once, since the number
// alone tells the classes apart. Hosts compile these values in, so a changed one would make a host
// built earlier ask for the wrong class.
constexpr uint32_t kClassMarqueeSelectTool = 520;
constexpr uint32_t kClassPaintBrushTool = 521;
constexpr uint32_t kClassSpotRepairTool = 523;
constexpr uint32_t kClassMergeLayersTool = 524;
constexpr uint32_t kClassWandSelectTool = 525;
constexpr uint32_t kClassTextTool = 526;
constexpr uint32_t kClassPolygonLassoTool = 527;
constexpr uint32_t kClassRedEyeBrushTool = 528;
constexpr uint32_t kClassCloneStampTool = 529;
constexpr uint32_t kClassRedEyeMaskBrushTool = 530;
constexpr uint32_t kClassLassoTool = 531;
constexpr uint32_t kClassLineTool = 532;
constexpr uint32_t kClassGradientTool = 533;
constexpr uint32_t kClassSoftBrushTool = 534;
constexpr uint32_t kClassEraserTool = 535;
constexpr uint32_t kClassRedEyePointTool = 536;
// The values are written out one by one, so the gaps at 522 and 537 do not shift the ones after
// them.
constexpr uint32_t kClassBlurBrushTool = 538;
constexpr uint32_t kClassColorBrushTool = 539;
constexpr uint32_t kClassHealingBrushTool = 540;
constexpr uint32_t kClassSmudgeTool = 541;
constexpr uint32_t kClassElementMoveTool = 542;
constexpr uint32_t kClassShapeSelectTool = 543;
constexpr uint32_t kClassPencilTool = 544;
constexpr uint32_t kClassAirbrushTool = 545;
constexpr uint32_t kClassCropTool = 546;
constexpr uint32_t kClassStampFillTool = 547;
constexpr uint32_t kClassColorPickerTool = 548;
constexpr uint32_t kClassFillTool = 549;
constexpr uint32_t kClassPatternFillTool = 550;
