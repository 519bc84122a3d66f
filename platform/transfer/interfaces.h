// Objects that are known by their interfaces and count their references, as the clipboard, dragging and the
// shell pass them around.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <utility>

using HRESULT = int32_t;
using ULONG = uint32_t;

constexpr HRESULT S_OK = 0;
constexpr HRESULT S_FALSE = 1;
constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001);
constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002);
constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005);
constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFF);
constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000E);
constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057);

constexpr bool SUCCEEDED(HRESULT result) {
    return result >= 0;
}
constexpr bool FAILED(HRESULT result) {
    return result < 0;
}

// Names an interface. Nothing outside the process ever sees one, so any number will do that no other has.
struct IID {
    uint32_t number;
    bool operator==(const IID&) const = default;
};

inline constexpr IID IID_IUnknown = {0};

struct IUnknown {
    virtual HRESULT QueryInterface(const IID& name, void** object) = 0;
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;

protected:
    ~IUnknown() = default;
};

// The base of an object with one interface. It is made with `new` and starts with one reference.
template <class Interface, const IID& id>
class Counted : public Interface {
public:
    HRESULT QueryInterface(const IID& name, void** object) override {
        if (!object) {
            return E_INVALIDARG;
        }
        *object = name == id || name == IID_IUnknown ? static_cast<Interface*>(this) : nullptr;
        if (!*object) {
            return E_NOINTERFACE;
        }
        AddRef();
        return S_OK;
    }
    ULONG AddRef() override { return ++references_; }
    ULONG Release() override {
        const ULONG left = --references_;
        if (left == 0) {
            delete this;
        }
        return left;
    }

protected:
    virtual ~Counted() = default;

private:
    ULONG references_ = 1;
};

// One reference to such an object.
template <class Interface>
class InterfaceRef {
public:
    InterfaceRef() = default;
    // Takes over the reference that a call handed to its caller.
    static InterfaceRef Take(Interface* object) {
        InterfaceRef made;
        made.object_ = object;
        return made;
    }
    static InterfaceRef Keep(Interface* object) {
        if (object) {
            object->AddRef();
        }
        return Take(object);
    }
    InterfaceRef(const InterfaceRef& other) : InterfaceRef(Keep(other.object_)) {}
    InterfaceRef(InterfaceRef&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    InterfaceRef& operator=(InterfaceRef other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~InterfaceRef() {
        if (object_) {
            object_->Release();
        }
    }

    operator Interface*() const { return object_; }
    Interface* operator->() const { return object_; }
    // For a call that hands out a reference.
    Interface** Receive() {
        *this = {};
        return &object_;
    }

private:
    Interface* object_ = nullptr;
};

// Nothing has to be started, or locked for other processes: these answer S_OK.
EXPORTED_C HRESULT CoInitialize(void* reserved);
EXPORTED_C void CoUninitialize();
EXPORTED_C HRESULT OleInitialize(void* reserved);
EXPORTED_C void OleUninitialize();
EXPORTED_C HRESULT CoLockObjectExternal(IUnknown* object, BOOL lock, BOOL lastUnlockReleases);

// Memory that one side of an interface makes and the other frees.
EXPORTED_C void* CoTaskMemAlloc(size_t size);
EXPORTED_C void* CoTaskMemRealloc(void* memory, size_t size);
EXPORTED_C void CoTaskMemFree(void* memory);
