// How the parts look that the desktop's toolkit draws: edit boxes, trees and the common dialogs. They wear
// the dark colours and the font of the skin around them.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Red in the low byte.
constexpr COLORREF kNativePanel = 0x292929; // behind dialogs and trees
constexpr COLORREF kNativeField = 0x191919; // behind what is typed
constexpr COLORREF kNativeRaised = 0x383838;
constexpr COLORREF kNativeHover = 0x464646; // behind what is chosen
constexpr COLORREF kNativeLine = 0x3F3F3F;
constexpr COLORREF kNativeEdge = 0x858585;
constexpr COLORREF kNativeText = 0xEDEDED;
constexpr COLORREF kNativeSoftText = 0xBDBDBD;
constexpr COLORREF kNativeDisabledText = 0x9A9A9A;
constexpr COLORREF kNativeLink = 0x709EFF;

constexpr char16_t kNativeFontFamily[] = u"Inter";

// The display scale, by which their font and measures grow. The skin engine passes its own on.
EXPORTED_C void SetNativeScale(double scale);
// A length at scale 1, in pixels.
EXPORTED_C int ScaledForNative(int length);

// Private to the platform: dresses the toolkit. To be called before a widget is made that draws itself.
void WearNativeLook();
