// RAW development: an opened picture, four sets of development parameters for it, and the host's callbacks.
//
// A picture is a file (IspQueryImageInfo, IspQueryImageData) or the host's own pixels (ispSetBGR24Image and
// its kin). It is developed into 8 or 16 bits as a whole, as a view, as a rectangle or as a thumbnail; after
// a change, only the stages behind it run again.
//
// Which files it opens: DNG only. That is a 2 x 2 Bayer mosaic or three colours a pixel, of 8 to 16 bits,
// uncompressed or as lossless JPEG; three colours also as baseline lossy JPEG. Every other camera format
// (CR2, NEF, ARW and the like) gives kIspUnsupportedFile, and so does a DNG with other compression,
// floating-point samples, separate planes, one or four colours, another mosaic or pixels that are not square.
// A file's lens corrections, forward matrices, profile tables and curves are ignored.
//
// The host calls ispStartSDK first and ispFinishSDK last. ispSetParamDefault gives an opened picture its
// parameters; every other ispSetParam* and ispGetParam* works on the current one of its four records.
// Results are IspStatus. A setter limits its values to the range named here. A missing picture or pointer,
// an unknown code and a real that is not a number give kIspBadArgument and change nothing.
//
// Nothing locks: one picture serves one call at a time, and start, finish and the process-wide switches are
// called from one thread while nothing is developed.
//
// Rectangles are given as left, right, top, bottom, in pixels of the full upright picture; right and bottom
// lie outside.
#pragma once

#include "platform/export.h"
#include "raw/records.h"

#include <cstddef>

// ---- The library and the picture

// Counted: the last finish releases the look-up tables.
EXPORTED_C int32_t ispStartSDK();
EXPORTED_C int32_t ispFinishSDK();

// Opens a file in memory; the bytes must stay until the picture and its clones are disposed of. What the info
// held is overwritten, not released, and a failure leaves it zeroed. kIspDamagedFile tells of all damage but
// that inside compressed data.
EXPORTED_C int32_t IspQueryImageInfo(const void* data, size_t size, RawImageInfo* info);
// The status that IspQueryImageInfo would give.
EXPORTED_C int32_t IspQueryIsRaw(const void* data, size_t size);
// Decodes the samples, once. After a failure or an abort it may be called again.
EXPORTED_C int32_t IspQueryImageData(RawImageInfo* info);

// Thumbnails of an opened file, decoded or not: upright, with the camera's own values, as the info's
// thumbnail. The picture and its records stay as they are. A size goes in, and the size made comes out.
// Developed; the longer side is 160 to 319, whatever is wanted.
EXPORTED_C int32_t IspQueryThumbnail(RawImageInfo* info, uint8_t** picture, int32_t* width, int32_t* height);
// Developed more roughly; a mosaic at least 1,280 wide gives 640 along the sensor's rows, the others as
// above.
EXPORTED_C int32_t IspQueryThumbnailFromRaw(RawImageInfo* info, uint8_t** picture, int32_t* width,
                                            int32_t* height);
// The file's largest JPEG preview, halved up to three times while it covers the wanted size (0: not at all).
// Without one that can be read, a small developed one.
EXPORTED_C int32_t IspQueryEmbedThumbnail(RawImageInfo* info, uint8_t** picture, int32_t* width,
                                          int32_t* height);
// The same, scaled to fit into the wanted size.
EXPORTED_C int32_t IspQueryAccurateThumbnail(RawImageInfo* info, uint8_t** picture, int32_t* width,
                                             int32_t* height);

// Releases all that the picture owns and zeroes the info.
EXPORTED_C int32_t ispDisposeRawImage(RawImageInfo* info);
// Releases the buffers, lists and Delight values of one record; its other parameters stay.
EXPORTED_C int32_t ispFreeImageBufferByParam(RawImageInfo* info, int32_t index);
// A second picture that shares nothing with the first. It has neither its parameters nor its progress and
// abort callbacks: call ispSetParamDefault. What `copy` held is overwritten, not released.
EXPORTED_C int32_t ispCloneRawImageInfo(RawImageInfo* copy, const RawImageInfo* source);

// ---- The host's own pictures: blue, green, red in ProPhoto with gamma 1.8, each side 1..65535. The first
// call takes a zeroed info and gives it a context; later ones must name the same size and replace the pixels.
// Strides are bytes from row to row; with `topDown` 0 the bottom row is first. The pixels are copied.

// Rows are padded to 4 bytes.
EXPORTED_C int32_t ispSetBGR24Image(RawImageInfo* info, const uint8_t* pixels, int32_t width, int32_t height,
                                    int32_t topDown);
