// Private: the container of a control's tools and operations, which runs the operations on a picture.
#pragma once

#include "viewpane/tools/edit_layer.h"

namespace viewpane {

class ToolList : public ZelClass<ToolList, kClassToolList, kClassContainer> {
public:
    ToolList() = default;
    ToolList(const ToolList& other) : ZelClass(other) {}

    void OnDestroy();
    Word Handle(const Call& call);

private:
    ZelObject Find(uint32_t childClass) const;
    ZelObject Control() const { return Send(self, kElementGetParent); }

    bool PrepareFor(ZelObject operation);
    bool StartPreview(ZelObject child, const void* parameters);
    bool EndPreview();
    bool Apply(ZelObject child, const void* parameters);
    void LetApplyItself(ZelObject operation, const void* parameters);
    bool ApplyToEditLayer(ZelObject operation, const void* parameters);

    ElementLink picture_;
    // While a preview or an operation runs.
    std::unique_ptr<EditLayer> edit_;
    ElementLink editor_; // the operation that it was prepared for
    // The host may handle messages while an operation reports its progress. It may zoom then, and no more.
    bool isApplying_ = false;
};

} // namespace viewpane
