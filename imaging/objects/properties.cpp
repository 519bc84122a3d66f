// The property calls. Callers hand layers and views to the picture's forms too, so one routine serves all.
#include "imaging/objects/engine_object.h"

namespace {

// An unknown handle answers 0 and leaves the caller's result as it was; otherwise the stored size
// goes out both ways. The size may exceed what was copied into the buffer.
int32_t Get(ZelEngineObject* handle, int32_t id, void* buffer, int32_t size, int32_t* result) {
    return Answer([&] {
        CEngineObject* object = FindObject(handle);
        if (!object)
            return 0;
        int32_t stored = object->GetProperty(id, buffer, size);
        if (result)
            *result = stored;
        return stored;
    });
}

// An answer of 0 has several meanings: no object behind the handle, a value removed by size 0, or
// a value that was not stored.
int32_t Set(ZelEngineObject* handle, int32_t id, const void* buffer, int32_t size, intptr_t extra) {
    return Answer([&] {
        CEngineObject* object = FindObject(handle);
        return object ? object->SetProperty(id, buffer, size, extra) : 0;
    });
}

// Does without Answer, so an exception becomes kImagingRefused, while a callback that answers 0
// gives kImagingFailed. Without an object or a callback the answer is 0.
int32_t Enumerate(ZelEngineObject* handle, EnumPropertyCallback callback, void* user) {
    try {
        CEngineObject* object = FindObject(handle);
        return object && callback ? object->EnumerateProperties(callback, user) : 0;
    } catch (...) {
        return kImagingRefused;
    }
}

} // namespace

// The handle's type is not compared with the object's kind: FindObject takes any engine object,
// and its own GetField decides which ids are fields.
int32_t zelGetPictureProperty(ZelPicture* picture, int32_t id, void* buffer, int32_t size, int32_t* result) {
    return Get(picture, id, buffer, size, result);
}

int32_t zelSetPictureProperty(ZelPicture* picture, int32_t id, const void* buffer, int32_t size,
                              intptr_t extra) {
    return Set(picture, id, buffer, size, extra);
}

// Walks the values in the bag; fields that a class keeps for itself are not among them.
int32_t zelEnumPictureProperties(ZelPicture* picture, EnumPropertyCallback callback, void* user) {
    return Enumerate(picture, callback, user);
}

int32_t zelGetLayerProperty(ZelLayer* layer, int32_t id, void* buffer, int32_t size, int32_t* result) {
    return Get(layer, id, buffer, size, result);
}

int32_t zelSetLayerProperty(ZelLayer* layer, int32_t id, const void* buffer, int32_t size, intptr_t extra) {
    return Set(layer, id, buffer, size, extra);
}

int32_t zelEnumLayerProperties(ZelLayer* layer, EnumPropertyCallback callback, void* user) {
    return Enumerate(layer, callback, user);
}

// Text has no store of its own: an id set here can be read back through the layer form, and the
// other way round.
int32_t zelGetTextProperty(ZelLayer* layer, int32_t id, void* buffer, int32_t size, int32_t* result) {
    return Get(layer, id, buffer, size, result);
}

int32_t zelSetTextProperty(ZelLayer* layer, int32_t id, const void* buffer, int32_t size, intptr_t extra) {
    return Set(layer, id, buffer, size, extra);
}

int32_t zelGetViewProperty(ZelView* view, int32_t id, void* buffer, int32_t size, int32_t* result) {
    return Get(view, id, buffer, size, result);
}

int32_t zelSetViewProperty(ZelView* view, int32_t id, const void* buffer, int32_t size, intptr_t extra) {
    // The result is dropped and the answer is 1 even when no view was found, unlike the other
    // setters, which hand on what Set gives.
    Set(view, id, buffer, size, extra);
    return 1;
}

int32_t zelGetActionProperty(ZelAction* action, int32_t id, void* buffer, int32_t size, int32_t* result) {
    return Get(action, id, buffer, size, result);
}

int32_t zelSetActionProperty(ZelAction* action, int32_t id, const void* buffer, int32_t size,
                             intptr_t extra) {
    return Set(action, id, buffer, size, extra);
}
