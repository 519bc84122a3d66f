// The table of open files, their header and chunks, and the layouts that they refer to.
#include "skin/engine/reading/open_layout.h"

#include "platform/locks.h"
#include "skin/engine/base/configuration.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr uint32_t kHeaderSize = 24;
constexpr uint32_t kOldVersion = 0x10000; // newer files decide how texts are drawn
constexpr int32_t kTextPath = 1;

} // namespace

// ---- Life

RecursiveMutex& OpenLayout::TableLock() {
    // Never destroyed, so it still works while other statics go at the end of the program. It is
    // recursive because releasing a link can release files, which lock again.
    static RecursiveMutex& lock = *new RecursiveMutex;
    return lock;
}

std::map<ZelFSRef*, OpenLayout*>& OpenLayout::Table() {
    static auto& table = *new std::map<ZelFSRef*, OpenLayout*>;
    return table;
}

OpenLayout* OpenLayout::Find(ZelFSRef* file) {
    Guard guard(TableLock());
    // The table holds plain pointers and no count of its own; the last Release() takes the entry
    // out.
    OpenLayout*& known = Table()[file];
    if (known) {
        known->count_++;
    } else {
        Zel0FSRRetain(file);
        known = new OpenLayout(file);
    }
    return known;
}

void OpenLayout::Retain() {
    Guard guard(TableLock());
    count_++;
}

// The link to the texts goes first: it may lead back to this file, which would keep itself open.
void OpenLayout::Release() {
    Guard guard(TableLock());
    // Cleared before the call, so that a Release() that comes back here through the link finds
    // nothing left to release.
    if (LinkedLayout* link = std::exchange(textLink_, nullptr))
        link->Release();
    if (--count_ > 0)
        return;
    // After ForgetAll() the same file may have a newer entry, which must stay.
    if (const auto known = Table().find(file_); known != Table().end() && known->second == this)
        Table().erase(known);
    delete this;
}

// Unlike Release(), this keeps the link to the texts as long as others use the file.
void OpenLayout::EndUse() {
    Guard guard(TableLock());
    if (count_ > 1)
        count_--;
    else
        Release();
}

void OpenLayout::ForgetContent() {
    for (Cache* cache : {&texts_, &linkedTexts_, &fonts_, &imageSets_, &images_})
        cache->clear();
    // The map holds plain pointers, so each path is released by hand before it is cleared.
    for (const auto& [id, path] : paths_)
        Zel0FSExpRelease(path);
    paths_.clear();
    indexes_.clear();
    data_.reset();
    rules_.reset();
}

void OpenLayout::ForgetAll() {
    Guard guard(TableLock());
    Table().clear();
}

// ---- Header and chunks

bool OpenLayout::Attach(ZelObject stream) {
    // Once the file is valid the stream is not looked at; Load() reads the header in any case.
    return isValid_ || ReadHeader(FileBytes(stream));
}

bool OpenLayout::Load() {
    ObjectRef stream = ObjectRef::New(kClassFileStream);
    if (!stream || !Send(stream, kStreamOpen, 0, &file_))
        return false;
    return ReadHeader(FileBytes(stream));
}

bool OpenLayout::ReadHeader(const FileBytes& bytes) {
    const Record head = bytes.Read(0, kHeaderSize);
    // -1 means not decided yet: the first file with a whole header sets it to 0 or 1, and later
    // ones leave it alone.
    if (head && ConfiguredValue(kConfigLayoutVersion) == -1)
        Zel0ConfigEngine(kConfigLayoutVersion, head.U32(4) > kOldVersion);
    const Record tableHead = bytes.Read(kHeaderSize, 8);
    // In 64 bits, because a large count times 8 would wrap in 32.
    const uint64_t tableSize = uint64_t{tableHead.U32(4)} * 8;
    Record table = bytes.Read(kHeaderSize + 8, tableSize);
    // Both comparisons take in the closing zero of the literal. No member changes before all
    // checks pass, so a failed reading leaves the earlier content in place.
    if (!head || std::memcmp(head.Data(), "VUI", 4) || std::memcmp(head.Data() + 8, "Velsora UI file", 16) ||
        tableHead.TagAt(0) != Tag("TABL") || table.Size() != tableSize)
        return false;
    // What was read of the file holds on only while it is the same one.
    if (bytes.Size() != bytes_.Size() || !(table == table_))
        ForgetContent();
    bytes_ = bytes;
    table_ = std::move(table);
    chunks_ = kHeaderSize + 8 + tableSize;
    isValid_ = true;
    return true;
}

