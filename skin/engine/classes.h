// The classes that the libraries of the skin make for each other. Elements and controls have tags for names.
#pragma once

#include "outside/zelbase/zelbase.h"

// Of the engine.
constexpr uint32_t kClassSurfaceRoot = 100;
constexpr uint32_t kClassLayoutFile = 109;
constexpr uint32_t kClassTimerClient = 122;
constexpr uint32_t kClassTimer = 123;
constexpr uint32_t kClassNode = 124;
constexpr uint32_t kClassSettings = 256;
constexpr uint32_t kClassFloatValue = 258;
constexpr uint32_t kClassTimerWindow = 259;
constexpr uint32_t kClassElement = Tag("elem");
constexpr uint32_t kClassContainer = Tag("cata");
constexpr uint32_t kClassOverlayCell = Tag("ocat");
constexpr uint32_t kClassSpacer = Tag("spac");
constexpr uint32_t kClassFocusGroup = Tag("focg");
constexpr uint32_t kClassAnimation = Tag("anmt");
constexpr uint32_t kClassKeyframeAnimation = Tag("pamt");
constexpr uint32_t kClassElementSet = Tag("fset");
constexpr uint32_t kClassStateSet = Tag("stet");

// Of the surfaces.
constexpr uint32_t kClassSurface = 113;
constexpr uint32_t kClassFileStream = 114;
constexpr uint32_t kClassResourceSet = 120;

// Of the skin images.
constexpr uint32_t kClassCanvas = 102;
constexpr uint32_t kClassPaintList = 103;
constexpr uint32_t kClassImage = 104;
constexpr uint32_t kClassPixelImage = 105;
constexpr uint32_t kClassNineGridImage = 106;
constexpr uint32_t kClassSolidImage = 107;
constexpr uint32_t kClassMemoryImage = 108;
constexpr uint32_t kClassFont = 112;
constexpr uint32_t kClassScaledImage = 115;
constexpr uint32_t kClassImageSet = 116;
constexpr uint32_t kClassPatternImage = 117;
constexpr uint32_t kClassTextBlock = 118;
constexpr uint32_t kClassString = 119;
constexpr uint32_t kClassPixelBuffer = 121;

// Of the menus, which the engine treats apart.
constexpr uint32_t kClassMenuBar = Tag("meba");
constexpr uint32_t kClassMenuCell = Tag("mece");
// The program's panel: changes inside it don't reach the tree around it.
constexpr uint32_t kClassCallbackPanel = Tag("plcb");
// Gets notifications before the parents do, when somebody registers it.
constexpr uint32_t kClassEventHook = Tag("macr");