// Another size than the picture's changes nothing, and is no failure.
EXPORTED_C int32_t ispUpdateBGR24Image(RawImageInfo* info, const uint8_t* pixels, int32_t width,
                                       int32_t height, int32_t stride, int32_t topDown);
EXPORTED_C int32_t ispSetTiff48Image(RawImageInfo* info, const uint16_t* pixels, int32_t width,
                                     int32_t height, int32_t stride, int32_t topDown);
// A part of a picture of width x height, with its top left pixel at x, y. It goes through the work-space hook
// when a development first needs it.
EXPORTED_C int32_t ispSetBGR24SubImage(RawImageInfo* info, const uint8_t* pixels, int32_t width,
                                       int32_t height, int32_t x, int32_t y, int32_t subWidth,
                                       int32_t subHeight, int32_t subStride, int32_t topDown);
// `stride` is not read.
EXPORTED_C int32_t ispSetTiff48SubImage(RawImageInfo* info, const uint16_t* pixels, int32_t width,
                                        int32_t height, int32_t stride, int32_t x, int32_t y,
                                        int32_t subWidth, int32_t subHeight, int32_t subStride,
                                        int32_t topDown);

// ---- Development. 8-bit pictures are laid out as RawImageInfo says, and belong to the library. After an
// abort or a lack of memory the same call may be made again.

// Finishes the full image, once. Every development does what it needs of this by itself.
EXPORTED_C int32_t ispProcessingDemosaicking(RawImageInfo* info);

// A reduced view comes as it is. At full size, the crop is developed, or the view's region while no crop and
// no size are asked for; then it is scaled, turned and flipped. From 1,572,864 pixels on, and for each of
// those steps, that is done in tiles, with progress for each. The first takes record 0 and leaves its picture
// in the info's outputImage.
EXPORTED_C int32_t ispConvertImage(RawImageInfo* info);
EXPORTED_C int32_t ispConvertImageByParam(RawImageInfo* info, int32_t index, uint8_t** picture,
                                          int32_t* width, int32_t* height, int32_t* stride);

// Converts record 0 as ispConvertImage does, and saves it as a JPEG file of the highest quality with the
// shot's EXIF values and a thumbnail. The path is UTF-8. A file that cannot be written gives kIspBadArgument,
// and what was at the path stays.
EXPORTED_C int32_t ispSaveRawImageAsJpg(RawImageInfo* info, const char* path);

// A rectangle at full size, into the host's rows, of which the bottom one comes first; the current record
// stays as it is. Only the part that lies in the picture is written. The second leaves the pixels in the
// working colour space; the third leaves out noise reduction, the input range and picture-style entries.
EXPORTED_C int32_t ispConvertRectImage(RawImageInfo* info, uint8_t* destination, int32_t rowBytes,
                                       int32_t left, int32_t right, int32_t top, int32_t bottom);
EXPORTED_C int32_t ispConvertRectImageW(RawImageInfo* info, uint8_t* destination, int32_t rowBytes,
                                        int32_t left, int32_t right, int32_t top, int32_t bottom);
EXPORTED_C int32_t ispConvertRectImageDefaultParam(RawImageInfo* info, uint8_t* destination, int32_t rowBytes,
                                                   int32_t left, int32_t right, int32_t top, int32_t bottom);

// The crop in 16 bits, scaled and flipped but not turned: blue, green, red, top row first, in rows padded to
// 16 bytes. The first takes record 0 and leaves its picture in the info's tiffImage. A picture lasts until
// the record's next one or until ispFreeTiffImage, which releases those of all records and must precede
// disposal.
EXPORTED_C int32_t ispGetTiffImage(RawImageInfo* info);
EXPORTED_C int32_t ispGetTiffImageByParam(RawImageInfo* info, int32_t index, uint16_t** picture,
                                          int32_t* width, int32_t* height, int32_t* stride);
EXPORTED_C int32_t ispFreeTiffImage(RawImageInfo* info);

// An IspFlip, and a clockwise turn of 0, 90, 180 or 270 degrees, for the output of all records.
EXPORTED_C int32_t ispFlipImage(RawImageInfo* info, int32_t mode);
EXPORTED_C int32_t ispRotateImage(RawImageInfo* info, int32_t degrees);

// The current record's picture, or what ispSetRectRegionThumb has chosen of it, as the info's thumbnail. The
// wanted size goes in, the size made comes out. A histogram is 256 counts, or null. The second leaves the
// pixels in the working colour space.
EXPORTED_C int32_t ispGetRefreshThumbImage(RawImageInfo* info, uint32_t* lumaHistogram, uint8_t** picture,
                                           int32_t* width, int32_t* height);
