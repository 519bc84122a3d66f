/*
 * Keeps engine objects behind heap handles and holds their numbered values. A block is allocated,
 * the object is built in it, and AdoptObject then writes the head that makes it findable; from
 * there FindObject and DestroyObject go through HeadOf, which checks the head before the object is
 * touched. Property calls ask the class's own fields first and fall back to the bag of shared
 * entries.
 */
#include "imaging/objects/engine_object.h"

#include <algorithm>

namespace {

// Stands at the start of an object's block. A block that was copied byte by byte names another one as itself
// and is no object.
struct ObjectHead {
    uint64_t signature;
    ZelEngineObject* self;
    CEngineObject* object; // null until it is made
    intptr_t isEnding;
};
// MakeObjectWithRoom builds the object this many bytes into the block, right behind the head.
static_assert(sizeof(ObjectHead) == kObjectHead);

constexpr uint64_t kSignature = 0x7A656C4F626A6563;

ObjectHead* HeadOf(ZelEngineObject* handle) {
    // The size comes first, as a smaller block has no whole head to read.
    if (zelHeapSize(nullptr, handle) < sizeof(ObjectHead))
        return nullptr;
    auto head = static_cast<ObjectHead*>(zelHeapLock(nullptr, handle, 0));
    return head && head->signature == kSignature && head->self == handle && head->object ? head : nullptr;
}

} // namespace

// ---- Properties

int32_t CEngineObject::SetProperty(int32_t id, const void* buffer, int32_t size, intptr_t extra) {
    if (int32_t taken = SetField(id, buffer, size))
        return taken;
    if (size < 0)
        return 0;
    auto entry = std::find_if(bag_.begin(), bag_.end(), [&](const auto& held) { return held->id == id; });
    if (size == 0) {
        if (entry != bag_.end())
            bag_.erase(entry);
        return 0;
    }
    auto bytes = static_cast<const uint8_t*>(buffer);
    // A value of the same size is rewritten in its entry, so a walk under way still meets it.
    // Another size brings a new entry in the same place, which such a walk passes over.
    if (entry != bag_.end() && (*entry)->value.size() == static_cast<size_t>(size)) {
        (*entry)->extra = extra;
        if (bytes)
            zelMemCopy((*entry)->value.data(), bytes, size);
        return size;
    }
    try {
        auto fresh = std::make_shared<PropertyEntry>(PropertyEntry{id, extra, {}});
        if (bytes)
            fresh->value.assign(bytes, bytes + size);
        else
            fresh->value.resize(size);
        if (entry != bag_.end())
            *entry = std::move(fresh);
        else
            bag_.push_back(std::move(fresh));
    } catch (const std::bad_alloc&) {
        return 0; // the old value stays
    }
    return size;
}

int32_t CEngineObject::GetProperty(int32_t id, void* buffer, int32_t size) {
    if (int32_t given = GetField(id, buffer, size))
        return given;
    for (const auto& entry : bag_) {
        if (entry->id != id)
            continue;
        auto stored = static_cast<int32_t>(entry->value.size());
        // A short buffer gets the first bytes, yet the answer is the full stored size, so a null
        // buffer serves to ask for it.
        if (buffer && size > 0)
            zelMemCopy(buffer, entry->value.data(), std::min(size, stored));
        return stored;
    }
    return 0;
}

int32_t CEngineObject::EnumerateProperties(EnumPropertyCallback callback, void* user) {
    // The callback may store and remove values.
    auto entries = bag_;
    int32_t result = 0;
    for (const auto& entry : entries) {
        // The copied list keeps a removed entry's bytes alive during its own call; later entries
        // that were removed or replaced meanwhile are skipped here.
        if (std::find(bag_.begin(), bag_.end(), entry) == bag_.end())
            continue;
        // A callback that answers 0 does not stop the walk; the failure is kept for the end.
        if (!callback(handle_, entry->id, entry->value.data(), static_cast<int32_t>(entry->value.size()),
                      entry->extra, user))
            result = kImagingFailed;
    }
    return result;
}

void CEngineObject::CopyBag(const CEngineObject& source) {
    // Entries are copied, not shared, since SetProperty may rewrite them in place and would then
    // change both objects.
    std::vector<std::shared_ptr<PropertyEntry>> copies;
    copies.reserve(source.bag_.size());
    for (auto entry = source.bag_.rbegin(); entry != source.bag_.rend(); ++entry)
        copies.push_back(std::make_shared<PropertyEntry>(**entry));
    bag_ = std::move(copies);
}

// ---- Making, finding, destroying

HANDLE AllocateObject(size_t size) {
    HANDLE block = zelHeapAlloc(nullptr, kObjectHead + size, 0);
    if (!block)
        throw CodedError(kImagingMemory);
    return block;
}

void AdoptObject(CEngineObject* object, HANDLE block) {
    object->handle_ = static_cast<ZelEngineObject*>(block);
    *static_cast<ObjectHead*>(zelHeapLock(nullptr, block, 0)) = {kSignature, object->handle_, object, 0};
}

CEngineObject* FindObject(ZelEngineObject* handle) {
    ObjectHead* head = HeadOf(handle);
    return head ? head->object : nullptr;
}

void DestroyObject(CEngineObject* object) {
    if (object)
        DestroyObject(object->Handle());
}

void DestroyObject(ZelEngineObject* handle) {
    ObjectHead* head = HeadOf(handle);
    // Callbacks of an object that ends may ask for its end again.
    if (!head || std::exchange(head->isEnding, 1))
        return;
    // The object was built in place inside the block, so its destructor is called by hand, and
    // before the block is freed.
    head->object->~CEngineObject();
    zelHeapFree(nullptr, handle);
}

// ---- Exports

int32_t zelCheckBaseObjectType(ZelEngineObject* object, int32_t typeIndex) {
    // Positions are the type indexes: 0 asks for a layer, 3 for a block.
    constexpr uint32_t kTags[] = {kObjectLayer, kObjectPicture, kObjectView, kObjectBlock};
    const CEngineObject* found = FindObject(object);
    return found && typeIndex >= 0 && typeIndex < 4 && found->tag == kTags[typeIndex];
}