std::optional<uint64_t> OpenLayout::FindChunk(uint32_t tag) const {
    // Offsets count from the end of the table: with three entries that is 24 + 8 + 24 = 56, so an
    // offset of 16 means byte 72. Of two equal tags the first wins.
    for (size_t at = 0; isValid_ && at < table_.Size(); at += 8)
        if (table_.TagAt(at) == tag)
            return chunks_ + table_.U32(at + 4);
    return {};
}

// ---- Resources

const ResourceRules* OpenLayout::Rules() {
    if (!rules_ && isValid_) {
        const std::optional<uint64_t> start = FindChunk(Tag("resv"));
        // A file without the chunk gets empty rules, which spares the search the next time.
        rules_ = start ? ResourceRules(bytes_, *start) : ResourceRules();
    }
    return rules_ ? &*rules_ : nullptr;
}

ZelObject OpenLayout::Resolve(int kind, int32_t id) {
    if (!isValid_)
        return nullptr;
    bool isDecided = false;
    // The rules may map the number to another one, which goes to Plain() and so is not mapped
    // twice. They may also decide on nothing; then null is the answer, and the plain resource is
    // not tried.
    ZelObject result = Rules()->Resolve(
        kind, id, [&](int32_t mapped) { return Plain(kind, mapped); }, &isDecided);
    return result || isDecided ? result : Plain(kind, id);
}

// Objects that could not be made are tried again the next time, unless the file itself lacks them.
ZelObject OpenLayout::Plain(int kind, int32_t id) {
    if (kind == kResourceText && !FindChunk(Tag("text")))
        return LinkedText(id);
    Cache& cache = kind == kResourceText ? texts_ : kind == kResourceFont ? fonts_ : imageSets_;
    if (const auto known = cache.find(id); known != cache.end())
        return known->second;
    // Only MakeText() can report a resource as missing, and only then is null cached; a font or an
    // image set that fails is tried again each time.
    bool isMissing = false;
    ObjectRef made = kind == kResourceText   ? MakeText(id, &isMissing)
                     : kind == kResourceFont ? MakeFont(id)
                                             : MakeImageSet(id);
    if (!made && !isMissing)
        return nullptr;
    return cache[id] = made;
}

ZelObject OpenLayout::LinkedText(int32_t id) {
    if (isAskingForText_)
        return nullptr; // its own path led back here
    // This brings a reference to the link. It stays in textLink_ if that is empty, and is given
    // back below if not.
    LinkedLayout* link = GetLinked(kTextPath);
    if (!link)
        return nullptr;
    isAskingForText_ = true;
    ZelObject current = nullptr;
    link->GetPair(&current, nullptr);
    ObjectRef text = ObjectRef::Keep(Send(current, kFileGetString, id));
    isAskingForText_ = false;
    Guard guard(TableLock());
    if (textLink_)
        link->Release();
    else
        textLink_ = link;
    // Kept, because the link may go before the caller has taken the text.
    return linkedTexts_[id] = text;
}

// ---- Linked layouts

class OpenLayout::Link final : public LinkedLayout {
public:
    Link(OpenLayout* owner, int32_t key, ObjectRef current)
        : owner_(owner), key_(key), current_(std::move(current)) {}

    int AddRef() override {
        Guard guard(TableLock());
        return ++count_;
    }

    int Release() override {
        Guard guard(TableLock());
        const int left = --count_;
        if (left > 0)
            return left;
        // The owner's list holds plain pointers, so a link must leave it before it goes.
        if (owner_)
            std::erase(owner_->links_, this);
        delete this;
        return 0;
    }