EXPORTED_C int32_t ispGetRefreshThumbImageW(RawImageInfo* info, uint32_t* lumaHistogram, uint8_t** picture,
                                            int32_t* width, int32_t* height);
// Mode 1 is the second of those. The input histogram counts the samples before the tone stages, on a
// logarithmic scale from `low` to `high` EV.
EXPORTED_C int32_t ispGetRefreshThumbImage2(RawImageInfo* info, uint32_t* lumaHistogram, uint8_t** picture,
                                            int32_t* width, int32_t* height, uint32_t* inputHistogram,
                                            int32_t mode, float* low, float* high);

// A file's recipe, and its embedded preview developed by that to cover a box. No file that this library opens
// has a recipe: the first zeroes the record, and both give kIspBadArgument.
EXPORTED_C int32_t IspQueryDPPMapInfo(RawImageInfo* info, DppMapInfo* recipe);
EXPORTED_C int32_t IspQueueDPPThumbnail(RawImageInfo* info, int32_t boxWidth, int32_t boxHeight);

// The 14-bit samples of one pixel at an IspStage of the current record's last view, which must have full
// size.
EXPORTED_C int32_t ispGetImageInfo(RawImageInfo* info, uint16_t* red, uint16_t* green, uint16_t* blue,
                                   int32_t x, int32_t y, int32_t stage);
// A pixel as the last development shows it, by its place in the upright picture. The two are the same. After
// a conversion in tiles with the exposure warning on, one whose red or blue is 255 is read from the whole
// picture's refreshed thumbnail, if that was made since: the host may have painted its warning over the
// result.
EXPORTED_C int32_t ispGetImageInfoByCoordinate(RawImageInfo* info, int32_t x, int32_t y, uint8_t* red,
                                               uint8_t* green, uint8_t* blue);
EXPORTED_C int32_t ispGetImageInfoByCoordinateW(RawImageInfo* info, int32_t x, int32_t y, uint8_t* red,
                                                uint8_t* green, uint8_t* blue);

// While either is on, conversions mark lost shadows (1) and highlights (2) in the info's exposureWarningMap.
EXPORTED_C int32_t ispSetParamExposureWarning(RawImageInfo* info, uint8_t shadow, uint8_t highlight);

// ---- The four records. An index other than 0, 1 and 2 means record 3.

EXPORTED_C int32_t ispSetParamCurrentIndex(RawImageInfo* info, int32_t index);
EXPORTED_C int32_t ispGetParamCurrentIndex(RawImageInfo* info, int32_t* index);
// Applies what is known of the camera, then the defaults of all records. A second call does not take back
// rotation, perspective, deblooming, fill light, Delight, the unsharp mask, the recipe's hue and saturation,
// the third noise level, the automatic switches, spots or graduated filters.
EXPORTED_C int32_t ispSetParamDefault(RawImageInfo* info);
EXPORTED_C int32_t ispSetParamDefaultForIndex(RawImageInfo* info, int32_t index);
// The source needs its defaults first. A failure leaves the destination as it was.
EXPORTED_C int32_t ispCloneParamInfo(RawImageInfo* info, int32_t sourceIndex, int32_t destinationIndex);
// To be called before the first development: it marks nothing as changed.
EXPORTED_C int32_t ispSetCameraCorrectParam(RawImageInfo* info, const CameraCorrectParam* bases);

// ---- Tone and colour

// The mode is an IspWhiteBalance. Only kIspWbCustom reads the temperature (2000..12000 K) and the tint
// (-150..150). Asked for kIspWbAsShot or kIspWbAutomatic, the getter tells the values in force.
EXPORTED_C int32_t ispSetParamTemperatureTint(RawImageInfo* info, int32_t mode, int32_t temperature,
                                              int32_t tint);
EXPORTED_C int32_t ispGetParamTemperatureTint(RawImageInfo* info, int32_t mode, int32_t* temperature,
                                              int32_t* tint);

// With `automatic`, a setter leaves the value to the library from now on, and a getter tells what the library
// would choose. `Shadows` is the black point: 5 is neutral, and more is darker.
EXPORTED_C int32_t ispSetParamExposure(RawImageInfo* info, float ev, uint8_t automatic); // -4..4
EXPORTED_C int32_t ispGetParamExposure(RawImageInfo* info, float* ev, uint8_t automatic);
EXPORTED_C int32_t ispSetParamShadows(RawImageInfo* info, int32_t value, uint8_t automatic); // 0..100
EXPORTED_C int32_t ispGetParamShadows(RawImageInfo* info, int32_t* value, uint8_t automatic);
EXPORTED_C int32_t ispSetParamBrightness(RawImageInfo* info, int32_t value, uint8_t automatic); // -100..100
EXPORTED_C int32_t ispGetParamBrightness(RawImageInfo* info, int32_t* value, uint8_t automatic);
EXPORTED_C int32_t ispSetParamContrast(RawImageInfo* info, int32_t value, uint8_t automatic); // -100..100
EXPORTED_C int32_t ispGetParamContrast(RawImageInfo* info, int32_t* value, uint8_t automatic);

