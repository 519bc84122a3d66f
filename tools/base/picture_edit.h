// Private: a change of a picture that is made of several and is undone as one.
//
//     PictureEdit edit(site);
//     if (!edit.MergeFloat() || !edit.ReplaceLayer(index, Painted(site.Layer(index))))
//         return false; // all is as it was
//     edit.Record(kClassFillTool);
//
// Each call changes the picture at once. An edit that ends without Record takes its changes back. Layers are
// remembered by their index, and the element of a place stays there.
#pragma once

#include "tools/base/site.h"

namespace tools {

// What the head of a step says of it, for hosts that list the history.
enum class ChangeKind : int32_t { kPixels = 0, kPicture = 2, kLayer = 3, kNewLayer = 5, kSelection = 8 };

struct StepOptions {
    ChangeKind kind = ChangeKind::kPixels;
    int32_t layerIndex = 0;        // for the head
    int32_t flag = 1;              // for the head
    bool keepsModified = false;    // the picture counts as unchanged: only the selection is another
    bool isAlwaysRecorded = false; // also when the picture's kPictureRecordsUndo is off
    bool redraws = false;          // the control, after undo and redo
};

constexpr StepOptions kSelectionStep = {.kind = ChangeKind::kSelection, .keepsModified = true};

class PictureEdit {
public:
    explicit PictureEdit(const Site& site);
    PictureEdit(const PictureEdit&) = delete;
    ~PictureEdit() { TakeBack(); }

    // ---- Those that answer false have changed nothing. They bear a null layer.

    bool ReplaceLayer(int32_t index, LooseLayer layer);
    bool ReplaceFloat(int32_t index, LooseLayer floating);

    // Puts the floating layer of the picture down on its layer. True also when there is none.
    bool MergeFloat();

    // Gives the layer a floating layer of its selected pixels, cut or copied. Text becomes pixels.
    bool LiftSelection(int32_t index, bool keepsSource = false);

    // The new layer becomes the current one; without it, the one below is.
    bool InsertLayer(int32_t index, LooseLayer layer);
    bool RemoveLayer(int32_t index);

    // Null selects nothing.
    void SetSelection(LooseLayer selection);

    // ---- Properties that are plain bytes: no handles, no text record

    // What the property is now comes back with undo, however it is changed from here on.
    template <class Value>
    void KeepProperty(PictureProperty<Value> id) {
        Keep(id, [](ZelPicture* picture) { return picture; });
    }

    template <class Value>
    bool SetProperty(PictureProperty<Value> id, const std::type_identity_t<Value>& value) {
        KeepProperty(id);
        return SetPropertyOf(picture_, id, value);
    }
    template <class Value>
    bool SetLayerProperty(int32_t index, LayerProperty<Value> id, const std::type_identity_t<Value>& value) {
        const auto layerIn = [index](ZelPicture* picture) { return zelGetLayer(picture, index, nullptr); };
        if (layerIn(picture_))
            Keep(id, layerIn);
        return SetPropertyOf(layerIn(picture_), id, value);
    }
    void SetSize(SIZE size);

    // ---- Anything else

    // Adds a change that was made already. `exchange(picture)` is called for undo and for redo in turn: it
    // swaps what it holds with what the picture has.
    template <class Exchange>
    void Add(Exchange exchange) {
        changes_.push_back(std::make_unique<ChangeBy<Exchange>>(std::move(exchange)));
    }

    // ---- The end

    bool IsEmpty() const { return changes_.empty(); }
    void TakeBack();

    // The changes stay without a step, and the picture is marked as modified.
    void Leave() {
        changes_.clear();
        Send(element_, kPictureSetModified, 1);
    }

    // Makes the changes a step of the history. Answers false when the picture records none: they stay all the
    // same, and the picture is marked as modified.
    bool Record(uint32_t creatorClass, const StepOptions& options = {});

private:
    struct Change {
        virtual ~Change() = default;
        virtual void Run(ZelPicture* picture) = 0;
    };
    template <class Exchange>
    struct ChangeBy : Change {
        explicit ChangeBy(Exchange exchange) : exchange(std::move(exchange)) {}
        void Run(ZelPicture* picture) override { exchange(picture); }
        Exchange exchange;
    };
    using Changes = std::vector<std::unique_ptr<Change>>;
    class Step;

    // Adds the change and makes it. In this order, running out of memory leaves no change that is not listed.
    template <class Exchange>
    void Make(Exchange exchange) {
        Add(std::move(exchange));
        changes_.back()->Run(picture_);
    }

    // None when the property is not there; writing none removes it.
    template <class Object, class Value>
    static std::vector<std::byte> BytesOf(Object* object, PropertyId<Object, Value> id) {
        const auto get = PropertyCalls<Object>::kGet;
        std::vector<std::byte> bytes(std::max(get(object, id, nullptr, 0, nullptr), 0));
        get(object, id, bytes.data(), static_cast<int32_t>(bytes.size()), nullptr);
        return bytes;
    }
    template <class Object, class Value, class Find>
    void Keep(PropertyId<Object, Value> id, Find objectIn) {
        Add([=, held = BytesOf(objectIn(picture_), id)](ZelPicture* picture) mutable {
            const std::vector<std::byte> coming = std::exchange(held, BytesOf(objectIn(picture), id));
            PropertyCalls<Object>::kSet(objectIn(picture), id, coming.data(),
                                        static_cast<int32_t>(coming.size()), 0);
        });
    }

    ElementLink control_;
    const ObjectRef element_; // the host may let go of the picture while it hears of the progress
    ZelPicture* const picture_;
    Changes changes_;
};

} // namespace tools