    int GetKey() override { return key_; }

    int GetPair(ZelObject* current, ZelObject* previous) override {
        if (current)
            *current = current_;
        if (previous)
            *previous = previous_;
        return 1;
    }

    bool Reopen() {
        // The old layout stays for GetPair() until ForgetPrevious(). The path is worked out
        // afresh, so it may now lead to another file.
        previous_ = std::move(current_);
        current_ = ObjectRef::New(kClassLayoutFile);
        const ZelFSExp* path = owner_->GetLinkedPath(key_);
        ZelFSRef* file = current_ && path ? Zel0FSExpCalculateFSRCreate(path, nullptr) : nullptr;
        if (!file)
            return false;
        Send(current_, kFileSetPath, 0, file);
        Send(current_, kFileLoad);
        Zel0FSRRelease(file);
        return true;
    }

    void ForgetPrevious() { previous_.Reset(); }
    // Holders may keep it longer than its file is open.
    void ForgetOwner() { owner_ = nullptr; }

private:
    OpenLayout* owner_;
    const int32_t key_;
    // The first count belongs to the caller of GetLinked(); the owner's list has none.
    int count_ GUARDED_BY(TableLock()) = 1;
    ObjectRef current_, previous_;
};

OpenLayout::~OpenLayout() {
    for (Link* link : links_)
        link->ForgetOwner();
    ForgetContent();
    Zel0FSRRelease(file_);
}

LinkedLayout* OpenLayout::GetLinked(int32_t id) {
    const ZelFSExp* path = GetLinkedPath(id);
    ZelFSRef* file = path ? Zel0FSExpCalculateFSRCreate(path, nullptr) : nullptr;
    if (!file)
        return nullptr;
    Guard guard(TableLock());
    // The links are sorted by key, so this finds the link or the place for it: among 2, 5 and 9, a
    // 7 goes in before the 9. Either way the caller gets a reference to release.
    auto place = std::ranges::lower_bound(links_, id, {}, [](const auto& link) { return link->GetKey(); });
    if (place != links_.end() && (*place)->GetKey() == id) {
        (*place)->AddRef();
    } else {
        ObjectRef layout = ObjectRef::Take(OpenLayoutFile(file));
        place = links_.insert(place, new Link(this, id, std::move(layout)));
    }
    Zel0FSRRelease(file);
    return *place;
}

// All open files, kept for a while under the lock.
class OpenLayout::AllFiles {
public:
    // Each file is retained, because reopening could close one and change the table while it is
    // being walked. The caller must hold the lock.
    AllFiles() {
        for (const auto& [path, file] : Table()) {
            file->Retain();
            files_.push_back(file);
        }
    }
    ~AllFiles() {
        // This also drops each file's link to the texts; LinkedText() gets it again when it is
        // needed.
        for (OpenLayout* file : files_)
            file->Release();
    }
    const std::vector<OpenLayout*>& Get() const { return files_; }

private:
    std::vector<OpenLayout*> files_;
};

bool OpenLayout::ReopenLinked() {
    // Made before the list of files, the guard goes after it, so the files are released under the
    // lock.
    const Guard guard(TableLock());
    const AllFiles all;
    for (OpenLayout* file : all.Get()) {
        file->linkedTexts_.clear();
        // An index stays usable if links_ changes while a file loads. The first failure ends the
        // work, and the links after it keep their layouts.
        for (size_t i = 0; i < file->links_.size(); i++)
            if (!file->links_[i]->Reopen())
                return false;
    }
    return true;
}

// The second step after ReopenLinked(): until now GetPair() gives the old layout beside the new
// one, so call this when the users of the old one have changed over.
void OpenLayout::ForgetReplaced() {
    const Guard guard(TableLock());
    const AllFiles all;
    for (OpenLayout* file : all.Get())
        for (size_t i = 0; i < file->links_.size(); i++)
            file->links_[i]->ForgetPrevious();
}
