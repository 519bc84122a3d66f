/*
 * Writes a QuickTime movie in one forward pass: a head with all descriptions, then the samples.
 * The head is a tree of atoms, built from the inside out, as each atom needs the finished bytes of
 * its parts to know its size. FileHead gives tracks their ids and offsets in list order, and
 * FlattenMovie writes the samples in that same order, which is what makes the offsets true.
 */
#include "platform/formats/movies.h"

#include "platform/formats/atom_containers.h"
#include "platform/numbers.h"

namespace {

constexpr uint32_t kFixedOne = 0x10000; // 16.16
constexpr uint32_t kFullVolume = 0x100;
constexpr uint32_t kAtomHeaderBytes = 8, kLongAtomHeaderBytes = 16;
constexpr uint32_t kDitherCopy = 0x40, kHalfTone = 0x8000;

// The size is filled in last and includes the 8 bytes of size and type, so a part of 4 bytes gives
// 12. An empty part adds nothing, which lets callers leave out an optional atom.
ByteRecord Atom(const char* type, std::initializer_list<ByteRecord> parts) {
    ByteRecord atom = MovieRecord().U32(0).Text(type);
    for (const ByteRecord& part : parts)
        atom.Bytes(part.Get());
    atom.SetU32(0, atom.Size());
    return atom;
}

// The beginning of most atoms: version 0, and flags.
ByteRecord Fields(uint32_t flags = 0) {
    return MovieRecord().U32(flags);
}

// The same, with the times of creation and change left open.
ByteRecord HeaderFields(uint32_t flags = 0) {
    return Fields(flags).U32(0).U32(0);
}

// Nine numbers in rows of three. Each run of 12 zero bytes is the three cells between two ones on
// the diagonal; the last column has 2.30 numbers, hence the other one.
ByteRecord IdentityMatrix() {
    constexpr uint32_t kFractionOne = 0x40000000; // 2.30
    return MovieRecord().U32(kFixedOne).Zeros(12).U32(kFixedOne).Zeros(12).U32(kFractionOne);
}

// Widened before multiplying: frames of 1920 by 1080 with 3 bytes a pixel take 6,220,800 bytes,
// and 691 of them pass 32 bits.
uint64_t BytesOf(const MovieTrack& track) {
    return uint64_t{track.sampleCount} * track.sampleBytes;
}

ByteRecord Handler(const char* type, const char* subtype) {
    constexpr size_t kMakerAndFlagsBytes = 12;
    return Atom("hdlr", {Fields().Text(type).Text(subtype).Zeros(kMakerAndFlagsBytes).U8(0)});
}

ByteRecord MediaTypeHeader(const MovieTrack& track) {
    constexpr uint32_t kNoLeanAhead = 1;
    const ByteRecord drawing = MovieRecord().U16(kDitherCopy).U16(kHalfTone).U16(kHalfTone).U16(kHalfTone);
    if (std::strcmp(track.mediaType, "vide") == 0)
        return Atom("vmhd", {Fields(kNoLeanAhead), drawing});
    const ByteRecord balance = MovieRecord().U16(0).U16(0);
    return Atom("gmhd", {Atom("gmin", {Fields(), drawing, balance})});
}

ByteRecord DataInformation() {
    constexpr uint32_t kInThisFile = 1;
    return Atom("dinf", {Atom("dref", {Fields().U32(1), Atom("alis", {Fields(kInThisFile)})})});
}

// All samples lie in one chunk, at `offset` in the file.
ByteRecord SampleTable(const Movie& movie, const MovieTrack& track, uint32_t offset) {
    constexpr uint32_t kFirst = 1; // data reference, chunk, description
    const ByteRecord description =
        Atom(track.sampleFormat, {MovieRecord().Zeros(6).U16(kFirst).Bytes(track.description)});
    const auto oneEntry = [] { return Fields().U32(1); };
    // One entry is enough in each table because all samples have the same length, the same size
    // and a single chunk. In "stsz" the size given up front holds for every sample, so no list
    // follows. The duration is divided by the sample count, which therefore must not be 0.
    return Atom("stbl",
                {Atom("stsd", {oneEntry(), description}),
                 Atom("stts", {oneEntry().U32(track.sampleCount).U32(movie.duration / track.sampleCount)}),
                 Atom("stsc", {oneEntry().U32(kFirst).U32(track.sampleCount).U32(kFirst)}),
                 Atom("stsz", {Fields().U32(track.sampleBytes).U32(track.sampleCount)}),
                 Atom("stco", {oneEntry().U32(offset)})});
}

// The media uses the movie's own time scale, so `movie.duration` serves unconverted here, in the
// sample table and in the edit list.
ByteRecord Media(const Movie& movie, const MovieTrack& track, uint32_t offset) {
    constexpr uint32_t kNoLanguage = 0x7FFF;
    return Atom(
        "mdia",
        {Atom("mdhd", {HeaderFields().U32(movie.timeScale).U32(movie.duration).U16(kNoLanguage).U16(0)}),
         Handler("mhlr", track.mediaType),
         Atom("minf", {MediaTypeHeader(track), Handler("dhlr", "alis"), DataInformation(),
                       SampleTable(movie, track, offset)})});
}

ByteRecord TrackHeader(const Movie& movie, const MovieTrack& track, uint32_t id) {
    constexpr uint32_t kEnabled = 1, kInMoviePreviewAndPoster = 0xE;
    ByteRecord fields = HeaderFields(kInMoviePreviewAndPoster | (track.isEnabled ? kEnabled : 0));
    fields.U32(id).U32(0).U32(movie.duration).Zeros(8);
    fields.U16(0).U16(0).U16(track.volume).U16(0); // layer and group come first
    return Atom("tkhd", {fields, IdentityMatrix(),
                         MovieRecord().U32(track.size.cx * kFixedOne).U32(track.size.cy * kFixedOne)});
}

ByteRecord Track(const Movie& movie, const MovieTrack& track, uint32_t id, uint32_t offset) {
    // References name tracks by id, which is the place in `movie.tracks` counted from 1.
    ByteRecord references;
    for (const MovieTrack::Reference& reference : track.references)
        references.Bytes(Atom(reference.type, {MovieRecord().U32(reference.trackId)}).Get());
    const ByteRecord wholeMedia = Fields().U32(1).U32(movie.duration).U32(0).U32(kFixedOne);
    return Atom("trak", {TrackHeader(movie, track, id), Atom("edts", {Atom("elst", {wholeMedia})}),
                         track.references.empty() ? ByteRecord() : Atom("tref", {references}),
                         Media(movie, track, offset)});
}

ByteRecord MovieHeader(const Movie& movie) {
    constexpr size_t kPreviewPosterAndSelectionBytes = 24;
    return Atom(
        "mvhd",
        {HeaderFields().U32(movie.timeScale).U32(movie.duration).U32(kFixedOne).U16(kFullVolume).Zeros(10),
         IdentityMatrix(),
         MovieRecord().Zeros(kPreviewPosterAndSelectionBytes).U32(movie.tracks.size() + 1)});
}

// All that stands before the first sample, which will lie at `offset`.
ByteRecord FileHead(const Movie& movie, uint32_t offset) {
    ByteRecord tracks, userData;
    uint64_t sampleBytes = 0;
    uint32_t id = 0;
    // Each track's chunk starts where the one before it ends: with 1000 bytes in the first track,
    // the second starts at `offset` + 1000.
    for (const MovieTrack& track : movie.tracks) {
        tracks.Bytes(Track(movie, track, ++id, offset + sampleBytes).Get());
        sampleBytes += BytesOf(track);
    }
    for (const Movie::UserItem& item : movie.userData)
        userData.Bytes(Atom(item.type, {MovieRecord().Text(item.data.c_str())}).Get());

    ByteRecord head = Atom("ftyp", {MovieRecord().Text("qt  ").U32(0).Text("qt  ")});
    head.Bytes(Atom("moov", {MovieHeader(movie), tracks, Atom("udta", {userData.U32(0)})}).Get());
    constexpr uint32_t kLongSizeFollows = 1;
    // A size of 1 announces a 64-bit size after the type, which makes this header 16 bytes instead
    // of 8. The choice rests on the sample bytes alone, never on `offset`, so the head's length
    // stays the same in both passes of FlattenMovie.
    if (sampleBytes + kAtomHeaderBytes > UINT32_MAX)
        return head.U32(kLongSizeFollows).Text("mdat").U64(sampleBytes + kLongAtomHeaderBytes);
    return head.U32(sampleBytes + kAtomHeaderBytes).Text("mdat");
}

} // namespace

