/*
 * Writes a file under a fresh name beside its target and moves it there only once all of it has
 * reached the disk. NewFile gives out a Pieces stream, which gathers writes in memory and hands
 * them to a FreshFile, one errand at a time. The first failure sets isLost_, after which writes
 * and reads give 0 and PutInPlace returns false. PutInPlace uses up the stream, so it can work
 * only once. Without it, destroying the NewFile has the fresh file removed.
 */
#include "codec/io/streams.h"

#include "platform/callers_patience.h"
#include "platform/kernel/file_replacement.h"
#include "platform/kernel/files.h"
#include "platform/kernel/last_writing.h"
#include "platform/kernel/lasting_path.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/locks.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <random>
#include <utility>
#include <vector>

namespace {

constexpr size_t kLongestPath = 259;

// Its number is drawn for each file: forked processes would go on with the same ones.
std::u16string FreshNameBeside(const std::u16string& target) {
    std::random_device random;
    // Without a slash, rfind gives npos and adding 1 makes it 0, so the folder part is empty. For
    // "/a/b.jpg" the name begins "/a/.~".
    std::u16string name = target.substr(0, target.rfind(u'/') + 1) + u".~";
    // Hex digits come lowest first and leading zeros are dropped, so 0x1a3 would become "3a1". At
    // most 16 are added.
    for (uint64_t left = random() | uint64_t{random()} << 32; left != 0; left >>= 4)
        name += u"0123456789abcdef"[left & 15];
    return name;
}

// What stands on the disk beside the target, and goes with its last owner. That may be an errand that was
// left behind: then it goes when the disk is back.
class FreshFile {
public:
    explicit FreshFile(const std::u16string& path) : path_(path), hostPath_(ToHostPath(path)) {}
    FreshFile(const FreshFile&) = delete;
    FreshFile& operator=(const FreshFile&) = delete;
    ~FreshFile() { Remove(); }

    bool Create(const std::u16string& target) {
        const Guard guard(lock_);
        std::error_code error;
        // The link itself is looked at and not what it points to, so a link that leads nowhere
        // also counts as something to replace.
        replaces_ = exists(symlink_status(std::filesystem::path(ToHostPath(target)), error));
        isThere_ = true; // perhaps, even without a stream
        stream_.reset(zelIOCreateStdStream(path_.c_str(), kStreamCreate));
        if (stream_)
            KeepPaceWithDisk(stream_.get());
        return stream_ != nullptr;
    }
    bool Write(int64_t place, const std::vector<uint8_t>& bytes) {
        const Guard guard(lock_);
        // A seek that lands elsewhere or a short write fails the whole piece.
        return stream_ && stream_->seek(stream_.get(), place, SEEK_SET) == place &&
               CodecStreamWrite(stream_.get(), bytes.data(), bytes.size()) == bytes.size();
    }
    std::vector<uint8_t> Read(int64_t place, uint32_t count) {
        const Guard guard(lock_);
        std::vector<uint8_t> bytes(count);
        if (!stream_ || stream_->seek(stream_.get(), place, SEEK_SET) != place)
            return {};
        // Cut to what was really read, so the size tells the caller how much there is.
        bytes.resize(CodecStreamRead(stream_.get(), bytes.data(), count));
        return bytes;
    }
    // Disks that the file manager opens send a file once it is closed, and can't open it until then. Whoever
    // asks about it waits.
    bool TakePlaceOf(const std::u16string& target, const std::optional<LastWriting>& seen) {
        const Guard guard(lock_);
        if (!stream_)
            return false;
        // The size and the check for wholeness need the open stream, so both come before it is
        // closed. The move comes after closing.
        const int64_t size = CodecStreamSize(stream_.get());
        TellSending(size);
        const bool isComplete = IsWholeOnDisk(stream_.get());
        stream_.reset();
        // The tests run in order and the move is last, so an incomplete file, or a target written
        // after `seen`, stops it. In each failing case isThere_ stays true, and Remove later
        // deletes the fresh file.
        isThere_ = !isComplete || !HasArrived(hostPath_, uint64_t(size)) ||
                   (seen && LastWriting(target).IsAfter(*seen)) ||
                   !MoveFileExW(path_.c_str(), target.c_str(), replaces_ ? MOVEFILE_REPLACE_EXISTING : 0);
        return !isThere_;
    }
    // Takes no memory: it is needed where that has run out, too.
    void Remove() {
        const Guard guard(lock_);
        stream_.reset();
        // Clears the flag as it asks, so a second call does nothing. After a successful move it is
        // already false, and the name is left alone.
        if (std::exchange(isThere_, false))
            std::remove(hostPath_.c_str());
    }

private:
    const std::u16string path_;
    const std::string hostPath_;
    Mutex lock_; // only errands on this file wait for it
    FileStream stream_ GUARDED_BY(lock_);
    bool isThere_ GUARDED_BY(lock_) = false;
    bool replaces_ GUARDED_BY(lock_) = false; // what comes to a new name meanwhile is somebody else's
};

// What is written is sent to the disk piece by piece, and each is on its way while the next one is made.
class Pieces : public ZelIOStream {
public:
    explicit Pieces(const std::u16string& path)
        : ZelIOStream(Functions()), path_(path), file_(std::make_shared<FreshFile>(LastingPath(path))) {}
    ~Pieces() {
        // Null once PutInPlace has handed the file on; otherwise it was given up and must go.
        if (file_)
            CleanUpForCaller(path_, &FreshFile::Remove, std::move(file_));
    }

