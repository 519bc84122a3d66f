// The texts that the program asks for by number, in the user's language: resources/layouts/stringRes.layout.
#pragma once

#include "outside/zelbase/zelbase.h"

#include <string>
#include <string_view>

enum StringId : int {
    kStringProductName = 1,
    kStringRestore = 2,
    kStringMaximize = 3,
    kStringNoMemory = 4,
    kStringFolderNotWritable = 5,
    kStringAlreadyInAlbum = 6,
    kStringStitchFailed = 7,
    kStringSupportedPictures = 11,
    kStringUnreadablePicture = 12,
    kStringSizesDiffer = 14,
    kStringPicturesChosen = 15, // %d
    kStringReady = 17,
    kStringCircleNeedsSix = 19,
    kStringPicturesInPanorama = 20, // %d
    kStringPathTooLong = 22,
    kStringPanorama = 25,
    kStringCentimeters = 31,
    kStringPictureMissing = 32,
    kStringDiskIsSilent = 33,
    kStringFolderNotOpened = 34,
    kStringInches = 35,
    kStringLoading = 36,
    kStringStitching = 37,
    kStringSaving = 38,
    kStringPrinting = 39,
    kStringSeconds = 40,
    kStringPictureChanged = 41,
    kStringMillimeters = 60,
    kStringAutomatic = 81,
    kStringManual = 82,
    kStringOpenablePictures = 156,
    kStringTipName = 157,
    kStringTipMaker = 158,
    kStringTipCamera = 159,
    kStringTipAperture = 160,
    kStringTipExposure = 161,
    kStringTipWhiteBalance = 162,
    kStringTipIso = 163,
    kStringTipTaken = 164,
    kStringTipFileDate = 165,
    kStringTipFocalLength = 166,
    kStringTipSize = 167, // %s
    kStringSaveChanges = 168,
    kStringStraightening = 177,
    kStringNoPrinter = 178,
    kStringPrinterGone = 179,
    kStringPrintFailed = 180,
    kStringPictureTooSmall = 181,
    kStringCacheNotWritten = 182,
    kStringFileGone = 183,
    kStringOpenTitle = 184,
    kStringAddTitle = 185,
    kStringLookAround = 190,
    kStringBackToWholePicture = 191,
    kStringSize = 192,
    kStringFull = 193,
    kStringPaperGone = 196,
    kStringOrdering = 198,
    kStringRotateFileGone = 199,
    kStringRotateFolderNotWritable = 200,
    kStringRotateWrongKind = 202,
    kStringRotateFailed = 204, // %s
    kStringRotateReadOnly = 208,
    kStringWholePicture = 209,
    kStringActualSize = 210,
    kStringLeaveFrame = 212,
    kStringPlaceholderText = 213,
    kStringDefaultFont = 214,
    kStringGridNeedsFourToSixteen = 216,
    kStringGridWrongCount = 217,
    kStringGridFull = 218,
    kStringGridHasGaps = 219,
    kStringTextTooLong = 220, // %d
    kStringMarksOnOneLine = 221,
    kStringCaptionYear = 222, // %d
    kStringCaptionRights = 223,
    kStringCaptionEnd = 224,
    kStringTextTooLarge = 225,
    kStringCannotOpen = 226,
    kStringPointRefused = 227,
    kStringPositionDoesNotFit = 228,
    kStringTooManyPoints = 229,
    kStringDiscardCorrections = 231,
    kStringSeamsTakeEdits = 232,
    kStringPrintSent = 233,
    kStringSaved = 234, // %s
    kStringNoDetail = 235,
    kStringNoBrowser = 236,
    kStringBack = 237,
    kStringFindingPrinters = 238,
    kStringHandOverFailed = 239,
    kStringUpdating = 240,
    kStringSeamNotMoved = 241,
    kStringNoArrangement = 260,
    kStringDoubtfulPair = 261, // two %s
    kStringPictureKinds = 270,
    kStringBadName = 273,
    kStringFileExists = 275, // %s
    kStringQualities = 277,
    kStringAllKinds = 278,
    kStringNameMissing = 279,
    kStringNeedsTwo = 290,
    kStringRowNeedsTwo = 291,
    kStringColumnNeedsTwo = 292,
    kStringSaveFailed = 300,
    kStringPanoramaTooLarge = 301,
    kStringSaveDiskIsSilent = 302,
    kStringWaitingForDisk = 303,
    kStringClosesWhenDone = 304,
    kStringNoPrintService = 305,
};

// Reads the table out of an opened layout file. A second call does nothing.
void LoadStringTable(ZelObject layoutFile);
void ReleaseStringTable();

// Empty when the table or the text is missing. Any thread may ask while the table is loaded.
std::u16string GetSkinString(int id);

// The two letters of the interface's language.
std::u16string GetCurrentLanguageCode();

// Whether an extension, with its dot, is that of a picture to stitch, or of one that File, Open takes.
bool IsSupportedPictureExtension(std::u16string_view extension);
bool IsOpenablePictureExtension(std::u16string_view extension);
