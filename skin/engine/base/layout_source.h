// Private: the open file behind a layout, which all elements made from it keep alive.
#pragma once

#include "skin/engine/engine.h"

// Counted; any thread may take and drop references.
class LayoutSource {
public:
    virtual void Retain() = 0;
    virtual void Release() = 0;

protected:
    ~LayoutSource() = default;
};

class SourceRef {
public:
    SourceRef() = default;
    static SourceRef Take(LayoutSource* source) { return SourceRef(source); }
    SourceRef(const SourceRef& other) : source_(other.source_) {
        if (source_)
            source_->Retain();
    }
    SourceRef(SourceRef&& other) noexcept : source_(std::exchange(other.source_, nullptr)) {}
    SourceRef& operator=(SourceRef other) noexcept {
        std::swap(source_, other.source_);
        return *this;
    }
    ~SourceRef() {
        if (source_)
            source_->Release();
    }
    LayoutSource* Get() const { return source_; }
    explicit operator bool() const { return source_ != nullptr; }

private:
    explicit SourceRef(LayoutSource* source) : source_(source) {}
    LayoutSource* source_ = nullptr;
};

// Between the engine's own classes.
constexpr MessageOf<LayoutSource*()> kFileShareSource{6, 0x80000010}; // retained for the caller
constexpr MessageOf<bool(Unused, LayoutSource* source)> kFileUseSource{6, 0x80000011}; // stands for it then