    bool Create(const std::u16string& target) {
        // No answer from the errand counts as failure.
        return DoForCaller(path_, &FreshFile::Create, file_, target).value_or(false);
    }
    bool PutInPlace(const std::u16string& target, const std::optional<LastWriting>& seen) {
        // The last piece is sent, then waited for, and only then may the file move. Giving file_
        // away leaves the destructor nothing to clean up.
        return SendPiece() && Arrives() &&
               DoForCaller(path_, &FreshFile::TakePlaceOf, std::move(file_), target, seen).value_or(false);
    }

private:
    static constexpr size_t kPieceBytes = 1 << 20;

    static Pieces& Of(ZelIOStream* stream) { return static_cast<Pieces&>(*stream); }
    static ZelIOStream Functions() {
        ZelIOStream stream{};
        stream.read = [](ZelIOStream* self, void* buffer, uint32_t count) {
            return Of(self).OrLost([&] { return Of(self).Read(buffer, count); });
        };
        stream.write = [](ZelIOStream* self, const void* buffer, uint32_t count) {
            return Of(self).OrLost(
                [&] { return Of(self).Write(static_cast<const uint8_t*>(buffer), count); });
        };
        stream.seek = [](ZelIOStream* self, int64_t offset, int32_t origin) {
            return Of(self).Seek(offset, origin);
        };
        stream.getName = [](ZelIOStream* self, char16_t* name) {
            // copy returns how many characters it took, at most 259, and the zero goes right
            // behind them. The caller's array needs room for 260.
            name[Of(self).path_.copy(name, kLongestPath)] = 0;
            return 1;
        };
        stream.seek64 = [](ZelIOStream* self, uint32_t low, int32_t high, int32_t origin) {
            // The halves are joined as unsigned so that the low one isn't sign-extended: high 1
            // and low 5 give 4294967301, high -1 and low 0xFFFFFFFF give -1.
            return Of(self).Seek(static_cast<int64_t>(uint64_t(uint32_t(high)) << 32 | low), origin);
        };
        return stream;
    }