// These work only while ispSetParamIsFilllight is on. The first use analyses the whole picture.
EXPORTED_C int32_t ispSetParamFillLight(RawImageInfo* info, float amount); // -2..2
EXPORTED_C int32_t ispGetParamAutoFillLight(RawImageInfo* info, float* amount);
EXPORTED_C int32_t ispSetParamHighLightAndShadow(RawImageInfo* info, int32_t highlight,
                                                 int32_t shadow); // 0..100

EXPORTED_C int32_t ispSetParamHue(RawImageInfo* info, int32_t degrees); // -180..180
EXPORTED_C int32_t ispGetParamHue(RawImageInfo* info, int32_t* degrees);
EXPORTED_C int32_t ispSetParamSaturation(RawImageInfo* info, int32_t saturation); // -100..100
EXPORTED_C int32_t ispGetParamSaturation(RawImageInfo* info, int32_t* saturation);
// A second hue (-30..30) and saturation (-100..100), as a camera's recipe gives them.
EXPORTED_C int32_t ispSetParamDPPHueSaturation(RawImageInfo* info, int32_t hue, int32_t saturation);
// kIspColorAdjustmentCount values of -100..100: eight hues, eight saturations, eight lightnesses, each for
// red, orange, yellow, green, aqua, blue, purple and magenta.
EXPORTED_C int32_t ispSetParamColorAdjustment(RawImageInfo* info, const int32_t* values);
EXPORTED_C int32_t ispGetParamColorAdjustment(RawImageInfo* info, int32_t* values);
// The finishing tone curve lifts or lowers the middle tones of all channels, of red, of green and of blue,
// each by -100..100. The mode is an IspMonoMix.
EXPORTED_C int32_t ispSetParamMonoMixRGB(RawImageInfo* info, int32_t first, int32_t second, int32_t third,
                                         int32_t fourth, uint8_t mode);

// Black and white 0..255, gamma 0.1..9.99; the channel is an IspChannel.
EXPORTED_C int32_t ispSetParamLevel(RawImageInfo* info, uint16_t black, uint16_t white, float gamma,
                                    int32_t channel);
// Gives a channel the smooth curve through at least two control points (0..255, x rising); ispSetParamCurve
// puts it in force. If both pointers are given, the curve also comes out, at each whole x between the first
// and the last point, as two arrays for ispFreeDiscreteCurve.
EXPORTED_C int32_t ispGenerateBSplineAndSetCurve(RawImageInfo* info, float** xs, float** ys, int32_t* count,
                                                 const float* controlXs, const float* controlYs,
                                                 int32_t controlCount, int32_t channel);
EXPORTED_C int32_t ispFreeDiscreteCurve(float* xs, float* ys);
// Tells that a channel's curve has changed.
EXPORTED_C int32_t ispSetParamCurve(RawImageInfo* info);
// The parametric curve of those values as `count` levels, 0..count - 1. One level alone is refused.
EXPORTED_C int32_t ispGetParamToneCurve(int32_t* levels, int32_t count, const HighlightsShadowsParam* values);
// The input range, 0..255 on a logarithmic scale of 14 stops. An empty one is refused.
EXPORTED_C int32_t ispSetParamLinearAdjust(RawImageInfo* info, int32_t low, int32_t high);
EXPORTED_C int32_t ispSetParamHighlightsShadows(RawImageInfo* info, const HighlightsShadowsParam* values);
// Tone mapping, on while `flags` is not 0. Strength 0..100; the second (10..90) and third value (16..48)
// are only kept.
EXPORTED_C int32_t ispSetParamDelight(RawImageInfo* info, int32_t strength, int32_t second, int32_t third,
                                      int32_t flags);

// Each takes an IspColorSpace.
EXPORTED_C int32_t ispSetParamWorkColorSpace(RawImageInfo* info, int32_t code);
EXPORTED_C int32_t ispSetParamOutputColorSpace(RawImageInfo* info, int32_t code);

// 0 is neutral, 1 to 5 are looks tuned for a few camera models.
EXPORTED_C int32_t ispSetParamColorMode(RawImageInfo* info, int32_t mode);
// kIspCameraProfileCount weights: hue and saturation of the red, the green and the blue primary.
EXPORTED_C int32_t ispSetParamCameraProfile(RawImageInfo* info, const int32_t* weights);
// The style is copied, and holds for all four records.
EXPORTED_C int32_t ispSetPictureStyleMode(RawImageInfo* info, const PictureStyleModeParam* style);

