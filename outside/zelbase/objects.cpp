// An object is a small body and a block of data with the parts of its classes. A copy may share the block
// with its source until one of both writes.
#include "outside/zelbase/classes.h"

#include <cstring>
#include <new>

namespace {

struct alignas(16) Data {
    std::atomic<int32_t> owners{1};
    char* Parts() { return reinterpret_cast<char*>(this + 1); }
};

// Above every real count. An object that is being destroyed may be retained and released, and that must not
// destroy it again.
constexpr int32_t kDying = 1 << 30;

} // namespace

struct ZelObjectBody {
    ClassProcedure procedure;
    const LinkedClass* type;
    Data* data;
    std::atomic<int32_t> references;
    bool isCopying;
};

namespace {

Data* NewData(const LinkedClass* type) {
    void* memory = ::operator new(sizeof(Data) + type->dataSize, std::nothrow);
    if (!memory)
        return nullptr;
    std::memset(memory, 0, sizeof(Data) + type->dataSize);
    return new (memory) Data;
}

// Ends the first `count` parts, the last of them first.
void Destruct(const LinkedClass* type, Data* data, size_t count) {
    while (count--) {
        const LinkedClass* part = type->line[count];
        if (part->record->destruct)
            part->record->destruct(data->Parts() + part->partOffset);
    }
    ::operator delete(data);
}

// New data whose parts are begun one by one; none when one of them throws.
template <class Begin>
Data* MakeData(const LinkedClass* type, Begin begin) {
    Data* data = NewData(type);
    size_t done = 0;
    try {
        for (; data && done < type->line.size(); done++)
            begin(*type->line[done]->record, data->Parts() + type->line[done]->partOffset);
    } catch (...) {
        Destruct(type, data, done);
        return nullptr;
    }
    return data;
}

ZelObject NewBody(const LinkedClass* type, Data* data) {
    auto* body = new (std::nothrow) ZelObjectBody{type->record->procedure, type, data, 1, false};
    if (body)
        type->objects.fetch_add(1, std::memory_order_relaxed);
    return body;
}

void FreeBody(ZelObject object) {
    object->type->objects.fetch_sub(1, std::memory_order_release);
    delete object;
}

// Runs the destroys of the first `count` classes and ends the object.
void Destroy(ZelObject object, size_t count) {
    object->references = kDying;
    const LinkedClass* type = object->type;
    Data* data = object->data;
    if (data->owners.fetch_sub(1, std::memory_order_acq_rel) == 1) {
        while (count--)
            if (auto destroy = type->line[count]->record->destroy)
                destroy(object);
        // What the parts' destructors set going finds an object without parts.
        object->procedure = type->line[0]->record->procedure;
        object->data = nullptr;
        Destruct(type, data, type->line.size());
    }
    FreeBody(object);
}

} // namespace

ZelObject Zel0CreateObj(uint32_t id) {
    const LinkedClass* type = FindClass(id);
    if (!type)
        return nullptr;
    ZelObject object = NewBody(type, nullptr);
    if (!object)
        return nullptr;
    object->data = MakeData(type, [&](const ClassRecord& record, void* part) {
        if (record.construct)
            record.construct(part, object);
    });
    if (!object->data) {
        FreeBody(object);
        return nullptr;
    }
    for (const LinkedClass* part : type->line)
        if (part->record->init)
            part->record->init(object);
    return object;
}

ZelObject Zel0Retain(ZelObject object) {
    if (object)
        object->references.fetch_add(1, std::memory_order_relaxed);
    return object;
}

void Zel0Release(ZelObject object) {
    if (object && object->references.fetch_sub(1, std::memory_order_acq_rel) == 1)
        Destroy(object, object->type->line.size());
}

int32_t Zel0RetainCount(ZelObject object) {
    return object ? object->references.load(std::memory_order_relaxed) & (kDying - 1) : 0;
}

intptr_t Zel0Inter(ZelObject object, uint32_t group, uint32_t code, intptr_t a, intptr_t b) {
    return object ? object->procedure(object, group, code, a, b) : 0;
}

void* Zel0GetObjDataC(const ClassRecord* record, ZelObject object) {
    if (!object || !object->data)
        return nullptr;
    const auto& parts = object->type->parts;
    if (record->depth >= parts.size() || parts[record->depth].record != record)
        return nullptr;
    return object->data->Parts() + parts[record->depth].offset;
}

ZelObject Zel0CopyObject(ZelObject object) {
    if (!object || !object->data)
        return nullptr;
    const LinkedClass* type = object->type;
    ZelObject copy = NewBody(type, object->data);
    if (!copy)
        return nullptr;
    copy->data->owners.fetch_add(1, std::memory_order_relaxed);
    copy->isCopying = true;
    for (size_t done = 0; done < type->line.size(); done++) {
        auto copyPart = type->line[done]->record->copy;
        if (copyPart && !copyPart(object, copy)) {
            // The classes after this one have not taken over what the bytes of their parts point to.
            Destroy(copy, done);
            return nullptr;
        }
    }
    copy->isCopying = false;
    return copy;
}

int Zel0CopyOnWrite(ZelObject object) {
    if (!object || !object->data)
        return 0;
    Data* shared = object->data;
    if (shared->owners.load(std::memory_order_acquire) == 1)
        return 1;
    const LinkedClass* type = object->type;
    for (const LinkedClass* part : type->line)
        if (part->record->construct && !part->record->duplicate)
            return 0;
    size_t offset = 0;
    Data* own = MakeData(type, [&](const ClassRecord& record, char* part) {
        const char* source = shared->Parts() + type->line[offset++]->partOffset;
        if (record.duplicate)
            record.duplicate(part, source, object);
        else
            std::memcpy(part, source, record.partSize);
    });
    if (!own)
        return 0;
    object->data = own;
    // The other owners may have gone meanwhile; then the old data end here.
    bool wasLast = shared->owners.fetch_sub(1, std::memory_order_acq_rel) == 1;
    if (!object->isCopying)
        for (const LinkedClass* part : type->line)
            if (part->record->copy)
                part->record->copy(nullptr, object);
    if (wasLast) {
        ZelObject last = NewBody(type, shared);
        if (last) {
            shared->owners = 1;
            Destroy(last, type->line.size());
        }
    }
    return 2;
}

uint32_t Zel0GetType(ZelObject object) {
    return object ? object->type->record->id : 0;
}
