// Private: what all objects of the engine share: a handle, a kind, and a bag of numbered values. An object
// lives in a block of the default heap whose handle is the object's. Handles are judged before they are
// followed, so that null, freed and foreign ones find nothing.
#pragma once

#include "imaging/imaging.h"
#include "platform/errors.h"

#include <algorithm>
#include <memory>
#include <new>
#include <utility>
#include <vector>

enum ObjectTag : uint32_t {
    kObjectPicture = 0x50494354,
    kObjectLayer = 0x4C415952,
    kObjectExternLayer = 0x4C415958, // a layer with an extra mask
    kObjectBlock = 0x424C434B,
    kObjectView = 0x56494557,
    kObjectAction = 0x4143544E,
    kObjectDataLayer = 0x444C4159,
    kObjectRunMask = 0x564D534B,
};

class CEngineObject {
public:
    explicit CEngineObject(uint32_t tag) : tag(tag) {}
    virtual ~CEngineObject() = default;
    CEngineObject(const CEngineObject&) = delete;
    CEngineObject& operator=(const CEngineObject&) = delete;

    ZelEngineObject* Handle() const { return handle_; }

    // The class's own field when the id is one, else a value of the bag. Results as zelSetLayerProperty and
    // zelGetLayerProperty.
    int32_t SetProperty(int32_t id, const void* buffer, int32_t size, intptr_t extra = 0);
    int32_t GetProperty(int32_t id, void* buffer, int32_t size);
    int32_t EnumerateProperties(EnumPropertyCallback callback, void* user);

    // Replaces the bag by copies of the source's values, the last one first.
    void CopyBag(const CEngineObject& source);

    uint32_t tag; // ObjectTag

protected:
    // The bytes taken or given; 0 hands the id on to the bag.
    virtual int32_t SetField(int32_t, const void*, int32_t) { return 0; }
    virtual int32_t GetField(int32_t, void*, int32_t) { return 0; }

private:
    friend void AdoptObject(CEngineObject* object, HANDLE block);

    struct PropertyEntry {
        int32_t id;
        intptr_t extra;
        std::vector<uint8_t> value;
    };

    ZelEngineObject* handle_ = nullptr;
    std::vector<std::shared_ptr<PropertyEntry>> bag_;
};

// An object that callers know by a type of its own.
template <class Type>
class CObjectOf : public CEngineObject {
public:
    using CEngineObject::CEngineObject;
    using Kind = Type;
    Kind* Handle() const { return static_cast<Kind*>(CEngineObject::Handle()); }
};

// Copies as much of a field as the caller has room for and answers its size.
template <class Field>
int32_t GiveField(const Field& field, void* buffer, int32_t size) {
    if (buffer && size > 0)
        zelMemCopy(buffer, &field, std::min(sizeof(Field), static_cast<size_t>(size)));
    return sizeof(Field);
}

// The value that a caller hands over. Raises kImagingArgument when the buffer is too small for it.
template <class Value>
Value TakeWhole(const void* buffer, int32_t size) {
    if (size < static_cast<int32_t>(sizeof(Value)))
        throw CodedError(kImagingArgument);
    Value value;
    zelMemCopy(&value, buffer, sizeof(Value));
    return value;
}

// ---- Making, finding, destroying

// Ends an object; nothing when there is none, or when it is ending already.
void DestroyObject(CEngineObject* object);
void DestroyObject(ZelEngineObject* object);

struct ObjectDestroyer {
    void operator()(CEngineObject* object) const { DestroyObject(object); }
};

// An object that ends with its scope unless it is released.
template <class Object>
using Owned = std::unique_ptr<Object, ObjectDestroyer>;

constexpr size_t kObjectHead = 32;

// Raises kImagingMemory. The object begins kObjectHead bytes into the block.
HANDLE AllocateObject(size_t size);

// `room` bytes follow the object.
template <class Object, class... Arguments>
Owned<Object> MakeObjectWithRoom(size_t room, Arguments&&... arguments) {
    HANDLE block = AllocateObject(sizeof(Object) + room);
    void* place = static_cast<char*>(zelHeapLock(nullptr, block, 0)) + kObjectHead;
    try {
        auto object = new (place) Object(std::forward<Arguments>(arguments)...);
        AdoptObject(object, block);
        return Owned<Object>(object);
    } catch (...) {
        zelHeapFree(nullptr, block);
        throw;
    }
}

template <class Object, class... Arguments>
Owned<Object> MakeObject(Arguments&&... arguments) {
    return MakeObjectWithRoom<Object>(0, std::forward<Arguments>(arguments)...);
}

CEngineObject* FindObject(ZelEngineObject* handle);

// The object of this class behind a handle, or null.
template <class Object>
Object* Find(typename Object::Kind* handle) {
    return dynamic_cast<Object*>(FindObject(handle));
}

// The same where handles of several kinds are welcome.
template <class Object>
Object* FindAs(ZelEngineObject* handle) {
    return dynamic_cast<Object*>(FindObject(handle));
}

// ---- Frames of exported functions, with the engine's codes

constexpr FailureCodes kImagingFailures{kImagingMemory, kImagingFailed};

template <class Work>
int32_t Answer(Work work) {
    return Answer(kImagingFailures, work);
}

template <class Work>
auto AnswerOrError(int32_t* error, Work work) {
    return AnswerOrError(kImagingFailures, error, work);
}
