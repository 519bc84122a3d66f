/*
 * Finds the tool or operation that a call names and runs it on the picture. An operation that does
 * not apply itself works on a prepared layer, which it asks this list for; its answer becomes the
 * new layer, or all is taken back. A preview uses the same preparation and keeps it until it is
 * applied, ended, or replaced by one for another operation or layer.
 */
#include "viewpane/tools/tool_list.h"

#include "skin/engine/element_calls.h"

namespace viewpane {
namespace {

// What an operation answered, as the layer alone.
LooseLayer TakeResult(Word answer) {
    constexpr intptr_t kLeastAddress = 4096; // below are plain numbers, such as the 1 of the parent class
    if (answer < kLeastAddress)
        return nullptr;
    // A block with a size in the engine's heap is tried as a layer; any other address is taken for
    // an element.
    if (auto layer = answer.As<ZelLayer*>(); zelHeapSize(nullptr, layer)) // of the engine
        return LooseLayer(zelCheckBaseObjectType(layer, kTypeLayer) ? layer : nullptr);
    const auto element = answer.As<ZelObject>();
    return LooseLayer(IsA(element, kClassLayer) ? Send(element, kLayerGetHandle) : nullptr);
}

} // namespace

void ToolList::OnDestroy() {
    EndPreview(); // the picture would go on calling the operation
}

Word ToolList::Handle(const Call& call) {
    switch (call.message) {
    case kToolListFind:
        return Find(call.B(kToolListFind));
    case kToolListSetPicture:
        picture_ = call.A(kToolListSetPicture);
        return 1;
    case kToolListGetEditLayer:
        return call.Answer(kToolListGetEditLayer, edit_ ? edit_->Layer() : nullptr);
    case kToolListGetEditElement:
        return edit_ ? ElementOfLayer(edit_->Layer()) : nullptr;
    case kToolListStartPreview:
        return StartPreview(Find(call.A(kToolListStartPreview)), call.B(kToolListStartPreview));
    case kToolListEndPreview:
        return EndPreview();
    case kToolListApply: {
        // Both are held until Apply is through, since messages handled meanwhile could remove the
        // list or the child.
        const ObjectRef kept = ObjectRef::Keep(self);
        return Apply(ObjectRef::Keep(Find(call.A(kToolListApply))), call.B(kToolListApply));
    }
    }
    return call.Base();
}

// The first child of exactly this class, or null. Apply and StartPreview then do nothing and still
// answer true.
ZelObject ToolList::Find(uint32_t childClass) const {
    for (int i = 0; ZelObject child = Send(self, kContainerGetChild, i); i++)
        if (Zel0GetType(child) == childClass)
            return child;
    return nullptr;
}

// ---- Previews

bool ToolList::PrepareFor(ZelObject operation) {
    if (isApplying_)
        return false;
    // New parameters for the same preview, or applying after it, go on with the layer that is
    // there. Another operation, picture or current layer first has the old preparation taken back.
    if (edit_ && editor_ == operation && edit_->IsStillFor(picture_))
        return true;
    EndPreview();
    editor_ = operation;
    edit_ = EditLayer::Prepare(picture_,
                               {Send(operation, kOperAppliesItself), Send(operation, kOperWorksOnSelection)});
    return edit_ != nullptr;
}

bool ToolList::StartPreview(ZelObject child, const void* parameters) {
    if (IsA(child, kClassTool))
        Send(child, kToolStartPreview, Control(), parameters);
    if (!IsA(child, kClassOper))
        return true;
    if (!PrepareFor(child))
        return false;
    Send(child, kOperPreview, Control(), parameters);
    return true;
}

bool ToolList::EndPreview() {
    // During an operation the edit layer is in use and must stay.
    if (!edit_ || isApplying_)
        return false;
    // The member is empty before anything is taken back, so a call that comes in meanwhile finds
    // no preview.
    std::exchange(edit_, nullptr)->TakeBack();
    return true;
}

// ---- Applying

bool ToolList::Apply(ZelObject child, const void* parameters) {
    if (IsA(child, kClassZoomOper)) {
        // It changes no picture, and comes with every new size of the control: a preview goes on.
        Send(child, kOperApply, Control(), parameters);
    } else if (isApplying_) {
        return false;
    } else if (IsA(child, kClassTool)) {
        EndPreview();
        Send(child, kToolApply, Control(), parameters);
    } else if (IsA(child, kClassOper)) {
        if (!Send(child, kOperAppliesItself))
            return ApplyToEditLayer(child, parameters);
        LetApplyItself(child, parameters);
    }
    return true;
}

// What was prepared for its own preview is left to it.
void ToolList::LetApplyItself(ZelObject operation, const void* parameters) {
    // A preview of another operation must not become part of what this one does.
    if (editor_ != operation)
        EndPreview();
    Send(operation, kOperApply, Control(), parameters);
    if (edit_)
        std::exchange(edit_, nullptr)->Leave();
}

bool ToolList::ApplyToEditLayer(ZelObject operation, const void* parameters) {
    // The host may give the list another picture while the operation runs, and the edit layer
    // still needs this one.
    const ObjectRef picture = ObjectRef::Keep(picture_);
    if (!PrepareFor(operation))
        return false;
    isApplying_ = true;
    LooseLayer result = TakeResult(Send(operation, kOperApply, Control(), parameters));
    isApplying_ = false;

    const std::unique_ptr<EditLayer> edit = std::move(edit_);
    // The operation may answer with the edit layer itself. That one is still in the picture, and
    // ending it here would leave the picture with a dead layer.
    if (result == edit->Layer())
        static_cast<void>(result.release()); // no new layer, and not ours to end
    // No result and the edit layer as result both arrive here as null. They end like a Finish that
    // failed: everything is taken back.
    if (result && edit->Finish(std::move(result), Zel0GetType(operation)))
        return true;
    edit->TakeBack();
    return false;
}

} // namespace viewpane