// ---- Values from a rectangle of the corrected picture. One that lies outside it is refused.

// Sets kIspWbCustom with the light that makes the rectangle's mean grey. One that lacks a colour is refused.
EXPORTED_C int32_t ispRegionWhiteBalance(RawImageInfo* info, int32_t left, int32_t right, int32_t top,
                                         int32_t bottom);
// Sets the exposure that brings the mean to middle grey (18 %), as long as the other tone values are neutral.
EXPORTED_C int32_t ispRegionExposure(RawImageInfo* info, int32_t left, int32_t right, int32_t top,
                                     int32_t bottom);
// Eight pictures of the rectangle at the view's scale: the colour adjustment's hue and saturation for its
// main class of colours, each 30 lower, the same or 30 higher. No parameter changes. What `result` held is
// overwritten, not released; ispRegionEasyAdjustFree is due after a failure too.
EXPORTED_C int32_t ispRegionEasyAdjust(RawImageInfo* info, int32_t left, int32_t right, int32_t top,
                                       int32_t bottom, EasyAdjustResult* result);
EXPORTED_C int32_t ispRegionEasyAdjustFree(EasyAdjustResult* result);

// ---- Sharpness and noise. Levels are 0..100.

EXPORTED_C int32_t ispSetParamSharpness(RawImageInfo* info, int32_t sharpness);
EXPORTED_C int32_t ispGetParamSharpness(RawImageInfo* info, int32_t* sharpness);
// These three refine the sharpness, and change nothing while they are 0: the strength adds to it, a higher
// threshold spares more of the faint detail, and the radius (in pixels) replaces the usual one of 1.
EXPORTED_C int32_t ispSetParamUsmStrength(RawImageInfo* info, int32_t strength);
EXPORTED_C int32_t ispSetParamUsmThreshold(RawImageInfo* info, int32_t threshold);
EXPORTED_C int32_t ispSetParamUsmRadius(RawImageInfo* info, float radius); // 0..5

EXPORTED_C int32_t ispSetParamNoise(RawImageInfo* info, int32_t luminance, int32_t chroma);
// The third level has no strength of its own: above 0 it keeps the denoiser on, which then also lifts fine
// detail a little.
EXPORTED_C int32_t ispSetParamLGNoise(RawImageInfo* info, int32_t luminance, int32_t chroma, int32_t third);
EXPORTED_C int32_t ispGetParamNoise(RawImageInfo* info, int32_t* luminance, int32_t* chroma);
// Two levels, luminance and chroma, that include what the camera adds by itself.
EXPORTED_C int32_t ispSetParamAutoDenoise(RawImageInfo* info, const int32_t* levels);
// The two levels that suit the picture. The first call develops it and measures its noise; that becomes the
// picture's noise table and the record's configuration. If nothing can be measured, the levels are 0.
EXPORTED_C int32_t ispGetParamAutoDenoise(RawImageInfo* info, int32_t* levels);
// The method is only kept; ispSetNoiseType chooses the filter.
EXPORTED_C int32_t ispSetNoiseMethods(RawImageInfo* info, int32_t method);
// 0: the default noise configuration; any other: the picture's noise table, as soon as there is one.
EXPORTED_C int32_t ispSetNoiseEstimateMethods(RawImageInfo* info, int32_t method);
// The table is copied. One of another size than kIspNoiseTableSize is ignored, a damaged one refused.
EXPORTED_C int32_t ispSetNoiseEstimateTable(RawImageInfo* info, const void* table, int32_t size);
// The picture's own copy, or null and 0.
EXPORTED_C int32_t ispGetNoiseEstimateTable(RawImageInfo* info, const void** table, int32_t* size);

// ---- Lens and geometry. Amounts are -100..100.

EXPORTED_C int32_t ispSetParamChromRed(RawImageInfo* info, int32_t amount);
EXPORTED_C int32_t ispSetParamChromBlue(RawImageInfo* info, int32_t amount);
EXPORTED_C int32_t ispSetParamVignettingAmount(RawImageInfo* info, int32_t amount);
EXPORTED_C int32_t ispSetParamVignettingMidpoint(RawImageInfo* info, int32_t midpoint); // 0..100
EXPORTED_C int32_t ispSetParamDistortionRate(RawImageInfo* info, int32_t amount);
EXPORTED_C int32_t ispSetParamDistortionCenter(RawImageInfo* info, int32_t amount);
// Takes coloured fringes off the rims of blown highlights.
EXPORTED_C int32_t ispSetParamDeblooming(RawImageInfo* info, uint8_t on);
EXPORTED_C int32_t ispSetParamPersVert(RawImageInfo* info, int32_t amount);
EXPORTED_C int32_t ispSetParamPersHori(RawImageInfo* info, int32_t amount);
EXPORTED_C int32_t ispSetParamRotation(RawImageInfo* info, float degrees); // -180..180
// The crop and the size that a conversion scales it to. They are checked only then.
EXPORTED_C int32_t ispSetParamImageCropResize(RawImageInfo* info, int32_t left, int32_t right, int32_t top,
                                              int32_t bottom, int32_t width, int32_t height);