// Leaves `sample` unset; it must be supplied before FlattenMovie asks for the frames.
MovieTrack RawVideoTrack(SIZE size, uint32_t frameCount) {
    constexpr uint32_t kLossless = 0x400, kDotsPerInch = 72, kDepth = 24, kNoColorTable = 0xFFFF;
    constexpr size_t kVersionAndMakerBytes = 8, kNameBytes = 32;
    ByteRecord image = MovieRecord().Zeros(kVersionAndMakerBytes);
    image.U32(0).U32(kLossless); // quality in time, and in space
    image.U16(size.cx).U16(size.cy).U32(kDotsPerInch * kFixedOne).U32(kDotsPerInch * kFixedOne);
    image.U32(0).U16(1); // one frame a sample
    image.Zeros(kNameBytes).U16(kDepth).U16(kNoColorTable);

    MovieTrack track;
    track.size = size;
    track.description = image.Get();
    track.sampleCount = frameCount;
    track.sampleBytes = uint32_t(RowStride(size.cx)) * size.cy;
    return track;
}

MovieTrack SingleSampleTrack(const char* mediaType, SIZE size, std::vector<uint8_t> sample) {
    MovieTrack track;
    track.mediaType = track.sampleFormat = mediaType;
    track.size = size;
    track.sampleBytes = sample.size();
    // Moves the bytes away, so their size has to be taken first. The span points into the
    // function's own copy and is good only while that function lives.
    track.sample = [bytes = std::move(sample)](uint32_t) { return std::span(bytes); };
    return track;
}

void FlattenMovie(const Movie& movie, const std::function<void(std::span<const uint8_t>)>& write) {
    // The head's length does not depend on the offsets in it.
    write(FileHead(movie, FileHead(movie, 0).Size()).Get());
    // Each sample must be exactly `sampleBytes` long. Nothing checks it here, and a different
    // length would shift all that follows away from the offsets in the head.
    for (const MovieTrack& track : movie.tracks) {
        for (uint32_t i = 0; i < track.sampleCount; i++)
            write(track.sample(i));
    }
}
