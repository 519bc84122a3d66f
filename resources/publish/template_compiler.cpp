// template_compiler result [page]: a page from UTF-8 into UTF-16LE, or else the viewer movie. That shows its
// picture several times side by side and moves the row to the left without end.
#include "app/result/publish/swf_records.h"

#include <QBuffer>
#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QSaveFile>

#include <iostream>

namespace {

// The frame count must match the number of Frame calls in ViewerMovie.
constexpr uint32_t kVersion = 6, kFramesPerSecond = 30, kFrameCount = 3;
constexpr int32_t kStageWidth = 640, kCopies = 3;
constexpr char kPixelsPerFrame[] = "1";
constexpr uint32_t kBitmapId = 1, kShapeId = 2, kSpriteId = 3;

enum TagCode { kEnd = 0, kShowFrame = 1, kBackground = 9, kDoAction = 12, kPlace = 26, kDefineSprite = 39 };
enum Action {
    kPlay = 0x06,
    kSubtract = 0x0B,
    kMultiply = 0x0C,
    kGetVariable = 0x1C,
    kSetVariable = 0x1D,
    kModulo = 0x3F,
    kGoToFrame = 0x81,
    kPush = 0x96,
};

ByteRecord Joined(std::initializer_list<ByteRecord> parts) {
    ByteRecord all;
    for (const ByteRecord& part : parts)
        all.Bytes(part.Get());
    return all;
}

// The tag has no body, so the length bits below the code stay zero.
ByteRecord EmptyTag(TagCode code) {
    return ByteRecord().U16(code << kSwfLengthBits);
}

ByteRecord Do(Action action) {
    return ByteRecord().U8(action);
}

// Arithmetic takes texts for numbers.
ByteRecord Push(const std::string& text) {
    // The length counts the type byte and the closing zero too: the text "0" gives 3.
    constexpr uint32_t kText = 0;
    return Do(kPush).U16(text.size() + 2).U8(kText).Text(text.c_str()).U8(0);
}

ByteRecord Get(const std::string& variable) {
    return Joined({Push(variable), Do(kGetVariable)});
}

// The name is pushed first and the value's actions leave their result above it; the last action
// takes both from the stack.
ByteRecord Set(const std::string& variable, std::initializer_list<ByteRecord> value) {
    return Joined({Push(variable), Joined(value), Do(kSetVariable)});
}

// The zero ends the list of actions. They stand before the tag that shows the frame, so they
// belong to that frame.
ByteRecord Frame(ByteRecord actions) {
    return Joined({SwfTag(kDoAction, actions.U8(0)), EmptyTag(kShowFrame)});
}

ByteRecord Place(uint32_t id, uint32_t depth, const std::string& name) {
    constexpr uint32_t kWithCharacterMatrixAndName = 0x26, kIdentityMatrix = 0;
    ByteRecord body = ByteRecord().U8(kWithCharacterMatrixAndName).U16(depth).U16(id).U8(kIdentityMatrix);
    return SwfTag(kPlace, body.Text(name.c_str()).U8(0));
}

// What the export replaces.
ByteRecord StandInPicture() {
    constexpr SIZE kSize = {8, 8};
    QImage image(kSize.cx, kSize.cy, QImage::Format_RGB32);
    image.fill(Qt::gray);
    QBuffer jpeg;
    if (!image.save(&jpeg, "JPEG"))
        throw std::runtime_error("Qt can't write JPEG pictures");
    const std::vector<uint8_t> bytes(jpeg.data().begin(), jpeg.data().end());
    return Joined({SwfTag(kSwfDefineBitsJpeg2, ByteRecord().U16(kBitmapId).Bytes(bytes)),
                   SwfShapeTag(kShapeId, kSize)});
}

ByteRecord ViewerMovie() {
    // Frames count from 0 here, so this is the second one. Going back to it repeats the step
    // without setting left to 0 again.
    constexpr uint32_t kGround = 0x1D, kStepFrame = 1;
    // left = (left - step) % width, and every copy lies one width further.
    ByteRecord copies, step = Set("left", {Get("left"), Push(kPixelsPerFrame), Do(kSubtract),
                                           Get("copy0._width"), Do(kModulo)});
    // The modulo keeps the sign, so left stays above minus one width and the row reaches beyond
    // two widths. Three copies therefore fill the stage of 640 if the picture is at least 320
    // wide.
    for (int32_t i = 0; i < kCopies; i++) {
        const std::string name = "copy" + std::to_string(i);
        copies = Joined({copies, Place(kSpriteId, i + 1, name)});
        // Subtracting width * -i adds i widths. With a width of 100 and left at -30, the copies
        // lie at -30, 70 and 170.
        step = Joined({step, Set(name + "._x", {Get("left"), Get("copy0._width"), Push(std::to_string(-i)),
                                                Do(kMultiply), Do(kSubtract)})});
    }
    SwfBitWriter stage;
    stage.PutCounted({0, kStageWidth * kTwipsPerPixel, 0, kSwfStageHeight * kTwipsPerPixel});
    // The shape is wrapped in a sprite of one frame, because scripts can move and measure a named
    // sprite but not a bare shape.
    const ByteRecord sprite = Joined({ByteRecord().U16(kSpriteId).U16(1), Place(kShapeId, 1, "picture"),
                                      EmptyTag(kShowFrame), EmptyTag(kEnd)});
    // The length in the header is zero until the whole movie is joined. The frame rate is a
    // fixed-point number whose fraction byte comes first. Pictures, shape and sprite are defined
    // before the copies are placed.
    ByteRecord movie = Joined({
        ByteRecord().Text("FWS").U8(kVersion).U32(0).Bytes(stage.Bytes()),
        ByteRecord().U8(0).U8(kFramesPerSecond).U16(kFrameCount),
        SwfTag(kBackground, ByteRecord().U8(kGround).U8(kGround).U8(kGround)),
        StandInPicture(),
        SwfTag(kDefineSprite, sprite),
        copies,
        Frame(Set("left", {Push("0")})),
        Frame(step),
        Frame(Do(kGoToFrame).U16(sizeof(uint16_t)).U16(kStepFrame).U8(kPlay)),
        EmptyTag(kEnd),
    });
    // The length covers the whole file, its header included.
    movie.SetU32(kSwfFileLengthAt, movie.Size());
    return movie;
}

// Indents and comments on lines of their own are left out: the exports have little room for a page.
ByteRecord Page(const char* source) {
    QFile file(source);
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error(std::string(source) + " can't be read");
    // The mark comes first, so that readers can tell the encoding and byte order.
    ByteRecord page = ByteRecord().U16(QChar::ByteOrderMark);
    while (!file.atEnd()) {
        // Spaces at the end of a line go too, and an empty line remains as a bare line break. A
        // comment behind code on the same line is kept. A line can be decoded by itself, since no
        // UTF-8 character contains the byte of a line break.
        const QString line = QString::fromUtf8(file.readLine()).trimmed() + '\n';
        if (line.startsWith("//"))
            continue;
        for (const QChar unit : line)
            page.U16(unit.unicode());
    }
    return page;
}

void Save(const ByteRecord& bytes, const char* path) {
    QDir().mkpath(QFileInfo(path).path());
    // QSaveFile writes to a temporary file and puts it in place on commit, so a failure leaves an
    // earlier result as it was.
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly) ||
        file.write(reinterpret_cast<const char*>(bytes.Get().data()), bytes.Size()) < 0 || !file.commit())
        throw std::runtime_error(std::string(path) + " can't be written");
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2 && count != 3) {
        std::cerr << "template_compiler result [page]\n";
        return 2;
    }
    try {
        // The bytes are complete before Save opens the result, so an unreadable page doesn't touch
        // it.
        Save(count == 3 ? Page(arguments[2]) : ViewerMovie(), arguments[1]);
        return 0;
    } catch (const std::exception& error) {
        std::cerr << "error: " << error.what() << "\n";
        return 1;
    }
}