// ---- Where the corrections move points: first distortion, then perspective, then rotation. With
// ispSetParamRotationExt the corrected picture lies on its canvas. A GeometryParam without a size, or with
// amounts out of range, is refused. The distortion's centre counts as 0.

EXPORTED_C int32_t ispGetCorrdinateAfter(const GeometryParam* geometry, int32_t x, int32_t y, int32_t* afterX,
                                         int32_t* afterY);
EXPORTED_C int32_t ispGetCorrdinateBefore(const GeometryParam* geometry, int32_t* beforeX, int32_t* beforeY,
                                          int32_t x, int32_t y);
// The largest rectangle without an empty border, if no correction is scaled to fill the frame.
EXPORTED_C int32_t ispGetInnerRectByParam(const GeometryParam* geometry, int32_t* left, int32_t* right,
                                          int32_t* top, int32_t* bottom);
// The current record's. While ispSetParamIsScale is on, that is the whole picture.
EXPORTED_C int32_t ispGetInnerRect(RawImageInfo* info, int32_t* left, int32_t* right, int32_t* top,
                                   int32_t* bottom);
EXPORTED_C int32_t ispGetLargeAndInnerSize(const GeometryParam* geometry, int32_t* canvasWidth,
                                           int32_t* canvasHeight, int32_t* innerLeft, int32_t* innerTop,
                                           int32_t* innerWidth, int32_t* innerHeight);
// The next three are about the inner rectangle of distortion and perspective, turned with the picture.
EXPORTED_C int32_t ispIsInImage(const GeometryParam* geometry, int32_t x, int32_t y, int32_t* inside);
// Where the line through two points enters and leaves it; kIspBadArgument if it does not.
EXPORTED_C int32_t ispIntersectImage(const GeometryParam* geometry, int32_t x0, int32_t y0, int32_t x1,
                                     int32_t y1, int32_t* firstX, int32_t* firstY, int32_t* secondX,
                                     int32_t* secondY);
// Its corners: top left, top right, bottom left, bottom right.
EXPORTED_C int32_t ispGetFourPointsCorrdinate(const GeometryParam* geometry, int32_t* xs, int32_t* ys);
// A rectangle after a turn by 0, 90, 180, 270, -90 or -180 degrees. Any other angle writes nothing.
EXPORTED_C int32_t ispRotationRect(int32_t width, int32_t height, int32_t left, int32_t right, int32_t top,
                                   int32_t bottom, int32_t* turnedLeft, int32_t* turnedRight,
                                   int32_t* turnedTop, int32_t* turnedBottom, int32_t degrees);
// The size of the view that was last developed; with ispSetParamRotationExt both sides are its diagonal.
EXPORTED_C int32_t ispGetRealImageSize(RawImageInfo* info, int32_t* width, int32_t* height);

// ---- Retouching and local adjustments. Entries are copied, and applied in their order. A full list, a bad
// index and a removal from an empty list are refused. A removal without an index takes the last entry.

// Up to 49, in place of those that were there. Healing takes time by the cube of the radius in the view: a
// second of one core at 300 pixels, a minute at 1,000. It uses all cores and can be aborted on the way.
EXPORTED_C int32_t ispSetParamSpotPoint(RawImageInfo* info, const SpotPoint* points, int32_t count);
// Removes all of them.
EXPORTED_C int32_t ispSetParamRemoveSpotPoint(RawImageInfo* info);
// Adds one of up to 200. A source that the library chooses comes back in the point.
EXPORTED_C int32_t ispSetParamHealingPoint(RawImageInfo* info, HealingPoint* point);
EXPORTED_C int32_t ispSetParamRemoveHealingPoint(RawImageInfo* info);

