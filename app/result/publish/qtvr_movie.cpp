/*
 * Describes a QuickTime VR panorama as three tracks that lead to each other. The scene track
 * carries the world in its sample description and the node in its sample, and refers to the
 * panorama track; that one holds the geometry and refers to the video track with the tiles. Atoms
 * are nested through Insert, which answers the new child, and ContainerBytes turns the finished
 * tree into bytes.
 */
#include "app/result/publish/qtvr_movie.h"

#include "platform/formats/atom_containers.h"

#include <cmath>

namespace {

constexpr SIZE kWindowSize = {1024, 768};
constexpr uint32_t kTimeScale = 3600, kNodeDuration = 7200;
constexpr uint32_t kNodeId = 1;
// These follow the order of the tracks in BuildQtvrMovie's result, counted from 1: scene,
// panorama, tiles. Whoever reorders them has to change the ids too.
constexpr uint32_t kPanoramaTrackId = 2, kImageTrackId = 3;
// No picture of hot spots is written, so nothing leads to them or to this address.
constexpr uint32_t kHotSpotCount = 254;
constexpr char kHotSpotAddress[] = "http://example.com/";

// Version 2.0, as every record begins.
ByteRecord VrRecord() {
    return MovieRecord().U16(2).U16(0);
}

ByteRecord Imaging(uint32_t mode, uint32_t quality, bool drawsDirectly) {
    constexpr uint32_t kAllThreeValid = 7, kFullCorrection = 2;
    constexpr size_t kUnusedBytes = 32;
    ByteRecord imaging = VrRecord().U32(mode).U32(kAllThreeValid);
    return imaging.U32(kFullCorrection).U32(quality).U32(drawsDirectly).Zeros(kUnusedBytes);
}

std::vector<uint8_t> VrWorld() {
    constexpr uint32_t kStill = 1, kInMotion = 2, kLowQuality = 0x100, kHighQuality = 0x300, kNoName = 0;
    MovieAtom world;
    world.Insert("vrsc", 1, VrRecord().U32(kNoName).U32(kNodeId).Zeros(12));
    MovieAtom& imaging = world.Insert("imgp", 1);
    imaging.Insert("impn", MovieAtom::kNextFreeId, Imaging(kInMotion, kLowQuality, true));
    imaging.Insert("impn", MovieAtom::kNextFreeId, Imaging(kStill, kHighQuality, false));
    world.Insert("vrnp", 1).Insert("vrni", kNodeId).Insert("nloc", 1, VrRecord().Text("pano").Zeros(16));
    return world.ContainerBytes();
}

// Answers its id.
uint32_t AddStringAtom(MovieAtom& parent, const std::string& text) {
    constexpr uint32_t kUsage = 1;
    // The length leaves out the closing zero: "Hot Spot Index 7" is stored with length 16 and
    // takes 17 bytes.
    const ByteRecord record = MovieRecord().U16(kUsage).U16(text.size()).Text(text.c_str()).U8(0);
    return parent.Insert("vrsg", MovieAtom::kNextFreeId, record).Id();
}

void AddUrlHotSpot(MovieAtom& parent, uint32_t id) {
    constexpr size_t kUnusedBytes = 56; // comment, cursors, best view, rectangle, flags
    MovieAtom& spot = parent.Insert("hots", id);
    // The name goes in first because the record after it stores the id that the name was given.
    const uint32_t name = AddStringAtom(spot, "Hot Spot Index " + std::to_string(id));
    spot.Insert("hsin", 1, VrRecord().Text("url ").U32(name).Zeros(kUnusedBytes));
    spot.Insert("url ", 1, MovieRecord().Text(kHotSpotAddress));
}

std::vector<uint8_t> NodeInformation() {
    MovieAtom node;
    node.Insert("ndhd", 1, VrRecord().Text("pano").U32(kNodeId).Zeros(16));
    MovieAtom& spots = node.Insert("hspa", 1);
    for (uint32_t id = 1; id <= kHotSpotCount; id++)
        AddUrlHotSpot(spots, id);
    return node.ContainerBytes();
}

std::vector<uint8_t> PanoramaSample(SIZE tile) {
    constexpr double kPi = 3.14159, kDegreesPerRadian = 57.29582790879778, kFirstZoom = 0.8;
    constexpr uint32_t kImageReference = 1, kNoHotSpotTrack = 0;
    const uint32_t circumference = kQtvrTileCount * tile.cy;
    // The radius is circumference / (2 * pi), so half the height over the radius is pi * height /
    // circumference. A picture 6000 wide and 1000 high gives atan(0.5236), about 27.6 degrees up
    // and down, a field of view of at most 55.3 and a first one of 44.2.
    const double tilt = std::atan(kPi * tile.cx / circumference) * kDegreesPerRadian;
    // The picture lies on its side, so its height comes first, and the tiles stand 1 across and 24
    // down.
    const ByteRecord layout = MovieRecord().U32(tile.cx).U32(circumference).U16(1).U16(kQtvrTileCount);

    ByteRecord record = VrRecord().U32(kImageReference).U32(kNoHotSpotTrack);
    record.F32(0).F32(360).F32(-tilt).F32(tilt).F32(0).F32(2 * tilt); // limits of pan, tilt, field of view
    record.F32(0).F32(0).F32(2 * tilt * kFirstZoom);                  // the first view
    record.Bytes(layout.Get()).Bytes(layout.Get()).Zeros(12);         // of the picture, of the hot spots
    MovieAtom sample;
    sample.Insert("pdat", 1, record);
    return sample.ContainerBytes();
}

} // namespace

Movie BuildQtvrMovie(MovieTrack tiles) {
    constexpr uint16_t kFullVolume = 256;
    MovieTrack scene = SingleSampleTrack("qtvr", kWindowSize, NodeInformation());
    scene.volume = kFullVolume;
    scene.description = VrWorld();
    scene.references = {{"pano", kPanoramaTrackId}};
    MovieTrack panorama = SingleSampleTrack("pano", kWindowSize, PanoramaSample(tiles.size));
    panorama.references = {{"imgt", kImageTrackId}};
    // The tiles are material for the panorama, so their track is not to be shown by itself.
    tiles.isEnabled = false;
    // The user data name the controller that a player shows the movie with.
    return {kTimeScale, kNodeDuration, {scene, panorama, tiles}, {{"ctyp", "qtvr"}}};
}
