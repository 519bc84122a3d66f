/*
 * Lets an engine action be used as an object, and passes the engine's undo, redo and drop calls to
 * the callback of its creator. Create keeps the creator's descriptor and makes an engine action
 * that carries this element's address, which the engine gives back to Forward. In the other
 * direction a property of the action names its element; Bind maintains that link, and ActionFinder
 * follows it when a list is asked for its steps.
 */
#include "viewpane/documents/action_element.h"

#include "platform/errors.h"
#include "viewpane/picture_edits.h"

namespace viewpane {

ActionFinder::~ActionFinder() {
    // The actions may outlive these elements. Unbinding takes the link out of each action, and
    // leaves OnDestroy without an action that it would otherwise destroy although it is the
    // creator's.
    for (const ObjectRef& element : made_)
        Send(element, kActionBind, nullptr);
}

ZelObject ActionFinder::ElementOf(ZelAction* action) {
    ZelObject element = PropertyOf(action, kActionElementProperty);
    if (!element) {
        element = made_.emplace_back(ObjectRef::New(kClassAction));
        Send(element, kActionBind, action);
    }
    return element;
}

ActionElement::ActionElement(const ActionElement& original)
    : ZelClass(original), isCreator_(original.isCreator_), descriptor_(original.descriptor_),
      creatorWord_(original.creatorWord_) {
    // The link to the new action is not set here but in OnCopy. An original that is merely bound
    // yields null and so ends in the exception; one without an action is copied as empty.
    action_ = isCreator_ ? NewAction(descriptor_) : nullptr;
    if (original.action_ && !action_)
        throw CodedError(kImagingFailed);
}

void ActionElement::OnDestroy() {
    zelDestroyAction(std::exchange(action_, nullptr));
}

Word ActionElement::Handle(const Call& call) {
    switch (call.message) {
    case kActionCreate: {
        const ActionDescriptor* descriptor = call.B(kActionCreate);
        return descriptor && Create(call.A(kActionCreate), *descriptor);
    }
    case kActionInsertInAction: {
        const ActionElement* parent = Of(call.A(kActionInsertInAction));
        return Insert(zelInsertAction2Action, parent ? parent->action_ : nullptr);
    }
    case kActionInsertInPicture:
        return Insert(zelInsertAction2Picture, Send(call.A(kActionInsertInPicture), kPictureGetHandle));
    case kActionBind:
        Bind(call.A(kActionBind));
        return 1;
    case kActionSeek:
        return action_ ? zelSeekAction(action_, call.A(kActionSeek)) : 0;
    case kActionGetChild:
        return children_.Find(zelGetAction, action_, call.A(kActionGetChild), call.B(kActionGetChild));
    }
    return call.Base();
}

// With kActionDropped the element is gone when the creator returns.
int32_t ActionElement::Forward(ZelAction*, intptr_t data, int32_t operation, void* element) {
    const ActionElement* part = static_cast<ActionElement*>(element);
    // The element isn't touched once the callback has been called, since the creator may release
    // it in there.
    if (!part->descriptor_.callback)
        return 0;
    return part->descriptor_.callback(part->self, reinterpret_cast<HANDLE>(data), operation,
                                      part->creatorWord_);
}

ZelAction* ActionElement::NewAction(const ActionDescriptor& descriptor) {
    const ActionDesc description = {Word(descriptor.data), descriptor.kind, Forward, descriptor.creatorClass};
    return zelCreateAction(&description, this, nullptr);
}

bool ActionElement::Create(intptr_t creatorWord, const ActionDescriptor& descriptor) {
    // An element that has an action already refuses to create another.
    ZelAction* action = action_ ? nullptr : NewAction(descriptor);
    if (!action)
        return false;
    descriptor_ = descriptor;
    creatorWord_ = creatorWord;
    Bind(action);
    // Must follow Bind, which clears the flag when the action changes.
    isCreator_ = true;
    return true;
}

void ActionElement::Bind(ZelAction* action) {
    // The link is removed only while it still names this element; another one may have been bound
    // to the action since.
    if (PropertyOf(action_, kActionElementProperty) == self)
        SetPropertyOf(action_, kActionElementProperty, ZelObject{});
    // Compared before action_ is replaced. Binding the same action again, as OnCopy does, keeps
    // the creator's standing.
    isCreator_ = isCreator_ && action == action_;
    action_ = action;
    SetPropertyOf(action_, kActionElementProperty, self);
}

template <class List>
bool ActionElement::Insert(int32_t (*insert)(List*, ZelAction*), List* list) {
    if (!action_)
        return false;
    // Without a list the step counts as refused, so the creator hears of the drop and can release
    // its data. After that call this element may be gone, hence the local result.
    const int32_t result = list ? insert(list, action_) : kImagingFailed;
    // The engine tells nobody of a step that it refuses. One that stands in a list already is told by that.
    if (result < 0 && result != kImagingArgument)
        Forward(action_, Word(descriptor_.data), kActionDropped, this);
    return result >= 0;
}

} // namespace viewpane