// With kIspChoose the eye is looked for near the point in the record's last output, and comes back in the
// point; that output must not be resized or turned by ispRotateImage. Each eye is centred once more, for
// good, when it is first developed at full size. No eye is repaired in a picture with a side above 32,767.
EXPORTED_C int32_t ispSetParamRedEyePoint(RawImageInfo* info, RedEyePoint* point);
EXPORTED_C int32_t ispSetParamRemoveRedEyePoint(RawImageInfo* info);
// Finds up to 40 eyes, and adds none of them. It replaces the info's thumbnail with the picture that it
// searched: one without geometry corrections, at the lowest black point.
EXPORTED_C int32_t ispSetParamAutoRemoveRedEye(RawImageInfo* info, uint32_t* count, RedEyePoint** points);
// Releases those points. The info is not looked at.
EXPORTED_C int32_t ispSetParamRemoveAutoRemoveRedEyePoint(RawImageInfo* info, RedEyePoint* points);

// Up to 200.
EXPORTED_C int32_t ispSetParamPictureStyle(RawImageInfo* info, const PictureStyleEntry* entry);
EXPORTED_C int32_t ispSetParamUpdatePictureStyle(RawImageInfo* info, const PictureStyleEntry* entry,
                                                 int32_t index);
// An index beyond the list means its last entry.
EXPORTED_C int32_t ispSetParamRemovePictureStyle(RawImageInfo* info, int32_t index);

// Up to 20. A stroke that reaches further than 8192 pixels is refused.
EXPORTED_C int32_t ispSetParamLocalAdjustParam(RawImageInfo* info, const LocalAdjustParam* param);
// The sample point stays. `changed`, if given, gets the rectangle around the strokes that were drawn anew; if
// there is none, it gets width, 0, height, 0.
EXPORTED_C int32_t ispSetParamUpdateLocalAdjustParam(RawImageInfo* info, const LocalAdjustParam* param,
                                                     int32_t* changed, int32_t index);
EXPORTED_C int32_t ispSetParamRemoveLocalAdjustParam(RawImageInfo* info);

// Up to 20. While its two points are the same, a new filter does nothing.
EXPORTED_C int32_t ispSetParamGraduatedAdjustParam(RawImageInfo* info, const GraduatedAdjustParam* param);
// `changed`, if given, gets the filter's rectangle. With equal points it gets nothing, and the filter keeps
// its line.
EXPORTED_C int32_t ispSetParamUpdateGraduatedAdjustParam(RawImageInfo* info,
                                                         const GraduatedAdjustParam* param, int32_t* changed,
                                                         int32_t index);
EXPORTED_C int32_t ispSetParamRemoveGraduatedAdjustParam(RawImageInfo* info);

// ---- The view: the picture halved as often as the wanted size allows. Empty rectangles are refused.

// Shows the whole picture. The wanted size goes in, the view's size comes out. Without both pointers the view
// has full size.
EXPORTED_C int32_t ispSetParamViewWindows(RawImageInfo* info, int32_t* width, int32_t* height);
// Makes a region of the corrected picture the view, with the same sizes. Without both pointers it has full
// size. A region has exactly the pixels of the whole view, with this exception: a whole view that is reduced
// or on the rotation canvas is turned last and in 8 bits, a region before noise reduction, sharpening and the
// repair of eyes. Their edges may then differ a little.
EXPORTED_C int32_t ispSetRectRegion(RawImageInfo* info, int32_t left, int32_t right, int32_t top,
                                    int32_t bottom, int32_t* width, int32_t* height);
// How many pixels of the picture lie along one of the view.
EXPORTED_C int32_t ispGetZoomValue(RawImageInfo* info, uint32_t* zoom);
// The sizes of a view for a region; nothing is stored.
EXPORTED_C int32_t ispCalRectRegion(int32_t left, int32_t right, int32_t top, int32_t bottom, int32_t* width,
                                    int32_t* height);
EXPORTED_C int32_t ispSetRectRegionThumb(RawImageInfo* info, int32_t left, int32_t right, int32_t top,
                                         int32_t bottom);
// Shows a crop in the view; its size there comes out if both pointers are given. The whole picture ends it.
EXPORTED_C int32_t ispSetParamShowCrop(RawImageInfo* info, int32_t left, int32_t right, int32_t top,
                                       int32_t bottom, int32_t* width, int32_t* height);

// ---- Switches for the whole process