    // Formats call from C libraries and from destructors, which nothing may be thrown through.
    template <class Transfer>
    uint32_t OrLost(Transfer transfer) {
        try {
            return transfer();
        } catch (...) {
            // Remembered for good, so that a file with a hole in it is never put in place.
            isLost_ = true;
            return 0;
        }
    }
    uint32_t Write(const uint8_t* bytes, uint32_t count) {
        // A piece at 100 with 50 bytes takes writes that begin from 100 to 150; 99 or 151 sends it
        // first. Its size is tested before the bytes are added, so one large write can take it
        // past kPieceBytes.
        if (position_ < pieceAt_ || position_ > pieceAt_ + std::ssize(piece_) || piece_.size() >= kPieceBytes)
            SendPiece();
        // Asked only now, since sending the piece may just have failed.
        if (isLost_)
            return 0;
        if (piece_.empty())
            pieceAt_ = position_;
        const size_t at = position_ - pieceAt_;
        // Writing inside the piece overwrites: with 50 bytes held, 20 more at 10 keep the size at
        // 50, and at 40 make it 60.
        piece_.resize(std::max(piece_.size(), at + count));
        std::copy_n(bytes, count, piece_.begin() + at);
        position_ += count;
        length_ = std::max(length_, position_);
        return count;
    }
    uint32_t Read(void* buffer, uint32_t count) {
        // The file must hold everything written so far before it is read, so the open piece is
        // sent and waited for.
        if (!SendPiece() || !Arrives())
            return 0;
        const std::vector<uint8_t> bytes =
            DoForCaller(path_, &FreshFile::Read, file_, position_, count).value_or(std::vector<uint8_t>());
        std::memcpy(buffer, bytes.data(), bytes.size());
        position_ += bytes.size();
        return bytes.size();
    }
    int64_t Seek(int64_t offset, int32_t origin) {
        // Seeking only changes numbers here and doesn't touch the disk. Going past the end is
        // allowed, and length_ grows only when something is written there.
        const int64_t from = origin == SEEK_CUR ? position_ : origin == SEEK_END ? length_ : 0;
        // Refuses positions below 0 and sums that overflow, leaving the position as it was. With a
        // length of 100, -101 from the end gives -1.
        if (origin < SEEK_SET || origin > SEEK_END || offset < -from || offset > INT64_MAX - from)
            return -1;
        return position_ = from + offset;
    }

    // These two answer whether all has gone well so far.
    bool SendPiece() {
        // Waiting for the piece before this one keeps at most one under way, so pieces that
        // overlap reach the file in the order they were written.
        if (!Arrives() || piece_.empty())
            return !isLost_;
        // Leaves piece_ empty for the next writes while the errand keeps these bytes.
        std::vector<uint8_t> piece = std::exchange(piece_, {});
        if (CallersPatience::Find())
            underWay_.emplace(path_, &FreshFile::Write, file_, pieceAt_, std::move(piece));
        else
            isLost_ = !file_->Write(pieceAt_, piece);
        return !isLost_;
    }
    bool Arrives() {
        if (underWay_) {
            CallersPatience* patience = CallersPatience::Find();
            // An earlier loss stays. An errand that nobody can wait for, or that gives no answer,
            // counts as lost too.
            isLost_ |= !patience || !patience->WaitFor(*underWay_).value_or(false);
            underWay_.reset();
        }
        return !isLost_;
    }

    const std::u16string path_;
    std::shared_ptr<FreshFile> file_;
    std::vector<uint8_t> piece_;
    int64_t pieceAt_ = 0, position_ = 0, length_ = 0;
    std::optional<Errand<bool>> underWay_;
    bool isLost_ = false;
};

} // namespace

NewFile::NewFile(const char16_t* target) : target_(LastingPath(target ? target : u"")) {
    // Returns without a stream, which callers must check for.
    if (target_.empty() || target_.size() > kLongestPath)
        return;
    path_ = FreshNameBeside(target);
    // Noted before the file can exist, so that there is no moment when it is on the disk unnoted.
    NoteUnfinishedFile(ToHostPath(path_));
    auto pieces = std::make_unique<Pieces>(path_);
    // If creation fails, the stream isn't handed out, and `pieces` cleans up what may be there.
    if (pieces->Create(target_))
        stream_ = pieces.release();
}

NewFile::~NewFile() {
    // Deleted as the type it really is, so that its destructor runs and removes the file. After
    // PutInPlace this is null and does nothing.
    delete static_cast<Pieces*>(stream_);
}

bool NewFile::PutInPlace() {
    // The stream is gone after this call whether it succeeds or not; a second call finds null and
    // returns false.
    const std::unique_ptr<Pieces> pieces(static_cast<Pieces*>(std::exchange(stream_, nullptr)));
    return pieces && pieces->PutInPlace(target_, std::nullopt);
}

bool NewFile::PutInPlace(const LastWriting& seen) {
    const std::unique_ptr<Pieces> pieces(static_cast<Pieces*>(std::exchange(stream_, nullptr)));
    // Unlike the other form, this gives up if the target was written after `seen`, and so keeps
    // what somebody else saved meanwhile.
    return pieces && pieces->PutInPlace(target_, seen);
}