// A turned picture lies on a larger canvas instead of being cut. Off at first; a picture follows a change at
// its next ispSetParamDefault.
EXPORTED_C int32_t ispSetParamRotationExt(uint8_t on);
// Fill light and the recovery of highlights and shadows are in use. Off at first.
EXPORTED_C int32_t ispSetParamIsFilllight(uint8_t on);
// A turned or straightened picture is scaled to fill its frame. On at first.
EXPORTED_C int32_t ispSetParamIsScale(uint8_t on);
// Three bytes: the three switches above, in that order.
EXPORTED_C int32_t ispSetParamGlobalSetting(const uint8_t* switches);
// A graphics processor may be used. On at first.
EXPORTED_C int32_t ispSetParamEnableCuda(uint8_t on);
// Whether there is one, whatever that switch says. Only tests ever have one: see platform/gpu/cuda.h.
EXPORTED_C int32_t ispGetCudaEnable(int32_t* present);
// The demosaic method of every picture that is not demosaiced yet: 0 is bilinear; 1 to 13 are all the same
// adaptive one. 13 at first.
EXPORTED_C int32_t ispSetParamIntmethod(RawImageInfo* info, int32_t method);
// The camera's own noise and sharpness levels are added to the record's. On at first.
EXPORTED_C int32_t ispSetParamIsDefaultDenoiseSharp(uint8_t on);
EXPORTED_C int32_t ispSetNoiseType(int32_t type);
// For where no picture falls. Middle grey at first.
EXPORTED_C int32_t ispSetParamBackGroundColor(uint8_t red, uint8_t green, uint8_t blue);
// The 8-bit levels below and above which the exposure warning marks a pixel.
EXPORTED_C int32_t ispSetParamExposureWarningValue(int32_t low, int32_t high);
EXPORTED_C int32_t ispGetParamDefaultExposureWarningValue(int32_t* low, int32_t* high);

// ---- Callbacks. Null switches one off. All come on the caller's thread; the abort callbacks and the
// work-space hooks may come while the host's lock is held.

// The picture's, for decoding and preparing it. Progress runs from `start` to `end`.
EXPORTED_C int32_t ispSetProcessFunction(RawImageInfo* info, IspProgressProc function, int32_t start,
                                         int32_t end, void* user);
EXPORTED_C int32_t ispGetProcessFunction(RawImageInfo* info, IspProgressProc* function, void** user);
EXPORTED_C int32_t ispSetAbortFunction(RawImageInfo* info, IspAbortProc function, void* user);
EXPORTED_C int32_t ispGetAbortFunction(RawImageInfo* info, IspAbortProc* function, void** user);

// The current record's, for developing it.
EXPORTED_C int32_t ispSetProcessFunctionForParam(RawImageInfo* info, IspProgressProc function, int32_t start,
                                                 int32_t end, void* user);
EXPORTED_C int32_t ispGetProcessFunctionForParam(RawImageInfo* info, IspProgressProc* function, void** user);
EXPORTED_C int32_t ispSetAbortFunctionForParam(RawImageInfo* info, IspAbortProc function, void* user);
EXPORTED_C int32_t ispGetAbortFunctionForParam(RawImageInfo* info, IspAbortProc* function, void** user);

// The hooks get and write blue, green, red, top row first.

// The picture's: they bring the pixels of the SubImage calls into ProPhoto with gamma 1.8, part by part or
// reduced. The first gets bytes and writes 16-bit samples; the second gets and writes 16-bit samples. Without
// its hook, a picture counts as being in that space.
EXPORTED_C int32_t ispSetConvertWorkSpaceFunction8(RawImageInfo* info, IspConvertHook hook, void* user);
EXPORTED_C int32_t ispGetConvertWorkSpaceFunction8(RawImageInfo* info, IspConvertHook* hook, void** user);
EXPORTED_C int32_t ispSetConvertWorkSpaceFunctionTiff16(RawImageInfo* info, IspConvertHook hook, void* user);
EXPORTED_C int32_t ispGetConvertWorkSpaceFunctionTiff16(RawImageInfo* info, IspConvertHook* hook,
                                                        void** user);

// The current record's: they bring the finished picture from the working colour space into the host's, row by
// row. The first gets 16-bit samples and writes bytes, and is asked only for kIspHostColorSpace. The second
// gets and writes 16-bit samples, and is asked for every output space but the working one. Without its hook,
// kIspHostColorSpace leaves the picture in the working space.
EXPORTED_C int32_t ispSetConvertColorSpaceFunction8(RawImageInfo* info, IspConvertHook hook, void* user);
EXPORTED_C int32_t ispGetConvertColorSpaceFunction8(RawImageInfo* info, IspConvertHook* hook, void** user);
EXPORTED_C int32_t ispSetConvertColorSpaceFunctionTiff16(RawImageInfo* info, IspConvertHook hook, void* user);
EXPORTED_C int32_t ispGetConvertColorSpaceFunctionTiff16(RawImageInfo* info, IspConvertHook* hook,
                                                         void** user);

// The lock that is held while the picture is demosaiced: made on first use, destroyed with the picture.
EXPORTED_C int32_t ispSetMutex(RawImageInfo* info, IspMutexCreateProc create, IspMutexProc destroy,
                               IspMutexProc lock, IspMutexProc unlock, void* user);
